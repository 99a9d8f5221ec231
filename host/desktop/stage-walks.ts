import { askedMotion, asksToStand } from '../../src/companion/asked-motion'
import { isSpatialAction } from '../../src/companion/avatar-intent'
import { CompanionController } from '../../src/companion/avatar3d-companion'
import { angleBetween } from '../../src/companion/heading'
import { Performances } from '../../src/companion/performances'
import { actionFor, type RigAction } from '../../src/companion/rig-action'
import { walking } from '../../src/companion/step-back'
import { AvatarStudioStage } from '../../src/companion/studio-stage'
import type { StageStep } from '../../src/companion/walk-on-stage'
import { REFRESH } from '../../src/options/panel-elements'
import type { Avatar3D } from '../../src/renderer/avatar3d'
import type { ImagePoint } from '../../src/renderer/view/camera'
import type { SurfaceFit, SurfaceRect } from '../../src/renderer/view/viewport-follow'

const TURNED = 0.01 // radians that still count as facing the right way
/** Turned to where she faces up to this, radians, she begins what she is to do: the viewer would see it from behind. */
const FACES = 0.35
/** Four legs have no turning steps of their own: the walk clip turns them, this fast. */
const TURNING_PACE = 0.6

/** A repaint and the frame beside it are this close, or even the wrong way round, ms. */
const SAME_FRAME = 1

/** How she is shown, as her window has it. */
export interface Shown {
  /** How her image lies on the stage now. */
  fit(): SurfaceFit | null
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
  /** Goes on with what she turns round for; not with `false`, as she was told something else meanwhile. */
  private turnsFor: ((goesOn: boolean) => void) | null = null

  constructor(
    private readonly avatar: Avatar3D,
    private readonly shown: Shown,
  ) {}

  /** Her place on the stage says how she is shown. */
  get staged(): boolean {
    return this.stage !== null
  }

  /** She needs frames. */
  get busy(): boolean {
    return this.hasGoal || this.toTurn > TURNED
  }

  /** How far she is from where she is to face, radians. */
  private get toTurn(): number {
    const { stage } = this
    return stage ? angleBetween(stage.facingYaw, stage.facing) : 0
  }

  /** Where she faces while she goes nowhere, radians: 0 is the viewer. She turns there in steps. */
  get facing(): number {
    return this.stage?.facing ?? this.avatar.orbit.yaw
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
    if (toggleFollow && companion.follow) {
      companion.command('')
      return 'She stays where she is.'
    }
    if (action !== 'stay') {
      const surface = this.shown.surface()
      // What she turned round in is where she stood then.
      if (this.onTheSpot) this.leave()
      this.stage ??= this.enter(surface)
      this.stage.facing = 0
      const destination = this.stage.destination(action, surface)
      companion.command(action)
      companion.destination = destination
    } else companion.command(action)
    const { motion, options } = this.avatar
    if (motion?.active && !options?.isTravelClip(motion.active.id)) motion.stop()
    return `She is ${walking(action)}.`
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
    const step = stage.step(companion, now, surface, {
      cursorX: pointer?.x,
      cursorY: pointer?.y,
      seen: pointer !== null,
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
    return this.onTheSpot ? null : stage.project(surface)
  }

  /** The user has dragged or zoomed her. */
  moved(fit: SurfaceFit): void {
    this.companion.pause(performance.now())
    const surface = this.shown.surface()
    if (this.onTheSpot) {
      const { facing } = this
      this.leave()
      this.stage = this.enter(surface)
      this.stage.facing = facing
    } else this.stage?.manual(fit, surface)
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
    if (!this.stage) return
    this.companion.command('')
    this.stage = null
    this.onTheSpot = false
    this.pace(null)
    this.avatar.studioDistance = 0
    if (this.avatar.options) this.avatar.options.feet = {}
  }

  private enter(surface: SurfaceRect): AvatarStudioStage {
    const { avatar, shown } = this
    const fit = shown.fit()
    if (!fit) throw new Error('She is still arriving')
    // From here on nothing but her place on the stage changes her size.
    avatar.lockStudioLens()
    const stage = new AvatarStudioStage(fit, avatar.layout(), surface)
    stage.calibrate(avatar)
    const { options } = avatar
    stage.spotTurn = options?.footingFor()?.turnRate() ?? null
    // Until a pose has been shown, her feet would turn with the stage like a figurine's.
    if (options && !options.source) options.show(options.current, performance.now())
    stage.manual(fit, surface)
    return stage
  }

  /** Gives her walk clip the speed of her steps, and ends it with them. */
  private pace(step: StageStep | null): void {
    const { motion, options } = this.avatar
    if (!motion || !options) return
    const turning = step?.walking === true && options.footingFor() === null
    const rate = step?.moving ? step.gaitRate : turning ? TURNING_PACE : 0
    const { gait } = this
    // A clip that was asked for meanwhile takes over by itself.
    if (motion.pending !== null) return
    if (rate === 0) {
      if (motion.active?.id === gait) motion.stop()
    } else if (motion.active?.id === gait) motion.setPlaybackRate(rate)
    else if (motion.clips.has(gait)) {
      motion.play(gait, { loop: true }).catch((error: unknown) => console.error(error))
    }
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
