import type { Deeds, PoseDeed } from '../../src/body/deeds'
import { type LookSelection, samePose } from '../../src/options/look-selection'
import type { AvatarPoseDirector } from '../../src/poses/avatar-pose-director'
import type { HeldPose, PoseSnapshot } from '../../src/poses/held-pose'
import { apart, hipHeight, standingFeet } from '../../src/poses/solve/standing-feet'
import type { PostureName } from '../../src/poses/written/body-language'
import { fitGenerated, generationState, inNumbers } from '../../src/poses/written/fit-numbers'
import { JointedPoses } from '../../src/poses/written/jointed-poses'
import type { PoseDecision } from '../../src/poses/written/pose-in-words'
import { type ToldPose, ToldPoses } from '../../src/poses/written/told-poses'
import { describeJointed, type HandPlace, type PoseEdit } from '../../src/poses/written/word-edits'
import type { Avatar3D } from '../../src/renderer/avatar3d'
import { localExpressionForText } from '../../src/renderer/face/face-from-text'
import type { ExpressionName } from '../../src/renderer/face/felt-expressions'
import {
  furtherEdits,
  inFull,
  type LastWish,
  moreOrLess,
  saysWhere,
  stepsOf,
  wantsInstead,
} from './follow-ups'
import { numbersWish, timesIn } from './pose-numbers'
import { type Posture, poseDecision } from './pose-words'
import type { StageWalks } from './stage-walks'
import { poseEdits } from './step-words'
import { wishesIn } from './wishes-in'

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

const AHEAD =
  /\b(look|face|head|eyes)\b.*\b(ahead|straight|forwards?|at me)$|^(face|turn (back )?to(wards)?) me$|^(back )?to the middle$/
/** Told from straight ahead, wherever she looks now: up after down is up. By a bit she goes on from there. */
const LOOKS = /^(?!.*\b(bit|little|slightly|more|further)\b)(look|turn your head)\b/
const AROUND = /^turn (all the way )?(a?round|away)\b|^(turn|show me) your back\b/
const TO_VIEWER = /^(face|look at|turn (back )?to(wards)?) me$|^turn back$/
const REST = /^(relax|at ease|rest|let go|(?:just )?stand (?:normally|naturally|relaxed|as usual))$/
const RESET = /^reset\b|^back to normal$/
/** Whoever sits gets up for these first. */
const ON_HER_FEET = /^(stand|balance) (on|with)\b/
const HOLD = /^(hold|keep) (it|that|this|still)\b|^(stay (like|in) (that|this)|freeze|don't move)\b/

/** Hips higher than this stand (shares of their height when she stands by nature). */
const STANDS = 0.8
/** Hips lower than this have the floor within reach of a hanging hand. */
const LOW = 0.4
/** Where a hand counts as that lies on her: it can be raised, but not by a little. */
const RESTING = 0.6

/** A moment to go back to. */
interface Moment {
  readonly pose: PoseSnapshot
  readonly made: ToldPose | null
  /** Where she faced on the stage, radians; null when the wish after it left that to the user. */
  readonly facing: number | null
}

/** Changes the pose she is in as the user asks in words. */
export class Posing {
  private readonly poses: JointedPoses
  private readonly made: ToldPoses
  private seen: { readonly selection: LookSelection; readonly held: HeldPose | null }
  /** What "a bit more" is about, as long as the deed that it came to shows. */
  private last: LastWish | null = null
  private deed: PoseDeed | null = null
  /** How she was before it. */
  private start: Moment | null = null

  constructor(
    private readonly avatar: Avatar3D,
    private readonly director: AvatarPoseDirector,
    private readonly stage: Pick<StageWalks, 'facing'>,
    private readonly deeds: Deeds,
  ) {
    this.poses = new JointedPoses(avatar, director)
    this.made = new ToldPoses(this.poses)
    this.seen = this.now
  }

  /** Whether lines can change her pose at all. */
  get posable(): boolean {
    return this.director.posable
  }

  /** Does what a line asks of her pose, and says so; null when it asks for something else. Throws when she can't. */
  tell(said: string): string | null {
    const { director } = this
    const wishes = wishesIn(said)
    if (!director.posable || !wishes.length) return null
    const [line] = wishes
    if (!this.deed?.shows()) this.last = null
    if (RESET.test(line)) {
      this.reset()
      return 'Resting.'
    }
    if (REST.test(line) && director.held) {
      this.rest()
      return 'Resting.'
    }
    if (HOLD.test(line) && director.held) return 'She stays like this.'
    const now = this.moment
    if (!this.changeAll(wishes, now)) return null
    this.note(now)
    return 'Like this?'
  }

  /** Changes the pose she is in as somebody decided for a line, and says so. */
  adjust(decision: PoseDecision, line: string): string {
    const from = this.moment
    this.standNaturally()
    this.made.adjust(decision, line)
    this.note(from)
    this.took(line)
    return 'Like this?'
  }

  /** A line with what it takes from the one before it, for whoever else may carry it out. */
  inFull(said: string): string {
    const [line, ...more] = wishesIn(said)
    return this.last && line && !more.length ? inFull(line, this.last) : said
  }

  /** She has been put into a pose for a line. */
  took(line: string): void {
    // "A bit more" goes on from there in small steps.
    const [wish = line] = wishesIn(line)
    this.last = { line: wish, edits: poseEdits(wish, this.posture) }
    this.deed = this.deeds.latest('pose')
  }

  /** Her pose was changed from how she was. */
  private note(from: Moment): void {
    const { held } = this.director
    const { facing } = this.stage
    const turned = from.facing !== facing
    this.deed = this.deeds.note({
      kind: 'pose',
      at: performance.now(),
      chosen: null,
      shows: () => this.director.held === held && (!turned || this.stage.facing === facing),
      undo: () => {
        this.goBack(turned ? from : { ...from, facing: null })
        return true
      },
      kept: () => '',
    })
  }

  /** Back to her own stance; but whoever stands stays on her feet for it. */
  private rest(): void {
    const { director, posture, moment } = this
    this.last = null
    if (posture.stands && this.getUp()) return
    director.clear()
    this.note(moment)
  }

  /** On her feet, facing the viewer, whatever she was told and chosen before. */
  private reset(): void {
    const options = this.avatar.options!
    if (!this.getUp() && this.director.held) this.rest()
    if (options.selection.body) options.select({ ...options.selection, body: options.data.naturalPose })
    this.last = null
    this.stage.facing = 0
  }

  /** Out of a stance of her own that isn't on her feet; false when she has none. */
  private getUp(): boolean {
    const { skeleton } = this.poses
    const options = this.avatar.options!
    if (hipHeight(skeleton, skeleton.read(options.stance())) >= STANDS) return false
    options.select({ ...options.selection, body: options.data.naturalPose })
    this.follow()
    return true
  }

  /** All of a line or nothing of it: what she doesn't know may be for somebody else to do. */
  private changeAll(wishes: readonly string[], from: Moment): boolean {
    let done = false
    try {
      done = wishes.every((wish) => this.change(wish))
      return done
    } finally {
      if (!done) this.goBack(from)
    }
  }

  /** How she is now, to go back to. */
  private get moment(): Moment {
    return { pose: this.director.snapshot(), made: this.made.made, facing: this.stage.facing }
  }

  private goBack({ pose, made, facing }: Moment): void {
    if (this.director.held !== pose.held) this.director.restore(pose)
    this.made.made = made
    if (facing !== null) this.stage.facing = facing
  }

  /** False for a wish that asks for something else. */
  private change(said: string): boolean {
    if (ON_HER_FEET.test(said) && !this.posture.stands) this.change('stand normally')
    const { made, last } = this
    const line = last ? inFull(said, last) : said
    if (this.goOn(line)) return true
    if (this.start && last && wantsInstead(said)) this.goBack(this.start)
    this.start = this.moment
    if (this.turn(line)) return true
    const { posture } = this
    if (AHEAD.test(line)) {
      if (/\bstraight\b/.test(line)) this.poses.straightenHead(line)
      else if (!this.changeNumbers(line)) this.poses.lookAhead(line)
      this.last = null
      return true
    }
    const decision = poseDecision(line, made.catalogue, made.handShapes, posture)
    // Only a stance can be deepened by itself.
    if (decision && !(decision.intensity && made.spec.body.kind !== 'stance')) {
      if (!decision.body) this.standNaturally()
      made.adjust(decision, line)
      this.last = { line, edits: stepsOf(decision) }
      return true
    }
    if (this.changeNumbers(line)) {
      this.last = { line, edits: [] }
      return true
    }
    const edits = poseEdits(line, posture)
    if (!edits.length) return false
    if (LOOKS.test(line) && this.director.held) this.poses.lookAhead(line)
    this.edit(edits, line)
    return true
  }

  /** Turns her back to the viewer, or her face again; false for a line that asks for neither. */
  private turn(line: string): boolean {
    const { stage } = this
    const isAway = Math.cos(stage.facing) < 0
    if (!AROUND.test(line) && !(isAway && TO_VIEWER.test(line))) return false
    if (!this.posture.stands) this.change('stand normally')
    stage.facing = isAway && !/\byour back\b/.test(line) ? 0 : Math.PI
    this.last = null
    return true
  }

  get posture(): Posture {
    const { poses } = this
    const { skeleton } = poses
    const pose = this.idles ? poses.natural : poses.current()
    const { leftHand, rightHand } = describeJointed(skeleton, pose)
    const standing = standingFeet(skeleton, pose)
    const height = (hand: HandPlace) => ('free' in hand ? hand.height : RESTING)
    const hips = hipHeight(skeleton, pose)
    const { body } = this.made.spec
    return {
      stands: hips > STANDS,
      low: hips < LOW,
      leans: body.kind === 'stance' && body.id.startsWith('wall'),
      apart: apart(skeleton, pose),
      lifted: standing.length === 1 ? (standing[0] === 'l' ? 'rightFoot' : 'leftFoot') : null,
      hands: { left: height(leftHand), right: height(rightHand) },
    }
  }

  /** Does more or less of the last wish; false for a line that asks for something by itself. */
  private goOn(line: string): boolean {
    const { last } = this
    if (!last) return false
    // A stance goes on in numbers.
    if (!last.edits.length) {
      const wish = moreOrLess(line)
      if (wish) return this.changeNumbers(last.line, timesIn(line) * (wish === 'more' ? 1 : -1))
      // "Lower" after "bend your knees", "back" after "lean forward".
      return saysWhere(line) && this.changeNumbers(`${last.line.split(' ')[0]} ${line}`)
    }
    const edits = furtherEdits(last, line)
    if (edits.length) this.edit(edits, last.line)
    return edits.length > 0
  }

  /**
   * Whether she stands as she likes. A wish starts from her natural stance then: an arm that leans on the other one
   * would be left in the air.
   */
  private get idles(): boolean {
    const { poses, director, avatar } = this
    const { selection, data } = avatar.options!
    const isChosen = selection.body && selection.body !== data.naturalPose
    return !isChosen && !director.held && hipHeight(poses.skeleton, poses.current()) > STANDS
  }

  private standNaturally(): void {
    if (this.idles) this.poses.setJointed(this.poses.natural, 'natural')
  }

  private edit(edits: readonly PoseEdit[], line: string): void {
    this.standNaturally()
    const notes = this.poses.edit(edits, line)
    if (notes.length === edits.length) throw new Error('She can’t do that.')
    this.last = { line, edits }
  }

  /** More or less of how she stands or sits, while numbers tell that; other poses are changed piece by piece. */
  private changeNumbers(line: string, times?: number): boolean {
    const { poses, made } = this
    const spec = made.numbered
    const wish = spec.body.kind !== 'keep' && numbersWish(line, times)
    if (!wish) return false
    const state = generationState(poses, spec)
    try {
      made.set(inNumbers(fitGenerated(poses, state, wish(state)), spec), line)
    } catch {
      // What is wrong is said in words for whoever makes up numbers.
      throw new Error('Her body doesn’t go any further that way.')
    }
    return true
  }

  /** Lets her posture answer what she hears. */
  hear(line: string): void {
    const felt = localExpressionForText(line)
    const posture = felt && ANSWERS.get(felt)
    if (posture && this.director.posable) this.made.react(posture)
  }

  /** Once a frame: a stance that was chosen for her meanwhile takes her out of the pose that she held before. */
  follow(): void {
    this.made.follow()
    const { seen, now } = this
    if (now.held === seen.held && !samePose(now.selection, seen.selection)) this.release()
    this.seen = this.now
  }

  private get now() {
    return { selection: this.avatar.options!.selection, held: this.director.held }
  }

  /** Something else moves her. */
  release(): void {
    this.last = null
    this.director.release()
  }
}
