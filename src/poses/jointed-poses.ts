import { PoseSkeleton } from '../options/pose-skeleton'
import type { Avatar3D } from '../renderer/avatar3d'
import type { AvatarPoseDirector } from './avatar-pose-director'
import type { BodySurface } from './body-surface'
import { measureSurface } from './measure-surface'
import { settleJointed } from './settle-jointed'
import type { EditablePose } from './turned-pose'
import { applyEdits, type PoseEdit } from './word-edits'

/** Holds poses made of joint turns on a character, and changes them in small steps. */
export class JointedPoses {
  private jointed: PoseSkeleton | null = null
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
  hold(pose: EditablePose, description: string, now = performance.now()): void {
    const { skeleton, director } = this
    if (!skeleton.complete) throw new Error('This avatar does not have a full jointed body.')
    const settled = settleJointed(this.surface, pose)
    const { support, fingers } = settled
    const frames = skeleton.frames(settled, this.avatar.options!.current)
    const held = { body: 'jointed', pose: settled, support, description } as const
    director.hold({ frames, fingers }, { ...held, source: 'words', automatic: false }, now)
  }

  /** Changes the pose she is in as words ask. Answers what could not be done. */
  edit(edits: readonly PoseEdit[], description: string): string[] {
    const { pose, notes } = applyEdits(this.skeleton, this.current(), edits, { surface: this.surface })
    if (notes.length < edits.length) this.hold(pose, description)
    return notes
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
