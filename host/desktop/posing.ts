import type { Deeds, PoseDeed } from '../../src/body/deeds'
import { type LookSelection, samePose } from '../../src/options/look-selection'
import type { AvatarPoseDirector } from '../../src/poses/avatar-pose-director'
import type { HeldPose, PoseSnapshot } from '../../src/poses/held-pose'
import { hipHeight, standingFeet } from '../../src/poses/solve/standing-feet'
import type { PostureName } from '../../src/poses/written/body-language'
import { fitGenerated, generationState, inNumbers } from '../../src/poses/written/fit-numbers'
import { JointedPoses } from '../../src/poses/written/jointed-poses'
import { type ToldPose, ToldPoses } from '../../src/poses/written/told-poses'
import { describeJointed } from '../../src/poses/written/word-edits'
import type { Avatar3D } from '../../src/renderer/avatar3d'
import { localExpressionForText } from '../../src/renderer/face/face-from-text'
import type { ExpressionName } from '../../src/renderer/face/felt-expressions'
import type { PoseChange } from '../poses/change'
import { inNewNumbers } from './pose-numbers'
import { stepsOf } from './pose-steps'
import type { StageWalks } from './stage-walks'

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

/** Hips higher than this stand (shares of their height when she stands by nature). */
const STANDS = 0.8

const DONE = 'Like this?'
/** Joints that turn by less aren't seen to move (radians). */
const SEEN = 0.02

/** A hand that is higher than the other one by more is raised (shares of the way from her hips to her shoulders). */
const RAISED = 0.4

/** In a pose that is turned by more she has her back to the viewer (degrees). */
const ASIDE = 90

/** What turns her from wherever she faces; "show me your back" says which way. */
const TURNS = /\bturn (?:a)?round\b|\babout[- ]turn\b|转过?身/i

/** How she is when she is told something. */
export interface Posture {
  readonly stands: boolean
  /** The foot that she holds up while she stands on the other one. */
  readonly lifted: 'leftFoot' | 'rightFoot' | null
  /** The hand that is higher than the other one. */
  readonly raised: 'leftHand' | 'rightHand' | null
}

/** A moment to go back to. */
interface Moment {
  readonly pose: PoseSnapshot
  readonly made: ToldPose | null
  /** Where she faced on the stage, radians; null when the wish after it left that to the user. */
  readonly facing: number | null
}

/** Changes the pose that she is in, step by step. */
export class Posing {
  private readonly poses: JointedPoses
  private readonly made: ToldPoses
  private seen: { readonly selection: LookSelection; readonly held: HeldPose | null }
  private told = ''
  /** What came of it. */
  private deed: PoseDeed | null = null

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

  /** The last line that changed her pose, as long as that shows: "a bit more" is about it. */
  get last(): string {
    return this.deed?.shows() ? this.told : ''
  }

  /** Changes her pose as a line was understood, all of it or nothing, and says so. Throws when she can't. */
  change(changes: readonly PoseChange[], line: string): string {
    const { poses, stage } = this
    const from = this.moment
    const before = poses.current()
    let said = ''
    try {
      for (const change of changes) said = this.take(change, line)
    } catch (error) {
      this.goBack(from)
      throw error
    }
    const isSame = stage.facing === from.facing && poses.skeleton.distance(before, poses.current()) < SEEN
    if (isSame && said === DONE) {
      // "Undo" is for what she did before.
      this.goBack(from)
      return 'She’s like that already.'
    }
    this.note(from)
    this.told = line
    return said
  }

  /** She has been put into a pose for a line. */
  took(line: string): void {
    this.told = line
    this.deed = this.deeds.latest('pose')
    // Told to turn round before, she would wink at the wall.
    this.stage.facing = 0
  }

  /** Whether the pose that she holds turns her back to the viewer by itself. */
  private get showsBack(): boolean {
    const { held } = this.director
    const { turn = 0 } = (held?.body === 'anatomical' && held.spec?.angles?.body) || {}
    return Math.abs(turn) > ASIDE
  }

  private take(change: PoseChange, line: string): string {
    const { poses, director, stage } = this
    switch (change.what) {
      case 'pose kept':
        return 'She stays like this.'
      case 'pose left':
        this.rest()
        return 'Resting.'
      case 'pose forgotten':
        this.reset()
        return 'Resting.'
      case 'back to the viewer':
        if (!this.posture.stands) this.stand(line)
        // Whoever sees her back already means her to come round again.
        stage.facing = TURNS.test(line) && Math.cos(stage.facing) < 0 ? 0 : Math.PI
        break
      case 'face to the viewer':
        if (Math.cos(stage.facing) < 0) stage.facing = 0
        // Without that pose she stands before the viewer.
        else if (this.showsBack) this.rest()
        else poses.lookAhead(line)
        break
      case 'head level':
        if (director.held) poses.straightenHead(line)
        break
      default:
        this.step(change, line)
    }
    return DONE
  }

  /** One small change, in whatever tells the pose she is in: a stance, numbers, or her joints. */
  private step(change: PoseChange, line: string): void {
    const { made, poses } = this
    const { edits, decision } = stepsOf(change, this.posture)
    if (this.changeNumbers(change, line)) return
    this.standNaturally()
    if (decision) made.adjust(decision, line)
    else if (poses.edit(edits, line).length === edits.length) throw new Error('She can’t do that.')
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
    const { director, posture } = this
    if (posture.stands && this.getUp()) return
    director.clear()
  }

  /** On her feet, facing the viewer, whatever she was told and chosen before. */
  private reset(): void {
    const options = this.avatar.options!
    if (!this.getUp() && this.director.held) this.rest()
    if (options.selection.body) options.select({ ...options.selection, body: options.data.naturalPose })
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

  /** How she is now, to go back to. */
  private get moment(): Moment {
    return { pose: this.director.snapshot(), made: this.made.made, facing: this.stage.facing }
  }

  private goBack({ pose, made, facing }: Moment): void {
    if (this.director.held !== pose.held) this.director.restore(pose)
    this.made.made = made
    if (facing !== null) this.stage.facing = facing
  }

  private stand(line: string): void {
    const { made } = this
    const natural = made.catalogue.find(({ body }) => body.kind === 'stance' && body.id === 'natural')
    made.adjust({ body: natural?.id }, line)
  }

  get posture(): Posture {
    const { poses } = this
    const { skeleton } = poses
    const pose = this.idles ? poses.natural : poses.current()
    const standing = standingFeet(skeleton, pose)
    const { leftHand, rightHand } = describeJointed(skeleton, pose)
    const higher = leftHand.height - rightHand.height
    return {
      raised: Math.abs(higher) < RAISED ? null : higher > 0 ? 'leftHand' : 'rightHand',
      stands: hipHeight(skeleton, pose) > STANDS,
      lifted: standing.length === 1 ? (standing[0] === 'l' ? 'rightFoot' : 'leftFoot') : null,
    }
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

  /** More or less of how she stands or sits, while numbers tell that; other poses are changed piece by piece. */
  private changeNumbers(change: PoseChange, line: string): boolean {
    const { poses, made } = this
    const spec = made.numbered
    const wish = spec.body.kind !== 'keep' && inNewNumbers(change)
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
    this.told = ''
    this.director.release()
  }
}
