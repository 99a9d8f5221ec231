import { type LookSelection, samePose } from '../../src/options/look-selection'
import { AvatarPoseDirector } from '../../src/poses/avatar-pose-director'
import { JointedPoses } from '../../src/poses/jointed-poses'
import type { Avatar3D } from '../../src/renderer/avatar3d'
import { poseEdits } from './pose-words'

/** Changes the pose she is in as the user asks in words. */
export class Posing {
  private readonly director: AvatarPoseDirector
  private readonly poses: JointedPoses
  private seen: LookSelection = {}

  /** Throws for a character without a library of poses. */
  constructor(private readonly avatar: Avatar3D) {
    this.director = new AvatarPoseDirector(avatar)
    this.poses = new JointedPoses(avatar, this.director)
    avatar.poseDirector = this.director
    this.seen = avatar.options!.selection
  }

  /** Does what a line asks of her pose, and says so; null when it asks for something else. */
  tell(line: string): string | null {
    const edits = poseEdits(line)
    if (!edits.length || !this.director.anatomy.problem) return null
    const notes = this.poses.edit(edits, line)
    return notes.length < edits.length ? 'Like this?' : 'She can’t do that.'
  }

  /** Once a frame: a stance that was chosen for her meanwhile takes her out of the pose. */
  follow(): void {
    const { selection } = this.avatar.options!
    if (selection === this.seen) return
    if (!samePose(selection, this.seen)) this.director.release()
    this.seen = selection
  }

  /** Something else moves her. */
  release(): void {
    this.director.release()
  }
}
