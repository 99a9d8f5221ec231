import { Quaternion } from 'three'
import type { Avatar3D } from '../../renderer/avatar3d'
import type { Frames } from '../../skeleton/frames'
import { swingTwist } from '../../skeleton/joint-curves'
import { PoseSkeleton } from '../../skeleton/pose-skeleton'
import { SIDES, type Side } from '../../skeleton/sides'
import type { AvatarPoseDirector } from '../avatar-pose-director'
import type { BodySurface } from '../body/body-surface'
import { measureSurface } from '../body/measure-surface'
import { withStraightToes } from '../body/straight-toes'
import type { EditablePose } from '../body/turned-pose'
import { faceOf, HEAD_AHEAD, type HeadTurn } from '../held-pose'
import { settleJointed } from './settle-jointed'
import { applyEdits, type PoseEdit, withoutTouch } from './word-edits'

/** A hand that had to give way to her own body by so much (metres) lies somewhere else. */
const MISSES = 0.17

interface HoldOptions {
  readonly now?: number
  readonly head?: HeadTurn
  readonly automatic?: boolean
  /** Another pose, not a change to the one that she is in: her face is her own again. */
  readonly anew?: boolean
  /** The last word on the frames, before she goes there. What it throws leaves her as she is. */
  readonly finish?: (frames: Frames, pose: EditablePose) => Frames
}

/** Holds poses made of joint turns on a character, and changes them in small steps. */
export class JointedPoses {
  private jointed: PoseSkeleton | null = null
  private measured: { readonly id: string; readonly surface: BodySurface } | null = null

  constructor(
    readonly avatar: Avatar3D,
    readonly director: AvatarPoseDirector,
  ) {}

  /** The pose she holds or is on her way to, or her stance: never the middle of a move. */
  current(): EditablePose {
    const { held, transition } = this.director
    if (held?.body === 'jointed') return held.pose
    const options = this.avatar.options!
    const pose = this.skeleton.read(transition?.target ?? (held ? options.current : options.stance()))
    // Changed in small steps, she stays on what she sits on.
    const sits = held?.body === 'anatomical' && held.spec?.support === 'sit_chair'
    return sits ? { ...pose, support: 'chair' } : pose
  }

  /** Makes a pose human, clears it of her own body and holds it. Throws for a rig without a whole body. */
  setJointed(pose: EditablePose, description: string, options: HoldOptions = {}): void {
    const { now = performance.now(), head = HEAD_AHEAD, automatic = false, anew = false, finish } = options
    const { skeleton, director } = this
    if (!skeleton.complete) throw new Error('This avatar does not have a full jointed body.')
    const before = this.current()
    const settled = settleJointed(this.surface, withoutTouch(pose, before), before)
    const { support, fingers } = settled
    const { bones, current } = this.avatar.options!
    // Fingers that no pose tells are those of the one she is on her way to, like the rest of her.
    const from = director.transition?.target ?? current
    const made = skeleton.frames(settled, withStraightToes(bones, from))
    const frames = finish ? finish(made, settled) : made
    const face = anew ? undefined : faceOf(director.held)
    const held = { body: 'jointed', pose: settled, support, face, description } as const
    director.hold({ frames, fingers }, { ...held, source: 'words', automatic }, now, head)
  }

  /**
   * Changes the pose she is in as words ask. Answers what could not be done. Throws, in words for the user, when a hand
   * doesn't get to where it was to lie.
   */
  edit(edits: readonly PoseEdit[], description: string): string[] {
    const { skeleton, surface } = this
    const from = this.current()
    const { pose, notes } = applyEdits(skeleton, from, edits, { surface })
    if (notes.length === edits.length) return notes
    // A hand that her trunk takes along isn't meant.
    const isLaid = edits.some(({ action }) => action === 'place' || action === 'touch')
    const laid = SIDES.filter(
      (side) => isLaid && pose.contacts?.[side] && pose.contacts[side] !== from.contacts?.[side],
    )
    this.setJointed(pose, description, {
      head: this.director.transition?.headTo ?? this.director.head,
      finish: (frames, settled) => {
        if (laid.some((side) => handMoved(skeleton, pose, settled, side) > MISSES))
          throw new Error('Her hand doesn’t reach there from how she is now.')
        return frames
      },
    })
    return notes
  }

  /** Turns her face back to straight ahead. Her head stays tilted if it was, and so does the rest of her. */
  lookAhead(description: string): void {
    const { forward } = this.skeleton
    const pose = this.current()
    const turn = ({ rotations }: EditablePose, name: string) =>
      new Quaternion(...(rotations[name] ?? [0, 0, 0, 1]))
    const rotations = Object.fromEntries(
      ['neck', 'head'].map((name) => {
        const natural = turn(this.natural, name)
        const { twist: tilt } = swingTwist(turn(pose, name).multiply(natural.clone().invert()), forward)
        return [name, tilt.multiply(natural).toArray()]
      }),
    )
    this.setJointed({ ...pose, rotations: { ...pose.rotations, ...rotations } }, description)
  }

  /** Holds her head as it is by nature; the rest of her stays. */
  straightenHead(description: string): void {
    const pose = this.current()
    const { neck, head } = this.natural.rotations
    this.setJointed({ ...pose, rotations: { ...pose.rotations, neck, head } }, description)
  }

  /** Her natural stance. */
  get natural(): EditablePose {
    return this.skeleton.read(this.avatar.options!.idle)
  }

  get skeleton(): PoseSkeleton {
    const { bones, idle } = this.avatar.options!
    this.jointed ??= new PoseSkeleton(bones, idle)
    return this.jointed
  }

  /** Her skin and clothes, measured anew after a change of clothes. */
  get surface(): BodySurface {
    const { id } = this.director.anatomy
    if (this.measured?.id !== id) {
      this.measured = { id, surface: measureSurface(this.avatar, this.skeleton) }
    }
    return this.measured.surface
  }
}

/** How far a hand is from where another pose has it on her, metres. */
function handMoved(skeleton: PoseSkeleton, a: EditablePose, b: EditablePose, side: Side): number {
  const [from, to] = [a, b].map((pose) => {
    const solved = skeleton.solve(pose)
    return solved.get(`hand.${side}`)!.pivot.clone().sub(solved.get('pelvis')!.pivot)
  })
  return from.distanceTo(to)
}
