import { type LookSelection, samePose } from '../../src/options/look-selection'
import { AvatarPoseDirector } from '../../src/poses/avatar-pose-director'
import type { PostureName } from '../../src/poses/body-language'
import { fitGenerated, generationState, inNumbers } from '../../src/poses/generated-poses'
import { JointedPoses } from '../../src/poses/jointed-poses'
import { MadePoses } from '../../src/poses/made-poses'
import type { Avatar3D } from '../../src/renderer/avatar3d'
import { localExpressionForText } from '../../src/renderer/face/face-from-text'
import type { ExpressionName } from '../../src/renderer/face/felt-expressions'
import { numbersWish } from './pose-numbers'
import { poseDecision, poseEdits } from './pose-words'

const ANSWERS: ReadonlyMap<ExpressionName, PostureName> = new Map<ExpressionName, PostureName>([
  ['sad', 'empathy'],
  ['concern', 'empathy'],
  ['apologetic', 'attentive'],
  ['angry', 'attentive'],
  ['curious', 'thoughtful'],
  ['affection', 'open'],
  ['beam', 'celebrate'],
  ['laugh', 'open'],
])

/** Changes the pose she is in as the user asks in words. */
export class Posing {
  private readonly director: AvatarPoseDirector
  private readonly poses: JointedPoses
  private readonly made: MadePoses
  private seen: LookSelection = {}

  /** Throws for a character without a library of poses. */
  constructor(private readonly avatar: Avatar3D) {
    this.director = new AvatarPoseDirector(avatar)
    this.poses = new JointedPoses(avatar, this.director)
    this.made = new MadePoses(this.poses)
    avatar.poseDirector = this.director
    this.seen = avatar.options!.selection
  }

  /** Does what a line asks of her pose, and says so; null when it asks for something else. Throws when she can't. */
  tell(line: string): string | null {
    if (!this.director.posable) return null
    const { poses, made } = this
    const decision = poseDecision(line, made.catalogue, made.handShapes)
    if (decision) {
      made.adjust(decision, line)
      return 'Like this?'
    }
    if (this.changeNumbers(line)) return 'Like this?'
    const edits = poseEdits(line)
    if (!edits.length) return null
    const notes = poses.edit(edits, line)
    return notes.length < edits.length ? 'Like this?' : 'She can’t do that.'
  }

  /** More or less of how she stands or sits, while numbers tell that; other poses are changed piece by piece. */
  private changeNumbers(line: string): boolean {
    const { poses, made } = this
    const { spec } = made
    const wish = spec.body.kind !== 'keep' && numbersWish(line)
    if (!wish) return false
    const state = generationState(poses, spec)
    made.set(inNumbers(fitGenerated(poses, state, wish(state)), spec), line)
    return true
  }

  /** Lets her posture answer what she hears. */
  hear(line: string): void {
    const felt = localExpressionForText(line)
    const posture = felt && ANSWERS.get(felt)
    if (posture && this.director.posable) this.made.react(posture)
  }

  /** Once a frame: a stance that was chosen for her meanwhile takes her out of the pose. */
  follow(): void {
    this.made.follow()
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
