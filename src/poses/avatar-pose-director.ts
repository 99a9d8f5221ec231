import { Vector3 } from 'three'
import type { FootingGoal } from '../motion/feet/footing'
import { walks } from '../motion/feet/measures'
import type { Avatar3DOptions } from '../options/avatar3d-options'
import { IDLE_PAUSE } from '../options/body-step'
import { type GuidedWay, stepping } from '../options/stance'
import type { Avatar3D } from '../renderer/avatar3d'
import type { FrameState } from '../renderer/frame-state'
import { smoothstep } from '../skeleton/easing'
import type { Frames } from '../skeleton/frames'
import { cloneAngles, type JointAngles } from './body/joint-angles'
import { bodyInPieces, bodyOf, jointsOf } from './body/measured-body'
import { PoseBody } from './body/pose-body'
import { FINGER_SHAPES, type HandCurls } from './body/pose-edit'
import { HeldLife } from './held-life'
import {
  faceOf,
  HEAD_AHEAD,
  type HeadTurn,
  type HeldPose,
  type Place,
  type PosePath,
  type PoseSnapshot,
  type RunningPath,
} from './held-pose'
import { lookingDown, PoseFace } from './pose-face'
import { PoseProps } from './pose-props'
import { RestingHands } from './resting-hands'
import { holdsOf } from './solve/pose-holds'
import { PoseProblem, type SolvedPose } from './solve/pose-solve'
import type { PoseSpec } from './solve/pose-spec'
import { PosedBody } from './solve/posed-body'
import type { SolveReport } from './solve/solve-report'
import { type Anatomy, clearAsync, solveSpec, solveSpecAsync } from './solve-pose'
import { type AnatomicalPath, anatomicalPath, type Goal } from './ways/anatomical-path'
import { plannedTransition } from './ways/planned-transition'
import { POSTURE_LASTS } from './written/body-language'

const AHEAD = Object.freeze({ x: 0, y: 0 })
const face = new Vector3()

/** What is to be known of a pose that she holds. */
export interface HoldOptions {
  readonly now?: number
  readonly spec?: PoseSpec | null
  readonly report?: SolveReport | null
  /** The pose's name. */
  readonly description?: string
  readonly source?: string
  readonly fingers?: HandCurls
}

/**
 * Puts made poses on her body, holds them, and takes her back to where she was. While it holds or moves her,
 * neither clip nor stance does. Times called `now` are milliseconds of the page's clock.
 */
export class AvatarPoseDirector {
  held: HeldPose | null = null
  /** The way that she is on. */
  transition: RunningPath | null = null
  /** What it last showed. */
  frames: Frames | null = null
  head: HeadTurn = HEAD_AHEAD
  /** Where she was before the first of the poses she was put in since. */
  base: Place | null = null
  /** Why the last way ended half-way, or null. */
  lastError: string | null = null

  /** Tells her feet one way from the next: each begins with what was drawn. */
  private key = 'director'
  private readonly options: Avatar3DOptions
  private readonly hands = new RestingHands()
  private curled: HandCurls = {}
  /** The outfit that she took the held pose in. */
  private heldIn = ''
  /** When a pose that she took by herself ends (ms). */
  private autoUntil = Number.POSITIVE_INFINITY
  private measured: Anatomy | null = null
  /** Her body for an outfit that is being measured. */
  private measuring: { readonly outfit: string; readonly body: Promise<PoseBody> } | null = null
  private whole: boolean | null = null
  private life: HeldLife | null = null
  private readonly face = new PoseFace()
  /** The expression that she was asked for in her pose. */
  private worn: { readonly name: string; readonly isOn: () => boolean } | null = null
  private readonly props = new PoseProps()

  /** Throws for a character without a library of poses. */
  constructor(private readonly avatar: Avatar3D) {
    if (!avatar.options) throw new Error('This character has no pose controls')
    this.options = avatar.options
  }

  /** Shows the pose that is held or reached; true when it did. */
  update(now: number, reduce = false): boolean {
    if (this.held && now >= this.autoUntil) this.clear(now)
    const { options, transition } = this
    if (!this.held && !transition) return false
    if (transition && !this.step(transition, now, reduce)) {
      options.write(options.current)
      return true
    }
    this.frames ??= options.current
    options.show(reduce ? this.frames : this.alive(this.frames, now), now, {
      key: this.key,
      ...(this.transition && stepping(this.transition.steps, now)),
      place: transition !== null && reduce,
    })
    options.nextPlaybackAt = now + IDLE_PAUSE
    this.avatar.layoutCache = null
    return true
  }

  /** A pose that she holds, as she is in it at this moment. On her way she moves by herself. */
  private alive(pose: Frames, now: number): Frames {
    const { held, transition, measured, avatar } = this
    if (transition || held?.body !== 'anatomical') return pose
    if (this.life?.pose !== pose) {
      const rig = avatar.motion?.torsoRig()
      const volumes = measured?.problem?.volumes
      if (!rig || !walks(rig) || rig.reaches.length < 2 || !volumes) return pose
      this.life = new HeldLife(rig, pose, holdsOf(held.spec ?? {}, volumes), now)
    }
    return this.life.at(now)
  }

  /** Takes the frame of the way for this moment. False when there is none: then the way ends here. */
  private step(path: RunningPath, now: number, reduce: boolean): boolean {
    const { start, duration, target, headFrom, headTo } = path
    const t = reduce ? 1 : Math.min(1, Math.max(0, (now - start) / duration))
    try {
      this.frames = t === 1 ? target : path.sample(t)
    } catch (error) {
      this.transition = null
      this.lastError = (error as Error).message
      return false
    }
    const u = smoothstep(t)
    const eased = (axis: keyof HeadTurn) => headFrom[axis] + (headTo[axis] - headFrom[axis]) * u
    this.head = { yaw: eased('yaw'), pitch: eased('pitch'), roll: eased('roll') }
    if (t === 1) this.transition = null
    return true
  }

  /** Has an expression go with the pose that she is in, whoever made it, for as long as `isOn` says; null ends it. */
  wearFace(name: string | null, isOn: () => boolean = () => true): void {
    this.worn = name === null ? null : { name, isOn }
  }

  /** The expression that goes with her pose now. */
  private get wornFace(): string | null {
    if (this.worn && !this.worn.isOn()) this.worn = null
    return this.worn?.name ?? faceOf(this.held) ?? null
  }

  /** The frame's state with the face of the pose, which has her head too; the very state otherwise. */
  renderState(state: FrameState, now: number): FrameState {
    const { motion, channels } = this.avatar
    const isTaken = Boolean(motion?.active || motion?.pending != null)
    const faced = this.face.on(state, isTaken ? null : this.wornFace, now, channels)
    // She waves without getting off her stool.
    const leaves = motion?.active?.seat === null
    this.props.follow(supportOf(leaves ? null : this.held), now)
    if ((!this.held && !this.transition) || isTaken) return faced
    return {
      ...lookingDown(faced, this.bowed),
      head: this.head,
      gaze: AHEAD,
      lookTarget: undefined,
      // Her eyes leave the viewer only if that is whom she looks at.
      audienceContact: this.face.look !== undefined,
      look: this.face.look,
      cameraFocus: false,
      // On her way her head is the pose's alone; held, it is never quite still.
      bodyMotion: this.transition ? false : state.bodyMotion,
    }
  }

  /** How far below the horizon she faces as she bows her head (radians). From a crouch she looks up at the viewer. */
  private get bowed(): number {
    const { avatar, held } = this
    const { headForward, bones } = avatar
    const { flex = 0 } = (held?.body === 'anatomical' && held.spec?.angles?.neck) || {}
    if (!headForward || !bones.head || flex < 0) return 0
    const { x, y, z } = face.copy(headForward).transformDirection(bones.head.matrixWorld)
    return Math.atan2(-y, Math.hypot(x, z))
  }

  /** Keeps her resting hands clear while nothing but her stance has her body. */
  enforceClearance(now: number): void {
    const { avatar, options, hands } = this
    const { motion } = avatar
    const isTaken = this.held || this.transition || motion?.active || motion?.pending != null
    if (isTaken) hands.seen = true
    // What she wears had her hands already in this frame: without it they would leap into her hips and out again.
    else if (!options.heldProp() && hands.clear(options, now)) avatar.clearance?.hands(now)
  }

  /** Puts her into a solved pose and holds it. Throws for a body that can't be posed. */
  setAnatomical(angles: JointAngles, options: HoldOptions = {}): void {
    const { now = performance.now(), spec = null, report = null, fingers = {} } = options
    const { description = '', source = '' } = options
    const held = { body: 'anatomical', angles: cloneAngles(angles), spec, report, fingers } as const
    this.hold(
      { angles, fingers: this.handsFor(fingers) },
      { ...held, description, source, automatic: false },
      now,
    )
    // A clip that began while the pose was made would play on over it, and then let her leap into it.
    this.avatar.motion?.stop({ immediate: true, now })
  }

  /** A hand that the pose before closed opens again for one that says nothing of it. */
  private handsFor(fingers: HandCurls): HandCurls {
    const { l, r } = this.curled
    const { relaxed } = FINGER_SHAPES
    return { ...(l && { l: relaxed }), ...(r && { r: relaxed }), ...fingers }
  }

  /** Takes her to a pose and holds it. Throws for a body that can't be posed, and leaves her as she is. */
  hold(goal: Goal, held: HeldPose, now: number, head = HEAD_AHEAD): void {
    const base = this.base ?? this.place()
    this.transitionTo(this.anatomicalPath(goal), head, now)
    this.base = base
    this.autoUntil = held.automatic ? now + POSTURE_LASTS : Number.POSITIVE_INFINITY
    this.curled = { ...this.curled, ...goal.fingers }
    this.held = held
    this.supply()
    this.heldIn = this.outfit
  }

  /** Fits the pose that she holds to what she has put on since: her hands would lie in the cloth over her knees. */
  async refit(): Promise<void> {
    const { held, outfit } = this
    if (held?.body !== 'anatomical' || !held.spec || this.heldIn === outfit) return
    const { angles, report } = await this.solveSpecAsync(held.spec)
    if (this.held !== held || this.outfit !== outfit) return
    const { head } = this.place()
    this.hold({ angles, fingers: held.fingers }, { ...held, angles, report }, performance.now(), head)
  }

  /** Lets go of a pose: she moves back to where she was before it. */
  clear(now = performance.now()): void {
    const { base } = this
    if (base) this.transitionTo(this.pathBack(base.frames), base.head, now)
    // Without one she is on her way back already: stopped there, she would stay half-way.
    else if (!this.transition) this.stop()
    this.curled = {}
    this.held = null
    this.base = null
  }

  /** Lets go of her at once; she returns to her own stance by herself. */
  release(): void {
    this.curled = {}
    if (!this.held && !this.transition && !this.base) return
    this.held = null
    this.base = null
    this.stop()
    this.options.applyPose(this.options.selection, performance.now(), 'let go')
  }

  /** What she is in or on her way to, for a later `restore`. */
  snapshot(): PoseSnapshot {
    const { held, base } = this
    return { ...this.place(), held, base }
  }

  /** Takes her back to how she was. */
  restore({ frames, head, held, base }: PoseSnapshot, now = performance.now()): void {
    this.transitionTo(this.pathBack(frames), head, now)
    this.curled = held?.body === 'anatomical' ? held.fingers : {}
    this.held = held
    this.base = held && base
    this.autoUntil = Number.POSITIVE_INFINITY
    this.supply()
  }

  /** Whether she has a whole body to pose. Told from her bones alone: menus ask after every change of clothes. */
  get posable(): boolean {
    this.whole ??= new PoseBody(jointsOf(this.avatar)).supported
    return this.whole
  }

  /** Her body for what she wears now. Measured anew after a change of clothes, at once: see `measure`. */
  get anatomy(): Anatomy {
    const { outfit } = this
    return this.measured?.id === outfit ? this.measured : this.takeBody(outfit, bodyOf(this.avatar))
  }

  /** The same, measured while she keeps moving. */
  async measure(): Promise<Anatomy> {
    const { outfit } = this
    if (this.measured?.id !== outfit) {
      if (this.measuring?.outfit !== outfit) this.measuring = { outfit, body: bodyInPieces(this.avatar) }
      const body = await this.measuring.body
      if (this.measured?.id !== outfit && this.outfit === outfit) this.takeBody(outfit, body)
    }
    return this.anatomy
  }

  private takeBody(id: string, body: PoseBody): Anatomy {
    this.measured = { id, body, problem: body.supported ? new PoseProblem(body) : null }
    return this.measured
  }

  /** The ids of what she wears. */
  private get outfit(): string {
    const ids: string[] = []
    this.avatar.model?.traverseVisible((node) => {
      if ('isSkinnedMesh' in node) ids.push(String(node.id))
    })
    return ids.join()
  }

  /** Fits a pose to her body at once. Throws for a body that can't be posed. */
  solveSpec(spec: PoseSpec): SolvedPose {
    return solveSpec(this.anatomy, spec)
  }

  /** Fits a pose to her body while she keeps moving. Fails for a body that can't be posed, and once it is aborted. */
  async solveSpecAsync(spec: PoseSpec, signal?: AbortSignal): Promise<SolvedPose> {
    return solveSpecAsync(await this.measure(), spec, signal)
  }

  /** Where she is going, or is to stay. */
  private place(): Place {
    const { transition, held, options, head } = this
    if (transition) return { frames: transition.target, head: transition.headTo }
    // A clip that was just stopped left her in the middle of a move: nobody wants her back there.
    return { frames: held ? (this.frames ?? options.current) : options.stance(), head }
  }

  /** Has her change of stance lead round herself and over the floor, as she came. False while she is still being measured. */
  guide(now: number): boolean {
    const { transition } = this.options
    if (!transition) return true
    if (this.measuring && !this.measured) return false
    const way = this.wayTo(transition.target, now, transition.duration)
    this.options.transition = { ...transition, ...way, start: now, unguided: false }
    return true
  }

  /**
   * A way to a stance or to where a clip begins that leads round herself and over the floor. What she wore when she was
   * last measured will do: to measure her now would hold her up. Null without ever a made pose: she goes straight.
   * @param start Page time (ms).
   * @param least How long it takes at least (ms).
   * @param share Of the time that she takes for such a way otherwise.
   */
  wayTo(target: Frames, start: number, least: number, share = 1): GuidedWay | null {
    const { measured } = this
    if (!measured?.problem) return null
    const path = this.anatomicalPath({ frames: target }, measured)
    const duration = Math.max(path.duration * share, least)
    return { sample: path.blend, passes: path.passes, duration, steps: stepsOf(path, start, duration) }
  }

  /** Brings what the pose that she is on her way to has her sit on or lean against. */
  private supply(): void {
    const { held, avatar, transition } = this
    if (held?.body !== 'anatomical' || !avatar.model || !transition) return
    this.props.take(avatar.model, held.spec?.support, () => {
      const { volumes } = this.anatomy.problem!
      const posed = new PosedBody(volumes)
      posed.set(volumes.body.read(transition.target))
      return posed
    })
  }

  private pathBack(frames: Frames): PosePath {
    return this.anatomy.problem ? this.anatomicalPath({ frames }) : plannedTransition(this.avatar, frames)
  }

  private anatomicalPath(goal: Goal, anatomy = this.anatomy): AnatomicalPath {
    const { options, curled } = this
    const { problem } = anatomy
    if (!problem) throw new Error('This character does not have a body that can be posed.')
    return anatomicalPath(options, problem.volumes, goal, curled, (route) => clearAsync(anatomy, route))
  }

  private transitionTo(path: PosePath, headTo: HeadTurn, start: number): void {
    this.options.transition = null
    this.avatar.inertia?.mark('synchronized')
    const steps = stepsOf(path, start, path.duration)
    this.transition = { ...path, start, headFrom: this.head, headTo, steps }
    this.key = `director:${start}`
    this.frames = path.from
    this.lastError = null
  }

  private stop(): void {
    this.transition = null
    this.head = HEAD_AHEAD
    this.lastError = null
  }
}

/** What bears her. Changed in small steps she stays on her chair. */
function supportOf(held: HeldPose | null): string | undefined {
  if (held?.body === 'jointed') return held.support === 'chair' ? 'sit_chair' : undefined
  return held?.spec?.support
}

/** What her feet step towards on a way. While something else bears her each takes one step. */
function stepsOf({ from, target, parts }: PosePath, start: number, duration: number): FootingGoal[] {
  const whole = { from: 0, to: 1, start: from, stop: target, stands: true }
  return (parts ?? [whole]).map(({ from: begin, to: end, start: first, stop, stands }) => ({
    id: {},
    from: first,
    target: stop,
    start: start + begin * duration,
    duration: (end - begin) * duration,
    lifts: stands ? null : 'by turns',
    drawn: begin === 0,
    passing: end < 1,
  }))
}
