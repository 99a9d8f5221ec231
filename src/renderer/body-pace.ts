import { type Bone, MathUtils, Matrix4, type Object3D, type Quaternion } from 'three'
import type { TalkOutput } from '../talk/gestures/talking-trunk'
import type { Avatar3D } from './avatar3d'

/**
 * Her body is worked out again no sooner than this, ms: on every second frame of a 60 Hz display. It is half of all that
 * she costs while she speaks, and her clips have no more than thirty keyframes a second.
 */
const LEAST = 25
/** Pictures no further apart than this still belong to one movement, ms: a slow one has only thirty a second. */
const ROW = 45

/** A bone in its parent's space, as it was worked out last and the time before. */
interface PacedBone {
  readonly node: Object3D
  last: Matrix4
  before: Matrix4
}

/** What a bone's further turns start from, in the same two moments. */
interface PacedBase {
  readonly base: Quaternion
  readonly last: Quaternion
  readonly before: Quaternion
}

type Host = Pick<Avatar3D, 'model' | 'baseQuaternions'>

/**
 * Spares a fast display's frames most of her body's work: it is worked out for some of them, and shown between those
 * moments in all. So she is seen a single frame later than she is.
 */
export class BodyPace {
  private bones: PacedBone[] = []
  private bases: PacedBase[] = []
  private talk: { last: TalkOutput | null; before: TalkOutput | null } = { last: null, before: null }
  /** When it was worked out last, how long that was after the time before, and how far behind it is shown then (ms). */
  private at = Number.NEGATIVE_INFINITY
  private span = 0
  private lag = 0
  private seenAt = Number.NEGATIVE_INFINITY
  private isPlaced = false

  constructor(private readonly avatar: Host) {}

  /** Whether her body was worked out only a moment ago, and needn't be for this frame. */
  rests(now: number): boolean {
    return now > this.at && now - this.at < LEAST
  }

  /** Takes her body as it was just worked out, with what her talk asks of head and chest. */
  take(now: number, talk: TalkOutput | null): void {
    if (this.bones.length === 0) this.collect()
    const sinceSeen = now - this.seenAt
    this.span = now - this.at
    if (sinceSeen < LEAST) this.lag = this.span - sinceSeen
    else if (sinceSeen > ROW) this.lag = 0
    this.at = now
    for (const bone of this.bones) {
      const { last, before, node } = bone
      bone.before = last
      bone.last = before.copy(node.matrix)
    }
    for (const { base, last, before } of this.bases) {
      before.copy(last)
      last.copy(base)
    }
    // The talk layer fills the same one in every frame.
    this.talk = { last: talk && mixTalk(talk, talk, 1), before: this.talk.last }
  }

  /** Puts her bones where this frame shows them. Gives what her talk asks of head and chest then. */
  show(now: number): TalkOutput | null {
    const { talk, bones, bases } = this
    this.seenAt = now
    const share = Math.min(1, 1 - (this.lag - (now - this.at)) / this.span)
    // A clip that was called for since then has written the body's own frame on them, without her hands.
    this.isPlaced = share < 1 || now > this.at
    if (!this.isPlaced) return talk.last
    for (const { node, before, last } of bones) place(node, before, last, share)
    for (const { base, before, last } of bases) base.slerpQuaternions(before, last, share)
    return talk.last && talk.before ? mixTalk(talk.before, talk.last, share) : talk.last
  }

  /** Puts her bones back to where they were worked out, for the layers of the next frame. */
  putBack(): void {
    if (!this.isPlaced) return
    this.isPlaced = false
    for (const { node, last } of this.bones) place(node, last, last, 1)
    for (const { base, last } of this.bases) base.copy(last)
  }

  /** Something else moved her meanwhile. */
  forget(): void {
    this.at = this.seenAt = Number.NEGATIVE_INFINITY
  }

  private collect(): void {
    const { model, baseQuaternions } = this.avatar
    model?.traverse((node) => {
      if ((node as Bone).isBone) this.bones.push({ node, last: new Matrix4(), before: new Matrix4() })
    })
    for (const base of baseQuaternions.values())
      this.bases.push({ base, last: base.clone(), before: base.clone() })
  }
}

/**
 * Between two moments so close, the numbers themselves can be mixed: a bone that turns by 10 degrees is four thousandths
 * smaller then. The few that are turned further start from their bases, and only lie where this says.
 */
function place(node: Object3D, before: Matrix4, last: Matrix4, share: number): void {
  const { elements } = node.matrix
  for (let i = 0; i < 16; i++)
    elements[i] = before.elements[i] + (last.elements[i] - before.elements[i]) * share
  node.position.setFromMatrixPosition(node.matrix)
  node.matrixWorldNeedsUpdate = true
}

function mixTalk(a: TalkOutput, b: TalkOutput, share: number): TalkOutput {
  const mix = (from: number, to: number) => MathUtils.lerp(from, to, share)
  return {
    head: {
      pitch: mix(a.head.pitch, b.head.pitch),
      yaw: mix(a.head.yaw, b.head.yaw),
      roll: mix(a.head.roll, b.head.roll),
    },
    torso: { lean: mix(a.torso.lean, b.torso.lean), sway: mix(a.torso.sway, b.torso.sway) },
    look: { x: mix(a.look.x, b.look.x), y: mix(a.look.y, b.look.y) },
    brow: mix(a.brow, b.brow),
  }
}
