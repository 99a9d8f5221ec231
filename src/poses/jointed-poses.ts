import { PoseSkeleton } from '../options/pose-skeleton'
import type { Avatar3D } from '../renderer/avatar3d'
import { SIDES, type Side } from '../renderer/rig/sides'
import { type ArmKind, placeArm } from './arm-kinds'
import type { AvatarPoseDirector } from './avatar-pose-director'
import { POSTURE_PAUSE, POSTURES, type Posture, type PostureName } from './body-language'
import { takeStance } from './body-stances'
import type { BodySurface } from './body-surface'
import { HEAD_AHEAD } from './held-pose'
import { measureSurface } from './measure-surface'
import { settleJointed } from './settle-jointed'
import type { EditablePose } from './turned-pose'
import { applyEdits, type PoseEdit } from './word-edits'

/** Holds poses made of joint turns on a character, and changes them in small steps. */
export class JointedPoses {
  private jointed: PoseSkeleton | null = null
  private calmUntil = 0
  private measured: { readonly id: string; readonly surface: BodySurface } | null = null

  constructor(
    private readonly avatar: Avatar3D,
    private readonly director: AvatarPoseDirector,
  ) {}

  /** The pose she holds or is on her way to, or the one she is in. */
  current(): EditablePose {
    const { held, transition } = this.director
    if (held?.body === 'jointed') return held.pose
    return this.skeleton.read(transition?.target ?? this.avatar.options!.current)
  }

  /** Makes a pose human, clears it of her own body and holds it. Throws for a rig without a whole body. */
  hold(
    pose: EditablePose,
    description: string,
    { now = performance.now(), head = HEAD_AHEAD, automatic = false } = {},
  ): void {
    const { skeleton, director } = this
    if (!skeleton.complete) throw new Error('This avatar does not have a full jointed body.')
    const settled = settleJointed(this.surface, pose)
    const { support, fingers } = settled
    const frames = skeleton.frames(settled, this.avatar.options!.current)
    const held = { body: 'jointed', pose: settled, support, description } as const
    director.hold({ frames, fingers }, { ...held, source: 'words', automatic }, now, head)
  }

  /** Puts her in one of the stances that any body can take. */
  stand(id: string): void {
    this.hold(takeStance(this.skeleton, this.natural, id), id)
  }

  /** Puts arms where their kinds have them; the rest of her stays. */
  setArms(arms: Readonly<Partial<Record<Side, ArmKind>>>, description: string): void {
    this.hold(this.withArms(this.current(), arms), description)
  }

  /** Takes a small posture by herself for a while. False when a pose is held for her, or too soon after another. */
  react(name: PostureName, now = performance.now()): boolean {
    const { director } = this
    if ((director.held && !director.held.automatic) || now < this.calmUntil) return false
    const { stance, head, arms = {} }: Posture = POSTURES[name]
    const pose = this.withArms(takeStance(this.skeleton, this.natural, stance), arms)
    this.hold(pose, name, { now, head, automatic: true })
    this.calmUntil = now + POSTURE_PAUSE
    return true
  }

  /** Changes the pose she is in as words ask. Answers what could not be done. */
  edit(edits: readonly PoseEdit[], description: string): string[] {
    const { pose, notes } = applyEdits(this.skeleton, this.current(), edits, { surface: this.surface })
    if (notes.length < edits.length) this.hold(pose, description)
    return notes
  }

  private get natural(): EditablePose {
    return this.skeleton.read(this.avatar.options!.idle)
  }

  private withArms(pose: EditablePose, arms: Readonly<Partial<Record<Side, ArmKind>>>): EditablePose {
    let placed = pose
    for (const side of SIDES) {
      const kind = arms[side]
      if (kind) placed = placeArm(this.skeleton, placed, side, kind)
    }
    return placed
  }

  private get skeleton(): PoseSkeleton {
    const { bones, idle } = this.avatar.options!
    this.jointed ??= new PoseSkeleton(bones, idle)
    return this.jointed
  }

  /** Her skin and clothes, measured anew after a change of clothes. */
  private get surface(): BodySurface {
    const { id } = this.director.anatomy
    if (this.measured?.id !== id) {
      this.measured = { id, surface: measureSurface(this.avatar, this.skeleton) }
    }
    return this.measured.surface
  }
}
