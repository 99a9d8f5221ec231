import { PosedBones } from '../../hands/posed-bones'
import { headBallOf } from '../../hands/rest/clear-resting-hands'
import { tableOf } from '../../hands/rest/lay-arm'
import { isChosen } from '../../options/artist-gate'
import type { Frames } from '../../skeleton/frames'
import { perSide, SIDES, type Side } from '../../skeleton/sides'
import type { HeldPose } from '../held-pose'
import { SeatBox } from '../seat-box'
import { assertOffWall, seatUnder, type VirtualSeat, wallBehind } from '../solve/virtual-support'
import { POSTURE_PAUSE, POSTURES, type PostureName } from './body-language'
import { type Builder, bodyNumbersOf, buildFromWords } from './build-from-words'
import { bodyCatalogue } from './catalogue'
import type { JointedPoses } from './jointed-poses'
import {
  AS_SHE_IS,
  adjustPose,
  type CatalogueEntry,
  HAND_SHAPES,
  type HandShape,
  type MadeArm,
  type MadeBody,
  type MadePoseSpec,
  NATURAL,
  type PoseDecision,
} from './pose-in-words'
import { takeHand } from './shape-hand'

/** Hips within this of where they sat down are still on the seat (metres). */
const ON_SEAT = 0.03

/** A pose that she was put into by words or numbers. */
export interface ToldPose {
  readonly held: HeldPose
  readonly spec: MadePoseSpec
  readonly seat: VirtualSeat | null
  /** The stance or the numbers that she was seated by; the spec may keep them unsaid. */
  readonly seated: MadeBody | null
}

/** Holds poses that are told in a few words or in numbers. */
export class ToldPoses {
  /** The last one. Whoever takes her back to how she was before it gives the one of then back too. */
  made: ToldPose | null = null
  private entries: readonly CatalogueEntry[] | null = null
  private cooldown = 0
  private readonly box = new SeatBox()
  private boxed: VirtualSeat | null = null

  constructor(private readonly poses: JointedPoses) {}

  /** The pose in words that she is in. What somebody else put her in has no words: it is kept as it is. */
  get spec(): MadePoseSpec {
    const { director, avatar } = this.poses
    if (this.holding) return this.holding.spec
    const { selection, data } = avatar.options!
    const isNatural = !isChosen(selection.body) || selection.body === data.naturalPose
    return !director.held && isNatural ? NATURAL : AS_SHE_IS
  }

  /** The same for changes in numbers: whoever changed in small steps on her seat still sits as she was told to. */
  get numbered(): MadePoseSpec {
    const { spec, seat, made } = this
    return seat && made?.seated ? { ...spec, body: made.seated } : spec
  }

  /** The bodies that a decision may name. */
  get catalogue(): readonly CatalogueEntry[] {
    this.entries ??= bodyCatalogue(this.poses.avatar.options!, this.poses.skeleton)
    return this.entries
  }

  /** The shapes that both her hands have. */
  get handShapes(): HandShape[] {
    return (Object.keys(HAND_SHAPES) as HandShape[]).filter((shape) =>
      SIDES.every((side) => this.handPose(side, shape)),
    )
  }

  /** Puts her into a pose and holds it. Throws, in words for the user, for one that she can't take. */
  set(spec: MadePoseSpec, description: string, { now = performance.now(), automatic = false } = {}): void {
    const { poses } = this
    const isKept = spec.body.kind === 'keep'
    let seat = isKept ? this.seat : null
    const seated = isKept ? (this.made?.seated ?? null) : spec.body
    poses.setJointed(buildFromWords(this.builder, this.further(spec)), description, {
      now,
      automatic,
      head: spec.head,
      anew: !isKept,
      finish: (frames, pose) => {
        const support = bodyNumbersOf(spec.body)?.support
        const shaped = this.shapeHands(this.authoredFrames(spec) ?? frames, spec)
        if (support === 'wall') this.assertSupportClearance(shaped)
        if (support === 'seat') seat = seatUnder(poses.skeleton, pose)
        return shaped
      },
    })
    this.made = { held: poses.director.held!, spec, seat, seated }
  }

  /** The spec with what it moves her hands beyond where they are: arms that she keeps have come that far already. */
  private further(spec: MadePoseSpec): MadePoseSpec {
    const { body, arms } = spec
    const keepsArms = body.kind === 'keep' || (body.kind === 'stance' && body.id !== 'natural')
    if (!keepsArms) return spec
    const before = this.spec.arms
    return { ...spec, arms: perSide((side) => movedOn(arms[side], before[side])) }
  }

  /** Changes the pose she is in by somebody's decision. */
  adjust(decision: PoseDecision, description: string): void {
    this.set(adjustPose(this.spec, decision, this.catalogue), description)
  }

  /** Takes a small posture by herself for a while. False when a pose is held for her, or too soon after another. */
  react(name: PostureName | 'neutral', now = performance.now()): boolean {
    const { director } = this.poses
    const { held } = director
    if ((held && !held.automatic) || now < this.cooldown) return false
    if (name === 'neutral') {
      if (held) director.clear(now)
      return false
    }
    const { body } = this.spec
    const posture = POSTURES[name]
    // Whoever sits goes on sitting, and answers with her head and her arms.
    const spec = body.kind === 'keep' ? { ...posture, body } : posture
    try {
      this.set(spec, name, { now, automatic: true })
    } catch {
      return false // A posture that nobody asked for isn't worth a word.
    }
    this.cooldown = now + POSTURE_PAUSE
    return true
  }

  /** Once a frame: shows what she sits on while she does. */
  follow(): void {
    const { seat } = this
    if (seat === this.boxed) return
    const { skeleton, avatar } = this.poses
    const space = skeleton.nestedBody
      ? avatar.model!
      : avatar.options!.bones[skeleton.segments[0].primary].node.parent!
    this.box.show(space, skeleton, seat)
    this.boxed = seat
  }

  /** What she sits on: also after a small change to the pose, while her hips stay there. */
  private get seat(): VirtualSeat | null {
    const { made } = this
    const { held } = this.poses.director
    if (!made?.seat || made.held.body !== 'jointed' || held?.body !== 'jointed') return null
    const [from, to] = [made.held.pose.root, held.pose.root]
    return Math.hypot(...from.map((at, axis) => at - to[axis])) < ON_SEAT ? made.seat : null
  }

  private get holding() {
    return this.made && this.made.held === this.poses.director.held ? this.made : null
  }

  private get builder(): Builder {
    const { avatar, surface, natural, director } = this.poses
    const { held } = director
    const told = held?.body === 'jointed' && !held.automatic ? held.pose : null
    return { options: avatar.options!, surface, natural, current: this.poses.current(), told }
  }

  /** Her artist's pose as it was made, when nothing else was asked of her arms. */
  private authoredFrames({ body, arms }: MadePoseSpec): Frames | null {
    const asMade = SIDES.every((side) => arms[side].place === 'keep' && !arms[side].offset.some(Boolean))
    const options = this.poses.avatar.options!
    const pose = asMade && body.kind === 'authored' && options.poses.get(body.id)
    return pose ? options.targetFor(pose) : null
  }

  private shapeHands(frames: Frames, { arms }: MadePoseSpec): Frames {
    let shaped = frames
    for (const side of SIDES) {
      const { hand } = arms[side]
      if (hand === 'keep' || hand === 'natural') continue
      const authored = this.handPose(side, hand)
      if (!authored) throw new Error('That hand gesture is unavailable for this avatar')
      shaped = takeHand(this.poses.avatar.options!.bones, shaped, authored, side)
    }
    return shaped
  }

  private handPose(side: Side, shape: HandShape): Frames | null {
    const options = this.poses.avatar.options!
    const group = side === 'l' ? 'leftHand' : 'rightHand'
    const pose = [...options.poses.values()].find(
      ({ id, label, group: own }) => own === group && HAND_SHAPES[shape].test(label || id),
    )
    return pose ? options.targetFor(pose) : null
  }

  private assertSupportClearance(frames: Frames): void {
    const { avatar } = this.poses
    const table = tableOf(new PosedBones(avatar.options!.bones).read(frames))
    assertOffWall(table, wallBehind(table, headBallOf(avatar)))
  }
}

function movedOn(arm: MadeArm, before: MadeArm): MadeArm {
  if (arm.place !== 'keep') return arm
  const [x, y, z] = arm.offset.map((way, axis) => way - before.offset[axis])
  return { ...arm, offset: [x, y, z] }
}
