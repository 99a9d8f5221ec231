import { MathUtils, type Matrix4, Vector3 } from 'three'
import { wrapAngle } from '../../skeleton/angles'
import type { Bearing } from '../../skeleton/bearing'
import { type Frames, PoseScratch } from '../../skeleton/frames'
import { otherSide, perSide, SIDES, type Side, type Sides } from '../../skeleton/sides'
import type { TorsoRig } from '../torso-rig'
import { type Balance, rest, shiftWeight } from './balance'
import { BesideThighs } from './beside-thighs'
import { readContact } from './contact'
import { drawFoot } from './draw-feet'
import { type FloorChange, isFresh, setOnFloor } from './floor'
import { type Ankle, type FloorPoint, type FootReading, flat, type Leg } from './foot-reading'
import { type FootHold, type FootState, newFoot, type Pin, type Sole } from './foot-state'
import { LegInertia } from './leg-inertia'
import { LegPace } from './leg-pace'
import { worldOf } from './leg-solver'
import { poseLegs } from './legs'
import { letPass, releases, showsAsItIs, takesOver } from './let-pass'
import {
  footFloor,
  isLow,
  legScale,
  measureStance,
  type Natural,
  type PoseReading,
  readPose,
  tilt,
  type WalkingRig,
  walks,
} from './measures'
import { offTheFloor, riseOver } from './off-the-floor'
import { type Lowering, lowerPelvis } from './pelvis'
import { drift, repin, roll, swivel, turnStage } from './pins'
import { makePlan, type StepPlan } from './plan'
import { PoseDraft } from './pose-draft'
import { joinInAir, risen, stepCount, stepSeconds } from './step'
import { endPlan, isFar, moving, stepFeet } from './step-feet'
import { type Blend, bearingIn, type Stops, stopsOnKnees } from './stops'
import { bendToes, turnSoles } from './toes'
import { FOOTING, FOOTING_MAX_DT, SAME } from './tuning'
import { liftFirstStep, type Stride, standOnStride } from './walk-in'

/** In which part of a change's time each foot is on its way (0 to 1), and how high it is lifted when that matters (metres). */
export type Lifts = Sides<{ readonly from: number; readonly to: number; readonly lift?: number }>

/** A change of pose that her feet step towards. */
export interface FootingGoal {
  /** The change's identity, compared by reference. */
  readonly id: object
  readonly target: Frames
  readonly from: Frames
  /** Page time (ms). */
  readonly start: number
  /** ms */
  readonly duration: number
  /** When each foot takes its one step, or that they share the time between them; else they see to it themselves. */
  readonly lifts?: Lifts | 'by turns' | null
  /** The blend's eased progress, 0 to 1. */
  readonly u?: number
  /** `from` is what the footing itself drew. */
  readonly drawn?: boolean
  /** She goes on from the target without a halt, and is never quite in it: a foot that is there already stays put. */
  readonly passing?: boolean
  /** The change is between standing poses, which are set on her floor. */
  readonly ground?: boolean
}

/** A walk that is fading in: the foot its first step lifts, for how long it has been fading (ms), and its speed (m/s). */
export interface WalkIn {
  readonly swing: Side
  readonly ms: number
  readonly pace: number
}

/** What the footing is told about each frame. */
export interface FootingOptions {
  /** Who has her legs: only "stand" plants and steps them. */
  readonly mode: 'stand' | 'walk' | 'free'
  /** The source's identity: "pose", "clip:" + clip id + ":" + its start time, or "director:" + when its way began. */
  readonly key: string
  readonly goal: FootingGoal | null
  /** One of her own poses, which stands on Natural's floor. */
  readonly ground: boolean
  /** A planted foot turns with the source about its pin. */
  readonly swivel: boolean
  /** The source gets her legs back: she steps to its places, and from there on it has them. */
  readonly release: boolean
  /** The source moves up and down as a whole. */
  readonly float: boolean
  /** Her heading on the stage (radians), when the stage turns her. */
  readonly facing: number | undefined
  /** The axis of those turns, in her armature's space (metres). */
  readonly pivot: FloorPoint | null
  readonly walkIn: WalkIn | null
}

/** The two ends of a change of pose. The first is null when the change has nothing to start from. */
export interface GoalEnds {
  readonly first: PoseReading | null
  readonly last: PoseReading
}

interface FootingReport {
  readonly free: boolean
  /** Metres. */
  readonly lowering: number
  /** How many have landed. */
  readonly steps: number
  /** A change of pose is under way. */
  readonly plan: boolean
  readonly feet: Sides<{
    readonly mode: FootHold['mode']
    readonly on: boolean
    readonly moving: boolean
    readonly kind: Sole
    readonly pin: Pin | null
    readonly drawn: Ankle | null
  }>
}

/** How fast the measured turning follows her facing, seconds. */
const SPIN_EASE = 0.08
/** Frames further apart don't tell how fast her legs move, seconds. */
const SPEED_TOLD = 0.1
/** A foot tilted further than this is on its way or on its tips, radians. */
const TIPPED = 0.7
/** Hip joints further apart than this have moved on, metres, scaled. */
const ELSEWHERE = 0.1
/** A step begins and ends on the floor: so low it may not slide yet, metres. */
const TOUCHES = 0.004
/** The foot of a source that is faster is still on its way, m/s, scaled. */
const LEAPS = 0.5

/**
 * Her feet on the stage: the one layer that owns them. Whatever drives her body only supplies the source
 * frames. A foot on the floor stays pinned to its spot and changes it by a step; where the source
 * already has both feet, its legs are shown untouched.
 * Everything is in the armature's space: metres, y up. Page times come in as ms and are kept in seconds.
 */
export class Footing {
  /** The pose of this frame. */
  readonly draft: PoseDraft
  private readonly scratch = new PoseScratch()
  /** Where the pose that was asked about last has her bones. */
  private readonly asked: Matrix4[] = []
  readonly natural: Natural
  readonly legs: Sides<Leg>
  readonly feet: Sides<FootState>
  /** Her size against the legs that all lengths were tuned on. */
  readonly unit: number
  readonly lowering: Lowering = { x: 0, v: 0, want: 0 }
  readonly balance: Balance = { off: new Vector3(), speed: new Vector3(), left: 0 }

  /** The source is shown as it is. Her pins are taken from the first frame she stands in again. */
  free = true
  /** The facing (radians) it last turned her to. */
  facing: number | null = null
  pivot: FloorPoint = { x: 0, z: 0 }
  /** Eased turning speed on the spot, rad/s. */
  spin = 0
  plan: StepPlan | null = null
  planId: object | null = null
  /** The floor under the change of pose that was asked for last. */
  change: { readonly id: object; readonly floor: FloorChange | null } | null = null
  key: string | null = null
  keyChanged = false
  release = false
  /** How much higher she is for a knee or an elbow that would be in the floor, and should be, metres. */
  readonly rise = { x: 0, want: 0 }
  /** How many steps have landed so far. */
  steps = 0
  /** Where the first foot that a walk lifts stood when the walk began. */
  walkFloor: FootReading | null = null
  /** The other foot, until it has joined the walk. */
  stride: Stride | null = null

  /** Seconds. */
  private t: number | null = null
  /** Where her hips were last drawn. */
  readonly shown = new Vector3()
  private readonly inertia: Sides<LegInertia>
  private readonly paces: Sides<LegPace>
  private readonly hands: BesideThighs
  /** The change of pose that is shown as it is. */
  passedId: object | null = null
  private measured: ({ readonly id: object } & GoalEnds) | null = null

  /** `stance` is her natural one, in which both feet stand flat. */
  constructor(
    readonly rig: WalkingRig,
    stance: Frames,
  ) {
    const { legs, natural } = measureStance(rig, stance)
    this.draft = new PoseDraft(rig)
    this.legs = legs
    this.inertia = perSide((side) => new LegInertia(legs[side]))
    this.paces = perSide((side) => new LegPace(legs[side]))
    this.hands = new BesideThighs(rig.reaches, [legs.l, legs.r])
    this.natural = natural
    this.unit = legScale(natural)
    this.feet = perSide((side) => newFoot(side, legs[side]))
  }

  /** The frames to show for a source. The very list that was given when nothing of it needs changing; else good until the next call. */
  apply(source: Frames, now: number, options: FootingOptions): Frames {
    const t = now / 1000
    const dt = this.t === null ? 0 : MathUtils.clamp(t - this.t, 0, FOOTING_MAX_DT)
    this.t = t
    const { draft, inertia, paces, planId, shown, rig } = this
    if (draft.world.length) shown.setFromMatrixPosition(draft.world[rig.hips])
    draft.take(source)
    for (const side of SIDES) {
      inertia[side].read(draft)
      paces[side].read(draft)
    }
    this.hands.read(draft)
    this.place(t, dt, options)
    const untold = dt === 0 || dt > SPEED_TOLD || options.mode === 'free'
    // From one part of a way to the next her source goes on. Carried over, a knee just stretched bent the wrong way.
    const goesOn = options.goal?.drawn === false
    const switched = this.keyChanged || (this.planId !== planId && !goesOn)
    const stands = !isLow(this.natural, this.hips.elements[13])
    const thrown = !this.keyChanged && options.key.startsWith('clip:')
    for (const side of SIDES) {
      if (untold) inertia[side].reset()
      inertia[side].apply(draft, dt, switched, bears(this.feet[side]), stands)
    }
    riseOver(this, dt)
    for (const side of SIDES) {
      if (untold) paces[side].reset()
      paces[side].apply(draft, this.legs[side], dt, thrown)
    }
    this.hands.apply(draft)
    offTheFloor(this)
    bendToes(this)
    turnSoles(this)
    for (const side of SIDES) paces[side].keep(draft)
    return draft.frames(this.scratch.begin())
  }

  /** From here on her source begins with what was drawn: her body is already where her feet asked for it. */
  begin(): void {
    rest(this)
    this.rise.x = 0
    Object.assign(this.lowering, { x: 0, v: 0 })
  }

  /** Puts her feet where they belong in this frame. `t` and `dt` in seconds. */
  private place(t: number, dt: number, options: FootingOptions): void {
    // A walk that was cut short leaves nothing to the next one.
    if (options.mode !== 'walk') this.stride = null
    setOnFloor(this, options, t)
    readContact(this, options, dt)
    this.turn(options, dt)
    this.release = releases(this, options)
    if (takesOver(this, options.goal)) this.begin()
    if (showsAsItIs(this, options)) {
      letPass(this)
      this.passedId = options.goal?.id ?? null
      const { walkIn, mode } = options
      if (mode === 'free' || walkIn) rest(this)
      else if (this.balance.off.lengthSq() > 0 && shiftWeight(this, t, dt)) poseLegs(this, SIDES)
      if (mode !== 'walk') return
      standOnStride(this, walkIn, t, dt)
      if (walkIn) liftFirstStep(this, walkIn)
      return
    }
    this.passedId = null
    if (this.free) this.stand(t)
    // A plan has headings of its own.
    if (options.swivel && !this.keyChanged && !this.plan) swivel(this)
    roll(this)
    this.followGoal(options, t)
    stepFeet(this, t)
    for (const side of SIDES) this.feet[side].drawn = drawFoot(this, this.feet[side], t)
    const shifted = shiftWeight(this, t, dt)
    lowerPelvis(this, t, dt)
    const { x: low } = this.lowering
    if (low > 0) this.draft.move(0, -low, 0)
    poseLegs(this, low > 0 || shifted ? SIDES : SIDES.filter((side) => !isDrawnAsGiven(this.feet[side])))
  }

  /** Something of her feet still changes while the source stands still. */
  busy(): boolean {
    if (SIDES.some((side) => this.inertia[side].moving() || this.paces[side].behind)) return true
    if (this.rise.x !== this.rise.want) return true
    if (this.balance.off.lengthSq() > 0) return true
    if (this.free) return false
    const { x, v, want } = this.lowering
    if (this.plan || Math.abs(x - want) > 1e-6 || Math.abs(v) > 1e-6) return true
    return SIDES.some((side) => {
      const foot = this.feet[side]
      if (foot.hold.mode === 'carried' || moving(foot, this.unit)) return true
      return (
        foot.hold.mode === 'pin' && (foot.creep !== null || isFar(this, foot, drift(foot, foot.hold.pin)))
      )
    })
  }

  /** A change of pose has steps that are still to land, or a foot that is still to come up. */
  onTheWay(): boolean {
    const { plan, feet, t } = this
    if (!plan) return false
    return (
      plan.queue.length > 0 ||
      SIDES.some((side) => {
        const { hold } = feet[side]
        if (hold.mode === 'step') return true
        const rises = hold.mode === 'pin' || (hold.mode === 'follow' && risen(hold, t!) < 1)
        return plan.air.has(side) && rises
      })
    )
  }

  /**
   * How long her legs take from one pose to the other (ms): one step after another, and no faster down
   * to the floor than a person gets there.
   */
  stepsTime(from: Frames, to: Frames): number {
    const [a, b] = [this.read(from), this.read(to)]
    const seconds = SIDES.map((side) => {
      const length = flat(a.feet[side], b.feet[side])
      if (length <= FOOTING.SETTLE * this.unit) return 0
      const count = stepCount(length, this.unit)
      return count * stepSeconds(length / count, this.unit)
    })
    const down = Math.abs(a.pelvis - b.pelvis) / (FOOTING.DOWN * this.unit)
    return Math.max(seconds[0] + seconds[1], down) * 1000
  }

  /** What she passes from one pose to another; null when she goes straight there. */
  stops(from: Frames, to: Frames, blend: Blend): Stops | null {
    return stopsOnKnees(this, from, to, blend)
  }

  /** What has her weight in a pose. */
  bearing(frames: Frames): Bearing {
    return bearingIn(this, frames)
  }

  /** Whether she doesn't stand in a pose: she sits, kneels or lies. */
  sits(frames: Frames): boolean {
    return isLow(this.natural, this.read(frames).pelvis)
  }

  /** Whether her hips are in the same place in both poses, and turned alike. */
  isAt(a: Frames, b: Frames): boolean {
    const [from, to] = [this.read(a).hips, this.read(b).hips]
    return SIDES.every((side) => flat(from[side], to[side]) < ELSEWHERE * this.unit)
  }

  /** Whether she stands in a pose with both feet down. In the middle of a step, a kick or getting up she doesn't. */
  stands(frames: Frames): boolean {
    const { feet, soles, pelvis } = this.read(frames)
    if (isLow(this.natural, pelvis)) return false
    return SIDES.every(
      (side) =>
        footFloor(this.natural, side, feet[side]) < FOOTING.CONTACT * this.unit &&
        tilt(soles[side], this.natural.soles[side]) < TIPPED,
    )
  }

  /** Whether the source is in the middle of a jump or a kick: she isn't on both feet, nor on the floor. */
  leaps(): boolean {
    if (isLow(this.natural, this.hips.elements[13], FOOTING.CROUCH)) return false
    return SIDES.some((side) => !this.feet[side].on || this.feet[side].speed > LEAPS * this.unit)
  }

  /** How fast she may turn on the spot (rad/s). A wide stance takes longer steps round. */
  turnRate(): number {
    const wide = this.natural.wide / this.unit
    return wide > FOOTING.WIDE ? (FOOTING.SPIN * FOOTING.WIDE) / wide : FOOTING.SPIN
  }

  /** For inspection. */
  state(): FootingReport {
    return {
      free: this.free,
      lowering: this.lowering.x,
      steps: this.steps,
      plan: this.plan !== null,
      feet: perSide((side) => {
        const foot = this.feet[side]
        const pin = foot.hold.mode === 'pin' ? foot.hold.pin : null
        const { on, drawn } = foot
        return {
          mode: foot.hold.mode,
          on,
          moving: moving(foot, this.unit),
          kind: pin?.kind ?? foot.kind,
          pin,
          drawn,
        }
      }),
    }
  }

  /** What a pose says about her legs. */
  read(frames: Frames): PoseReading {
    return readPose(this.rig, this.legs, this.natural, worldOf(this.rig, frames, this.asked))
  }

  /** Both ends of a change of pose, measured once. */
  ends(goal: FootingGoal): GoalEnds {
    if (this.measured?.id !== goal.id) {
      const starts = goal.from.length === this.rig.par.length && goal.duration > 0
      this.measured = {
        id: goal.id,
        first: starts ? this.read(goal.from) : null,
        last: this.read(goal.target),
      }
    }
    return this.measured
  }

  get hips(): Matrix4 {
    return this.draft.world[this.rig.hips]
  }

  /** Turns her pins with the stage, so that they keep their spots while the stage turns her. */
  private turn({ facing, pivot }: FootingOptions, dt: number): void {
    const { elements: hips } = this.hips
    this.pivot = pivot ?? { x: hips[12], z: hips[14] }
    const turn =
      facing === undefined || this.facing === null || this.free ? 0 : wrapAngle(facing - this.facing)
    if (Math.abs(turn) > SAME) turnStage(this, turn)
    this.spin = dt > 0 ? this.spin + (turn / dt - this.spin) * Math.min(1, dt / SPIN_EASE) : 0
    this.facing = facing ?? null
  }

  /** Takes her pins from where the source has her feet. At least one of them is down. */
  private stand(t: number): void {
    this.free = false
    for (const side of SIDES) {
      const foot = this.feet[side]
      const across = this.feet[otherSide(side)]
      const lower = across.hold.mode !== 'pin' || across.up >= foot.up
      if (foot.on || (foot.up <= FOOTING.CONTACT * this.unit && lower)) {
        foot.on = true
        repin(foot, foot.src)
      } else joinInAir(foot, foot.src, t)
    }
  }

  private followGoal({ goal, float }: FootingOptions, t: number): void {
    if (isFresh(this, goal)) this.plan = makePlan(this, goal!, float, t)
    else if (!goal && this.plan) {
      this.plan.over = true
      if (this.keyChanged) endPlan(this)
    }
    this.planId = goal?.id ?? null
  }
}

/** Makes the footing of a rig, or null for one that doesn't stand on two feet. */
export const makeFooting = (rig: TorsoRig, stance: Frames): Footing | null =>
  walks(rig) ? new Footing(rig, stance) : null

/** Whether she stands on a foot, so that it may not slide. */
const bears = ({ hold, drawn, src, above }: FootState): boolean =>
  hold.mode === 'pin' ||
  hold.mode === 'carried' ||
  (hold.mode === 'step' && drawn !== null && drawn.y - src.y + above < TOUCHES)

/** Whether the source's own leg serves: the foot is drawn where the source had it before it was set on the floor. */
function isDrawnAsGiven({ src, dy, turned, drawn }: FootState): boolean {
  return (
    drawn !== null &&
    !turned &&
    flat(drawn, src) < SAME &&
    Math.abs(drawn.y - src.y + dy) < SAME &&
    Math.abs(wrapAngle(drawn.yaw - src.yaw)) < SAME
  )
}
