import { type LookSelection, samePose } from '../../src/options/look-selection'
import { AvatarPoseDirector } from '../../src/poses/avatar-pose-director'
import type { PostureName } from '../../src/poses/body-language'
import { fitGenerated, generationState, inNumbers } from '../../src/poses/generated-poses'
import type { PoseSnapshot } from '../../src/poses/held-pose'
import { JointedPoses } from '../../src/poses/jointed-poses'
import { MadePoses } from '../../src/poses/made-poses'
import type { PoseEdit } from '../../src/poses/word-edits'
import type { Avatar3D } from '../../src/renderer/avatar3d'
import { localExpressionForText } from '../../src/renderer/face/face-from-text'
import type { ExpressionName } from '../../src/renderer/face/felt-expressions'
import { numbersWish, timesIn } from './pose-numbers'
import { furtherEdits, moreOrLess, poseDecision, poseEdits, stepsOf } from './pose-words'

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

const UNDO = /^(please )?(undo|go back|take (it|that) back)\b/i
const AHEAD = /\b(look|face|head|eyes)\b.*\b(ahead|straight|forwards?|at me)[.!]?$/i
const REST = /^(please )?(relax|at ease|rest|let go)[.!]?$/i

/** Changes the pose she is in as the user asks in words. */
export class Posing {
  private readonly director: AvatarPoseDirector
  private readonly poses: JointedPoses
  private readonly made: MadePoses
  private seen: LookSelection = {}
  /** How she was before each wish, the last one at the end. */
  private readonly before: PoseSnapshot[] = []
  /** The last wish, for "a bit more" after it: in small steps, or as it was said when numbers tell it. */
  private last: { readonly edits: readonly PoseEdit[] } | { readonly line: string } | null = null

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
    const { director, before } = this
    if (!director.posable) return null
    if (UNDO.test(line)) return this.undo()
    if (REST.test(line) && director.held) {
      before.push(director.snapshot())
      this.last = null
      director.clear()
      return 'Resting.'
    }
    const now = director.snapshot()
    const answer = this.change(line)
    if (answer) before.push(now)
    return answer
  }

  private undo(): string | null {
    const last = this.before.pop()
    if (!last) return null
    this.last = null
    this.director.restore(last)
    return 'Back to how she was.'
  }

  private change(line: string): string | null {
    const { made } = this
    if (this.goOn(line)) return 'Like this?'
    if (AHEAD.test(line)) {
      this.poses.lookAhead(line)
      this.last = null
      return 'Like this?'
    }
    const decision = poseDecision(line, made.catalogue, made.handShapes)
    // Only a stance can be deepened by itself.
    if (decision && !(decision.intensity && made.spec.body.kind !== 'stance')) {
      made.adjust(decision, line)
      this.last = { edits: stepsOf(decision) }
      return 'Like this?'
    }
    if (this.changeNumbers(line)) {
      this.last = { line }
      return 'Like this?'
    }
    const edits = poseEdits(line)
    if (!edits.length) return null
    this.edit(edits, line)
    return 'Like this?'
  }

  /** Does more or less of the last wish; false for a line that asks for something by itself. */
  private goOn(line: string): boolean {
    const { last } = this
    if (!last) return false
    if ('line' in last) {
      const wish = moreOrLess(line)
      return wish !== undefined && this.changeNumbers(last.line, timesIn(line) * (wish === 'more' ? 1 : -1))
    }
    const edits = furtherEdits(last.edits, line)
    if (edits.length) this.edit(edits, line)
    return edits.length > 0
  }

  private edit(edits: readonly PoseEdit[], line: string): void {
    const notes = this.poses.edit(edits, line)
    if (notes.length === edits.length) throw new Error('She can’t do that.')
    this.last = { edits }
  }

  /** More or less of how she stands or sits, while numbers tell that; other poses are changed piece by piece. */
  private changeNumbers(line: string, times?: number): boolean {
    const { poses, made } = this
    const { spec } = made
    const wish = spec.body.kind !== 'keep' && numbersWish(line, times)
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
    if (!samePose(selection, this.seen)) this.release()
    this.seen = selection
  }

  /** Something else moves her. */
  release(): void {
    this.before.length = 0
    this.last = null
    this.director.release()
  }
}
