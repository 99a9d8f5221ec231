import { Vector3 } from 'three'
import { parts } from '../../skeleton/frames'
import { perSide, type Side } from '../../skeleton/sides'
import { cloneAngles, type JointAngles, zeroAngles } from '../body/joint-angles'
import type { PoseBody } from '../body/pose-body'
import { BodyVolumes } from '../body/pose-collide'
import { clampToROM } from '../body/pose-rom'
import { type LeastSquares, minimize } from './least-squares'
import { type Clavicles, PARAMS, toAngles, toVector } from './pose-parameters'
import { PLAIN_STAGE, PoseResiduals, type Stage } from './pose-residuals'
import type { PoseSpec } from './pose-spec'
import { type PoseTask, setup } from './pose-task'
import { type HandForm, PosedBody } from './posed-body'
import { report, type SolveReport, score } from './solve-report'
import { scattered, variants } from './solve-starts'

/** A pose made for one body, and what is to be said of it. */
export interface SolvedPose {
  readonly angles: JointAngles
  readonly report: SolveReport
}

/** The height that poses and reports are told for (metres). */
const TOLD_HEIGHT = 1.7

/** One run: she is brought to what bears her, drawn gently into her contacts, and then held firmly out of herself. */
const STAGES: readonly (Partial<Stage> & { readonly iterations: number; readonly rootOnly?: true })[] = [
  { iterations: 15, collide: false, rootOnly: true },
  { iterations: 18, pull: 0.08 },
  { iterations: 18, pull: 0.3 },
  { iterations: 18 },
  { iterations: 50 },
  { iterations: 40, weight: 8, reach: 0.25 },
]

const ALL = PARAMS.map((_, i) => i)
const ROOT = ALL.filter((i) => PARAMS[i].part === 'root')

/** How many scattered starts are tried at most. */
const SCATTERS = 12

/** A pose below the first is near enough to what was asked, and one above the second looks strained. */
const NATURAL = { good: 4, strained: 5 }

/** Turns described poses into poses that one body can take. It solves one pose at a time. */
export class PoseProblem {
  /** Her height over the one that poses are told for. */
  readonly scale: number
  private readonly posed: PosedBody
  /** Where her weight is at rest. */
  private readonly restWeight: Vector3

  constructor(
    readonly body: PoseBody,
    readonly volumes = new BodyVolumes(body),
  ) {
    this.scale = body.height / TOLD_HEIGHT
    const rest = body.fk(body.read(body.joints.map((joint) => parts(joint.rest))))
    if (!volumes.calibrated) volumes.calibrate(rest)
    this.restWeight = volumes.centerOfMass(volumes.pose(rest))
    this.posed = new PosedBody(volumes)
  }

  /**
   * The best pose for a spec on this body. One that can't be made whole comes back as near as it gets,
   * with a report that says what is wrong. Throws for a spec whose contacts make no sense.
   */
  solve(spec: PoseSpec): SolvedPose {
    const work = this.solving(spec)
    for (;;) {
      const { done, value } = work.next()
      if (done) return value
    }
  }

  /** The same in pieces, for callers that may stop it half-way. */
  *solving(spec: PoseSpec): Generator<void, SolvedPose> {
    const task = setup(spec, this.volumes, this.scale)
    this.posed.shapeHands(perSide((side) => handShape(task, spec, side)))
    const residuals = new PoseResiduals(task, this.posed, this.scale)
    let best = yield* this.run(task, residuals, { start: task.prior, hold: true })
    let tries = 1
    for (const next of this.furtherStarts(task, () => best.report)) {
      if (isDone(best.report)) break
      best = better(best, yield* this.run(task, residuals, next))
      tries++
    }
    if (best.report.natural > NATURAL.strained) {
      best = better(best, yield* this.run(task, residuals, { start: task.prior, hold: true, soft: true }))
      tries++
    }
    return { angles: best.angles, report: { ...best.report, tries } }
  }

  /** Where to begin again while the best pose so far isn't good. */
  private *furtherStarts(task: PoseTask, best: () => SolveReport): Generator<Attempt> {
    const { prior, clavicles } = task
    yield { start: prior, hold: false }
    const asked = toAngles(prior, clavicles, this.scale, zeroAngles())
    for (const [i, angles] of variants(asked).entries())
      yield { start: toVector(angles, this.scale), hold: i % 2 === 0 }
    for (let k = 0; k < SCATTERS; k++) yield { start: scattered(prior, best(), k), hold: k % 3 !== 2 }
  }

  private *run(
    task: PoseTask,
    residuals: PoseResiduals,
    { start, hold, soft = false }: Attempt,
  ): Generator<void, SolvedPose> {
    const { clavicles } = task
    let x = start
    for (const { iterations, rootOnly, ...own } of STAGES) {
      const stage = { ...PLAIN_STAGE, ...own, soft }
      const problem: LeastSquares = {
        terms: residuals.count,
        project: (at) => toVector(this.project(at, clavicles), this.scale),
        evaluate: (at, out) => residuals.evaluate(at, stage, out),
        approach: (at) => hold && residuals.hold(at),
        evaluateNear: (at, out) => residuals.evaluate(at, stage, out, hold),
      }
      x = minimize(problem, x, { iterations, free: rootOnly ? ROOT : ALL })
      yield
    }
    const angles = this.place(this.project(x, clavicles), task)
    const natural = Number(residuals.naturalness(x).toFixed(3))
    return { angles, report: { ...report(angles, task, this.posed, this.scale), natural, tries: 1 } }
  }

  /** The nearest pose within human ranges. */
  private project(x: Float64Array, clavicles: Clavicles): JointAngles {
    return clampToROM(toAngles(x, clavicles, this.scale, zeroAngles())).angles
  }

  /** The same pose where she stood at rest, with her lowest point on the floor, as high as she jumps, or on her seat. */
  private place(angles: JointAngles, { onGround, floor, airborne }: PoseTask): JointAngles {
    const { posed, body, volumes } = this
    posed.set(angles)
    const feet = onGround.filter(({ part, contact }) => part === 'foot' && contact.on === 'floor')
    const shift = new Vector3()
    // On one foot she stays over that foot: under her middle it would have to go through the other one's place.
    for (const { side } of feet) shift.add(body.rest[side].ankle).sub(posed.pose.at.get(`foot.${side}`)!)
    if (feet.length) shift.divideScalar(feet.length)
    else shift.copy(this.restWeight).sub(volumes.centerOfMass(posed.capsules))
    shift.addScaledVector(body.U, -shift.dot(body.U))
    // With her feet in the air her seat bears her, above the floor.
    const bears = onGround.some(({ height }) => height <= floor) ? null : onGround[0]
    const rise = bears ? bears.height - posed.seatHeight() : floor + (airborne ?? 0) - posed.lowest()
    // With nothing to stand on she is lifted out of the floor, but never lowered onto it.
    const stands = onGround.length > 0 || airborne !== null
    shift.addScaledVector(body.U, stands ? rise : Math.max(0, rise))
    const placed = cloneAngles(angles)
    placed.root = shift.add(new Vector3(...angles.root)).toArray()
    return placed
  }
}

function handShape({ onGround }: PoseTask, { fingers }: PoseSpec, side: Side): HandForm | undefined {
  if (fingers?.[side] === 'fist') return 'fist'
  return onGround.some((touch) => touch.part === 'hand' && touch.side === side) ? 'flat' : undefined
}

interface Attempt {
  readonly start: Float64Array
  /** Spots on her body are held still while slopes are taken: steadier, but it can lead astray. */
  readonly hold: boolean
  readonly soft?: boolean
}

const better = (a: SolvedPose, b: SolvedPose): SolvedPose => (score(b.report) < score(a.report) ? b : a)

const isDone = ({ ok, reached, natural }: SolveReport): boolean => ok && reached && natural < NATURAL.good
