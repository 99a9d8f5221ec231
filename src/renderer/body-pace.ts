import { type Bone, MathUtils, Matrix4, type Object3D, type Quaternion } from 'three'
import { clamp } from '../skeleton/easing'
import type { TalkOutput } from '../talk/gestures/talking-trunk'
import type { Avatar3D } from './avatar3d'

/**
 * How far behind she is seen at most, ms: two frames of a 60 Hz display in a slow movement, which is worked out for every
 * third of them or every second picture, and one in a quick one. It was half of all that she cost while she speaks.
 */
const LAG = Object.freeze({ slow: 1000 / 30, quick: 1000 / 60 })
/** A quick movement is worked out at least so often, ms: with less of it, a knee leapt by 16 cm in a frame. */
const QUICK = 1000 / 30
/**
 * While she falls behind, her time goes by so much slower, or faster as she catches up: she would stand still for two
 * frames else, and a hand that sets out quickly would leap by two steps at once.
 */
const CHANGED = 0.5
/** Pictures no further apart than this still belong to one movement, ms: a slow one has only thirty a second. */
const ROW = 45
/** Displays are never quite on time, ms. */
const JITTER = 2

/** A bone in its parent's space, as it was worked out the last three times. */
interface PacedBone {
  readonly node: Object3D
  last: Matrix4
  before: Matrix4
  earlier: Matrix4
}

/** What a bone's further turns start from, the last two times. */
interface PacedBase {
  readonly base: Quaternion
  readonly last: Quaternion
  readonly before: Quaternion
}

type Host = Pick<Avatar3D, 'model' | 'baseQuaternions'>

/**
 * Spares a fast display's frames most of her body's work: it is worked out for some of them, and shown between those
 * moments in all. So she is seen two frames later than she is.
 */
export class BodyPace {
  /** Nothing of her goes fast across the picture, as far as whoever draws her can tell. */
  isSlow = false
  private bones: PacedBone[] = []
  private bases: PacedBase[] = []
  private talk: { last: TalkOutput | null; before: TalkOutput | null } = { last: null, before: null }
  /** When it was worked out: the last time, and the two before it (ms). */
  private at = Number.NEGATIVE_INFINITY
  private beforeAt = 0
  private earlierAt = 0
  /** When she was last seen, and how far behind (ms). */
  private seenAt = Number.NEGATIVE_INFINITY
  private lag = 0
  private isPlaced = false

  constructor(private readonly avatar: Host) {}

  /** Whether this frame shows a moment that her body was worked out for already, or one before it. */
  rests(now: number): boolean {
    const { at, seenAt, isSlow } = this
    const next = now + (now - seenAt)
    return now >= at && now - this.lagAt(now) <= at + JITTER && (isSlow || next - at <= QUICK + JITTER)
  }

  /** Takes her body as it was just worked out, with what her talk asks of head and chest. */
  take(now: number, talk: TalkOutput | null): void {
    if (this.bones.length === 0) this.collect()
    if (now <= this.at) this.forget()
    const isFirst = this.at === Number.NEGATIVE_INFINITY
    this.earlierAt = isFirst ? now - 2 * ROW : this.beforeAt
    this.beforeAt = isFirst ? now - ROW : this.at
    this.at = now
    for (const bone of this.bones) {
      const { earlier, before, last, node } = bone
      bone.earlier = before
      bone.before = last
      bone.last = earlier.copy(node.matrix)
      if (isFirst) for (const older of [before, last]) older.copy(bone.last)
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
    const { talk, bones, bases, at, beforeAt, earlierAt, isSlow } = this
    this.lag = this.lagAt(now)
    this.seenAt = now
    const shown = clamp(now - this.lag, earlierAt, at)
    // A clip that was called for since then has written the body's own frame on them, without her hands.
    this.isPlaced = shown < at || now > at
    if (!this.isPlaced) return talk.last
    // Slowly on the curve through all three: straight ways would show as corners. In a hurry it would swing too far.
    const span = at - beforeAt
    const share = Math.max(0, (shown - beforeAt) / span)
    // Of two moments close together, what little lies between them would count many times over.
    const spanBefore = Math.max(span / 2, beforeAt - earlierAt)
    const bend = isSlow ? Math.min(0, ((shown - beforeAt) * (shown - at)) / (span + spanBefore)) : 0
    const ofLast = share + bend / span
    // As she catches up she may still be shown before that.
    const ofEarlier = shown < beforeAt ? (beforeAt - shown) / (beforeAt - earlierAt) : bend / spanBefore
    for (const { node, earlier, before, last } of bones) place(node, earlier, before, last, ofEarlier, ofLast)
    for (const { base, before, last } of bases) base.slerpQuaternions(before, last, share)
    return talk.last && talk.before ? mixTalk(talk.before, talk.last, share) : talk.last
  }

  /** Puts her bones back to where they were worked out, for the layers of the next frame. */
  putBack(): void {
    if (!this.isPlaced) return
    this.isPlaced = false
    for (const { node, last } of this.bones) place(node, last, last, last, 0, 1)
    for (const { base, last } of this.bases) base.copy(last)
  }

  /** Something else moved her meanwhile. */
  forget(): void {
    this.at = this.seenAt = Number.NEGATIVE_INFINITY
  }

  private lagAt(now: number): number {
    const sinceSeen = now - this.seenAt
    const change = CHANGED * sinceSeen
    const wanted = this.isSlow ? LAG.slow : LAG.quick
    return sinceSeen > ROW ? 0 : clamp(wanted, this.lag - change, this.lag + change)
  }

  private collect(): void {
    const { model, baseQuaternions } = this.avatar
    model?.traverse((node) => {
      // What her hair hangs from is placed by its own layer alone.
      if (!(node as Bone).isBone || !node.matrixWorldAutoUpdate) return
      this.bones.push({ node, last: new Matrix4(), before: new Matrix4(), earlier: new Matrix4() })
    })
    for (const base of baseQuaternions.values())
      this.bases.push({ base, last: base.clone(), before: base.clone() })
  }
}

/**
 * Between moments so close, the numbers themselves can be mixed: a bone that turns by 10 degrees is four thousandths
 * smaller then. The few that are turned further start from their bases, and only lie where this says.
 */
function place(
  node: Object3D,
  earlier: Matrix4,
  before: Matrix4,
  last: Matrix4,
  ofEarlier: number,
  ofLast: number,
): void {
  const { elements } = node.matrix
  const ofBefore = 1 - ofEarlier - ofLast
  for (let i = 0; i < 15; i++)
    elements[i] = ofEarlier * earlier.elements[i] + ofBefore * before.elements[i] + ofLast * last.elements[i]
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
