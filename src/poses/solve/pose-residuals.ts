import { Quaternion, Vector3 } from 'three'
import { type JointAngles, zeroAngles } from '../body/joint-angles'
import { BodySupport } from './body-support'
import { groundGaps } from './ground-gaps'
import { discomfort, RANGES, ranges } from './pose-comfort'
import type { BodyTouch, GroundTouch } from './pose-contacts'
import { PARAMS, toAngles } from './pose-parameters'
import type { PoseTask } from './pose-task'
import type { PosedBody } from './posed-body'

/** What counts how much in one stage of a solve. */
export interface Stage {
  /** Her parts keep out of each other. */
  readonly collide: boolean
  /** Multiplies everything but the angles asked for, comfort and contacts with her own body. */
  readonly weight: number
  /** Multiplies contacts with her own body. */
  readonly reach: number
  /** Multiplies contacts, the floor and the height of a jump. */
  readonly pull: number
  /** Rather a natural pose than a reached one: hands, elbows and spots on her body hardly count. */
  readonly soft: boolean
}

export const PLAIN_STAGE: Stage = Object.freeze({ collide: true, weight: 1, reach: 1, pull: 1, soft: false })

/** What a metre counts for, on a 1.7 m body. The floor holds firmer than any contact pulls. */
const CONTACT = 150
const FLOOR = 2.5 * CONTACT
const COLLISION = 260
const BALANCE = 60

const SOFT = 0.03
/** A part held off a spot is held less firmly than one that touches it. */
const HELD_OFF = 0.5
/** What the slant of a surface counts for beside its place: a sole, a palm on the floor, a palm on skin (metres). */
const SLANT = { sole: 0.25, palm: 0.3, skin: 0.06 }
/** How squarely a part faces the skin it lies on: minus the cosine between the two ways out. */
const FACING = 0.55
/** So far a part that lies flat may lean (radians). */
const LEAN = 0.1

/** Metres of a 1.7 m body. */
const HEEL_RAISED = 0.035 // on her toes, at least
const PARTS_APART = 0.002
const BALANCE_INSIDE = 0.012

/** The most terms that one contact has: both ends of a sole and its slant two ways. */
const MOST_TERMS = 4

/** Where a spot of her body was, in the frame of the segment that it and the part touching it hang from. */
interface HeldSpot {
  readonly point: Vector3
  readonly way: Vector3
}

/**
 * How far a pose is from what a task asks, as the terms whose squares the solver adds up. First come
 * the angles asked for and comfort, then contacts, floor, jump, collisions and balance.
 */
export class PoseResiduals {
  readonly count: number
  private readonly angles: JointAngles = zeroAngles()
  private readonly support: BodySupport
  private readonly held: ReadonlyMap<BodyTouch, HeldSpot>
  private readonly gaps = [0, 0, 0]
  private out: Float64Array = new Float64Array(0)
  private at = 0

  constructor(
    private readonly task: PoseTask,
    private readonly posed: PosedBody,
    private readonly scale: number,
  ) {
    this.support = new BodySupport(posed, task.floor, scale)
    const onBody = task.touches.filter((touch) => touch.kind === 'body')
    this.held = new Map(onBody.map((touch) => [touch, { point: new Vector3(), way: new Vector3() }]))
    const { capsules, pairs } = posed.volumes
    this.count =
      PARAMS.length +
      RANGES +
      task.touches.length * MOST_TERMS +
      capsules.length +
      1 + // a jump's height
      pairs.length +
      1 // balance
  }

  /**
   * Writes the terms of a pose. With `held`, spots on her body stay where `hold` left them and move only
   * with what carries both spot and part: a hand on her knee then isn't pulled away by her other joints.
   */
  evaluate(x: Float64Array, stage: Stage, out: Float64Array, held = false): void {
    const { task, posed, scale } = this
    this.out = out
    this.at = 0
    this.natural(x)
    posed.set(this.angles)
    for (const touch of task.touches) {
      if (touch.kind === 'ground') this.ground(touch, stage)
      else if (touch.kind === 'body') this.body(touch, stage, held)
    }
    const firm = (stage.weight * stage.pull) / scale
    for (const capsule of posed.capsules)
      this.add(FLOOR * firm * Math.max(0, task.floor - posed.lowestOf(capsule)))
    if (task.airborne !== null) this.add(CONTACT * firm * (posed.lowest() - task.floor - task.airborne))
    if (stage.collide) this.collisions(stage)
    if (task.balance) {
      const off = this.support.solving(task.onGround) ?? Number.NEGATIVE_INFINITY
      this.add((BALANCE * stage.weight * Math.max(0, off + BALANCE_INSIDE * scale)) / scale)
    }
    out.fill(0, this.at)
  }

  /** Remembers where the spots on her body are in this pose. */
  hold(x: Float64Array): void {
    const { task, posed } = this
    posed.set(toAngles(x, task.clavicles, this.scale, this.angles))
    for (const [touch, { point, way }] of this.held) {
      const { name } = touch.root
      posed.touched(touch, point, way)
      back.copy(posed.pose.D.get(name)!).invert()
      point.sub(posed.pose.at.get(name)!).applyQuaternion(back)
      way.applyQuaternion(back)
    }
  }

  /** How far a pose is from the angles asked for, and how uncomfortable. */
  naturalness(x: Float64Array): number {
    this.out = new Float64Array(PARAMS.length + RANGES)
    this.at = 0
    this.natural(x)
    return this.out.reduce((sum, term) => sum + term * term, 0)
  }

  private natural(x: Float64Array): void {
    const { prior, weights, clavicles, bodyPrior } = this.task
    for (let i = 0; i < x.length; i++) this.add(weights[i] * (x[i] - prior[i]))
    ranges(toAngles(x, clavicles, this.scale, this.angles), bodyPrior, this.comfort)
  }

  private readonly comfort = (value: number, lower: number, upper: number): void =>
    this.add(discomfort(value, lower, upper))

  private ground(touch: GroundTouch, { weight, pull, soft }: Stage): void {
    const { posed, scale, gaps } = this
    const { part, side, spot, contact, height } = touch
    const reached = part === 'hand' || part === 'elbow'
    const firm = ((soft && reached ? SOFT : 1) * CONTACT * weight * pull) / scale
    const count = groundGaps(posed, touch, scale, gaps)
    for (let i = 0; i < count; i++) this.add(firm * gaps[i])
    if (part === 'foot' && contact.style === 'toes') {
      this.add(firm * Math.min(0, posed.sole(side).heel - height - HEEL_RAISED * scale))
    } else if (part === 'foot' && contact.style !== 'heel') {
      const { L, F } = posed.volumes.body
      posed.instep(side, way)
      this.add(firm * SLANT.sole * scale * way.dot(L))
      this.add(firm * SLANT.sole * scale * way.dot(F))
    } else if (part === 'hand' && !contact.style) {
      posed.spot(spot!, point, way)
      this.add(firm * SLANT.palm * scale * (posed.height(way) + 1))
    }
  }

  private body(touch: BodyTouch, { pull, reach, soft }: Stage, held: boolean): void {
    const { posed, scale } = this
    const touches = !touch.contact.gap
    const firm = ((soft ? SOFT : 1) * (touches ? 1 : HELD_OFF) * CONTACT * pull * reach) / scale
    if (held) this.heldSpot(touch, target, wayOut)
    else posed.touched(touch, target, wayOut)
    posed.spot(touch.part, point, way)
    target.addScaledVector(wayOut, touch.gap)
    this.add(firm * (point.x - target.x))
    this.add(firm * (point.y - target.y))
    this.add(firm * (point.z - target.z))
    const { kind } = touch.part.segment
    if (touches && (kind === 'hand' || kind === 'foot')) {
      const off = touch.flat ? way.add(wayOut).length() - LEAN : way.dot(wayOut) + FACING
      this.add(firm * SLANT.skin * scale * Math.max(0, off))
    }
  }

  private heldSpot(touch: BodyTouch, point: Vector3, way: Vector3): void {
    const spot = this.held.get(touch)!
    const { D, at } = this.posed.pose
    const turn = D.get(touch.root.name)!
    point.copy(spot.point).applyQuaternion(turn).add(at.get(touch.root.name)!)
    way.copy(spot.way).applyQuaternion(turn)
  }

  private collisions({ weight }: Stage): void {
    const { posed, scale, task } = this
    const { volumes, capsules } = posed
    const firm = (COLLISION * weight) / scale
    for (let k = 0; k < volumes.pairs.length; k++) {
      const pair = volumes.pairs[k]
      const room = pair.allow + task.slack[k] + PARTS_APART * scale
      this.add(firm * Math.max(0, volumes.overlap(capsules, pair) - room))
    }
  }

  private add(term: number): void {
    this.out[this.at++] = term
  }
}

const point = new Vector3()
const way = new Vector3()
const target = new Vector3()
const wayOut = new Vector3()
const back = new Quaternion()
