import { askedMotion, asksToStand } from '../../src/companion/asked-motion'
import { isSpatialAction } from '../../src/companion/avatar-intent'
import { CompanionController } from '../../src/companion/avatar3d-companion'
import { angleBetween } from '../../src/companion/heading'
import { Performances } from '../../src/companion/performances'
import { actionFor, type RigAction } from '../../src/companion/rig-action'
import type { StagePlace } from '../../src/companion/stage-walk'
import { walking } from '../../src/companion/step-back'
import { AvatarStudioStage } from '../../src/companion/studio-stage'
import type { StageStep } from '../../src/companion/walk-on-stage'
import type { MotionAction } from '../../src/motion/avatar3d-motion'
import { REFRESH } from '../../src/options/panel-elements'
import type { Avatar3D } from '../../src/renderer/avatar3d'
import type { ImagePoint } from '../../src/renderer/view/camera'
import type { PixelBox } from '../../src/renderer/view/framing'
import type { SurfaceFit, SurfaceRect } from '../../src/renderer/view/viewport-follow'
import { clamp } from '../../src/skeleton/easing'
import { zoomFit } from '../../src/stage/window-zoom'
import { inPicture } from './in-picture'

const TURNED = 0.01 // radians that still count as facing the right way
/** Turned to where she faces up to this, radians, she begins what she is to do: the viewer would see it from behind. */
const FACES = 0.35
/** Four legs have no turning steps of their own: the walk clip turns them, this fast. */
const TURNING_PACE = 0.6

/** A repaint and the frame beside it are this close, or even the wrong way round, ms. */
const SAME_FRAME = 1

/** Time constant in which she is brought to her own size again, after the user had her larger (ms). */
const RESIZE = 250
/** The user can't pinch her smaller than this, against all of her in the picture: she is as small at the stage's far end. */
const SMALLEST = 1 / 3

/** How she is shown, as her window has it. */
export interface Shown {
  /** How her image lies on the stage now. */
  fit(): SurfaceFit | null
  /** She sets out, and nobody looks at her face alone any more. */
  leaveFace(): void
  /** How it would lie there with all of her in the picture, standing. */
  whole(): SurfaceFit
  surface(): SurfaceRect
  /** The user wants no movement. */
  reduce(): boolean
}

/** Moves her about the desktop's stage, and does what its panel asks of her body. */
export class StageWalks {
  readonly companion = new CompanionController()
  private readonly performances = new Performances(() => performance.now(), Math.random)
  /** Null until she is first sent somewhere. */
  private stage: AvatarStudioStage | null = null
  /** She has only turned round on the spot since: she is framed as usual, and facing the viewer again needs no stage. */
  private onTheSpot = false
  /** The user has placed her, and told her nothing since: she is as large as he likes. */
  private inHand = false
  /** The scale that she rests at, as the user pinched her; never more than all of her in the picture. */
  private resting = 1
  /** The clip that her steps began. */
  private stride: MotionAction | null = null
  /** Where she was sent last. */
  private sent = ''
  /** Goes on with what she turns round for; not with `false`, as she was told something else meanwhile. */
  private turnsFor: ((goesOn: boolean) => void) | null = null

  constructor(
    private readonly avatar: Avatar3D,
    private readonly shown: Shown,
  ) {}

  /** Her place on the stage says how she is shown. */
  get staged(): boolean {
    return this.stage !== null && !this.onTheSpot
  }

  /** The user has her so large that he chooses what to see of her. */
  get lookedInto(): boolean {
    const surface = this.shown.surface()
    return this.inHand && this.stage !== null && this.stage.drawnHeight(surface) > surface.height
  }

  /** What she does now, in words; empty while she only stands there. */
  get doing(): string {
    if (this.hasGoal && !this.shown.reduce()) return `She is ${walking(this.sent)}.`
    const { motion } = this.avatar
    const clip = motion?.active
    if (!clip || clip === this.stride || clip.talk || clip.arm || clip.gesture) return ''
    return motion.clips.get(clip.id)?.label ?? clip.id
  }

  /** She needs frames. */
  get busy(): boolean {
    return this.hasGoal || this.toTurn > TURNED || (this.staged && this.resizes !== 1)
  }

  /** What is left of the way to her own size; 1 once she has it, and while the user has her in hand. */
  private get resizes(): number {
    const left = this.stage && !this.inHand ? this.resting / this.stage.restingScale(this.shown.surface()) : 1
    return Math.abs(left - 1) > 1e-3 ? left : 1
  }

  /** The smallest scale that she can be pinched to; none before she has a stage. */
  get smallest(): number | undefined {
    const { shown, stage } = this
    if (!stage || !this.staged) return undefined
    return Math.min(stage.project(shown.surface()).scale, SMALLEST * shown.whole().scale)
  }

  /** How far she is from where she is to face, radians. */
  private get toTurn(): number {
    const { stage } = this
    return stage ? angleBetween(stage.facingYaw, stage.facing) : 0
  }

  /** Where she faces while she goes nowhere, radians: 0 is the viewer. She turns there in steps. */
  get facing(): number {
    if (this.stage) return this.stage.facing
    const { yaw } = this.avatar.orbit
    // What is left of a turn isn't seen: she still faces where she was told to.
    return Math.abs(yaw) > TURNED ? yaw : 0
  }

  set facing(yaw: number) {
    if (yaw === this.facing) return
    this.companion.command('')
    this.onTheSpot ||= this.stage === null
    this.stage ??= this.enter(this.shown.surface())
    this.stage.facing = yaw
    if (this.shown.reduce()) this.stage.facingYaw = yaw
  }

  private get hasGoal(): boolean {
    const { follow, come, roam, destination } = this.companion
    return follow || come || roam !== null || destination !== null
  }

  /** Whether an action moves her body: a smile doesn't, and leaves her in her pose. */
  moves(action: string): boolean {
    return isSpatialAction(action) || this.moveFor(action) !== null
  }

  /** Carries out an action of the panel and says so. Fails with a message for the user. */
  async act(action: string, { toggleFollow = false } = {}): Promise<string> {
    const { companion } = this
    this.turnsFor?.(false)
    if (action === 'gestures' || action === 'reactions') {
      companion[action] = !companion[action]
      return ''
    }
    if (!isSpatialAction(action)) return this.perform(action)
    const unfollows = toggleFollow && companion.follow
    if (action === 'stay' || unfollows) {
      this.stay(unfollows ? '' : action)
      return 'She is staying where she is.'
    }
    const surface = this.shown.surface()
    this.shown.leaveFace()
    // What she turned round in is where she stood then.
    if (this.onTheSpot) this.leave()
    this.stage ??= this.enter(surface)
    this.stage.facing = 0
    // Pinched larger she is nearer now, and walks off from there.
    if (this.inHand) this.stage.restAt(this.resting, surface)
    this.inHand = false
    const destination = this.stage.destination(action, surface)
    if (this.shown.reduce()) return this.put(destination)
    companion.command(action)
    companion.destination = destination
    this.sent = action
    const { motion, options } = this.avatar
    if (motion?.active && !options?.isTravelClip(motion.active.id)) motion.stop()
    return this.doing
  }

  /** She stops whatever moves her. Whoever stops her before the camera sees all of her; who called her closer has her close. */
  private stay(action: string): void {
    const { companion, stage } = this
    const isCalled = companion.cameraFocus
    companion.command(action)
    this.avatar.motion?.stop()
    if (!stage || this.onTheSpot || isCalled) return
    this.inHand = false
    const surface = this.shown.surface()
    if (stage.drawnHeight(surface) <= surface.height) return
    stage.restAt(stage.project(surface).scale, surface)
  }

  /** Without the walk, for whoever wants no movement. */
  private put(place: StagePlace | null): string {
    if (!place || !this.stage) throw new Error('Reduce Motion is on, so she keeps still.')
    this.companion.command('')
    this.stage.x = place.x
    this.stage.y = place.y
    return 'There she is.'
  }

  /** The action that a line asks for; null when it asks for none. */
  asked(line: string): string | null {
    return askedMotion(line, this.avatar.motion?.clips ?? new Map()) ?? (asksToStand(line) ? 'stand' : null)
  }

  /** Lets her react to what she says. */
  hear(line: string): void {
    const clips = this.avatar.motion?.clips
    if (clips) this.companion.consider('', line, null, performance.now(), { clips })
  }

  /** One frame of her walk: how her image lies on the stage now, or null when it isn't hers to say. */
  frame(now: number, pointer: ImagePoint | null, reduce: boolean): SurfaceFit | null {
    this.react(now, reduce)
    const { avatar, stage, companion } = this
    if (this.toTurn <= FACES) this.turnsFor?.(true)
    if (!stage) return null
    if (this.onTheSpot && stage.facing === 0 && !this.busy) {
      // There her pose would go out of the picture.
      this.leave()
      return null
    }
    const surface = this.shown.surface()
    const { motion } = avatar
    const clip = motion?.active
    const walks = clip != null && avatar.options?.isTravelClip(clip.id) === true
    const again = now < stage.at + SAME_FRAME
    const elapsed = now - (stage.at || now)
    const { width, height } = surface
    // Beside the stage the pointer has no depth. Before it was ever seen she comes to the middle.
    const isOn = pointer !== null && pointer.x >= 0 && pointer.x <= width
    const step = stage.step(companion, now, surface, {
      cursorX: pointer?.x ?? width / 2,
      cursorY: isOn ? pointer.y : height / 2,
      seen: pointer !== null || companion.come,
      // Without a goal she may turn back to the viewer, whatever she plays.
      blocked: clip != null && !walks && this.hasGoal,
      reduce,
      strideSpeed: walks ? clip.clip.forwardSpeed : 0,
    })
    // Turned at once, she has her feet with her.
    const placed = reduce && angleBetween(avatar.orbit.yaw, step.yaw) > TURNED
    avatar.setOrbit({ yaw: step.yaw, pitch: avatar.orbit.pitch })
    if (avatar.options) avatar.options.feet = { mode: placed ? 'free' : 'stand', facing: step.yaw }
    // A frame drawn twice has no step in it, and would end her walk.
    if (!again) this.pace(step)
    // A turn takes her to the other side of her picture's middle: whoever stood beside it would leave the window.
    return this.onTheSpot ? null : this.framed(stage, surface, reduce ? Number.POSITIVE_INFINITY : elapsed)
  }

  /** Her own size and a place in the picture again, after the user had her in hand. */
  private framed(stage: AvatarStudioStage, surface: SurfaceRect, elapsed: number): SurfaceFit {
    const fit = stage.project(surface)
    const { resizes } = this
    // At the stage's near end her head is in the picture, and not all of her can be.
    if (this.inHand || (resizes === 1 && stage.drawnHeight(surface) > surface.height)) return fit
    const [x, y, w, h] = stage.bounds
    const middle = { x: fit.x + (x + w / 2) * fit.scale, y: fit.y + (y + h / 2) * fit.scale }
    const sized = zoomFit(fit, resizes ** (1 - Math.exp(-elapsed / RESIZE)), middle)
    const kept = inPicture(sized, surface, stage.bounds)
    stage.manual(kept, surface)
    return kept
  }

  /** The user has dragged or zoomed her. Answers how her image lies there now; null when it is her window's to say. */
  moved(fit: SurfaceFit): SurfaceFit | null {
    this.companion.pause(performance.now())
    const { stage } = this
    if (!stage || this.onTheSpot) return null
    this.endTravel()
    const surface = this.shown.surface()
    const { scale } = this.shown.whole()
    const kept = inPicture(fit, surface, this.boundsNow(stage))
    stage.manual(kept, surface)
    this.inHand = true
    this.resting = clamp(stage.restingScale(surface), SMALLEST * scale, scale)
    return kept
  }

  /** The box that she is framed by, where she is on her image now: steps take her beside its middle. */
  private boundsNow({ bounds }: AvatarStudioStage): PixelBox {
    const joints = this.avatar.jointBounds()
    if (!joints) return bounds
    const [, y, w, h] = bounds
    return [joints.x + (joints.width - w) / 2, y, w, h]
  }

  /** The user has turned her. */
  turned(): void {
    this.companion.pause(performance.now())
    if (!this.stage) return
    this.stage.facingYaw = this.avatar.orbit.yaw
    this.stage.facing = 0
  }

  /** She is her window's again. */
  leave(): void {
    this.endTravel()
    if (!this.stage) return
    this.companion.command('')
    this.stage = null
    this.onTheSpot = false
    this.avatar.studioDistance = 0
    if (this.avatar.options) this.avatar.options.feet = {}
  }

  private enter(surface: SurfaceRect): AvatarStudioStage {
    const { avatar, shown } = this
    const fit = shown.fit()
    if (!fit) throw new Error('She is still arriving')
    // From here on nothing but her place on the stage changes her size.
    avatar.lockStudioLens()
    const whole = shown.whole()
    const stage = new AvatarStudioStage(whole, avatar.layout(), surface)
    stage.calibrate(avatar)
    const { options } = avatar
    stage.spotTurn = options?.footingFor()?.turnRate() ?? null
    // Until a pose has been shown, her feet would turn with the stage like a figurine's.
    if (options && !options.source) options.show(options.current, performance.now())
    stage.manual(fit, surface)
    stage.restAt(whole.scale, surface)
    this.resting = whole.scale
    this.inHand = false
    return stage
  }

  /** Gives her walk clip the speed of her steps, and ends it with them. */
  private pace(step: StageStep): void {
    const { motion, options } = this.avatar
    if (!motion || !options) return
    const turning = step.walking && options.footingFor() === null
    const rate = step.moving ? step.gaitRate : turning ? TURNING_PACE : 0
    const { gait } = this
    // A clip that was asked for meanwhile takes over by itself.
    if (motion.pending !== null) return
    const { active } = motion
    if (rate === 0) {
      if (active && active === this.stride) motion.stop()
    } else if (active?.id === gait) {
      this.stride = active
      motion.setPlaybackRate(rate)
    } else if (motion.clips.has(gait)) {
      motion
        .play(gait, { loop: true })
        .then((plays) => {
          if (plays) this.stride = motion.active
          // She was taken off the stage while it loaded.
          if (!this.stage) this.endTravel()
        })
        .catch((error: unknown) => console.error(error))
    }
  }

  /** Ends a walk or a run that goes nowhere any more, whoever began it. */
  private endTravel(): void {
    const { motion, options } = this.avatar
    const clip = motion?.active
    if (clip && (clip === this.stride || options?.isTravelClip(clip.id))) motion.stop()
  }

  /** The clip that she walks or runs with now. */
  private get gait(): string {
    const { motion, options } = this.avatar
    const runs = this.companion.roam === 'run-around' && motion?.clips.has('hello-run')
    return runs ? 'hello-run' : (options?.walkingClip() ?? '')
  }

  private react(now: number, reduce: boolean): void {
    const { companion, avatar } = this
    const { motion } = avatar
    if (!companion.pendingReaction || !motion) return
    const isBusy = motion.active !== null || this.turnsFor !== null
    const due = companion.takeReaction(now, motion.clips, reduce || isBusy)
    if (due) void this.act(due.replace(/^action:/, '')).catch(() => {})
  }

  /** A gesture, a dance or a clip. */
  private async perform(action: string): Promise<string> {
    const move = this.moveFor(action)
    if (!move) throw new Error('She can’t do that.')
    this.companion.command('')
    return this.carryOut(move)
  }

  /** Resolves once she faces where she is to: to false when she was told something else on the way. */
  private async turnedRound(): Promise<boolean> {
    if (this.toTurn <= FACES) return true
    const { poseDirector } = this.avatar
    const held = poseDirector?.held
    const goesOn = await new Promise<boolean>((resolve) => {
      this.turnsFor = (yes) => {
        this.turnsFor = null
        resolve(yes)
      }
    })
    return goesOn && poseDirector?.held === held
  }

  private moveFor(action: string): RigAction | null {
    const { avatar, performances } = this
    const isClip = avatar.motion?.clips.has(action)
    const reaction = isClip ? action : `action:${action}`
    // Other clips with the word in their names, such as one of a chat on her feet, don't get her up.
    return action === 'stand' && !isClip ? 'pose:' : actionFor(reaction, avatar, performances, null)
  }

  private async carryOut(move: RigAction): Promise<string> {
    const { motion, options } = this.avatar
    const [, kind, id] = /^(motion|pose):(.*)$/.exec(move) ?? []
    if (kind === 'motion') {
      this.performances.note(id)
      if (!(await this.turnedRound())) return ''
      await motion?.play(id)
      return motion?.clips.get(id)?.label ?? id
    }
    motion?.stop()
    // By herself she would soon leave it.
    const stays = id ? { playTransitions: 'false' } : {}
    options?.select({ ...options.selection, ...stays, body: id || options.data.naturalPose })
    dispatchEvent(new Event(REFRESH))
    return options?.poses.get(options.selection.body ?? '')?.label ?? 'Like this?'
  }
}
