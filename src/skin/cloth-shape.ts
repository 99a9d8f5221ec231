import { type Matrix4, type Object3D, Quaternion, Vector3 } from 'three'
import { clamp, smoothstep } from '../options/easing'
import type { HangingSpec } from './clearance-config'
import { RestCarrier } from './rest-carrier'

export const SHAPE = Object.freeze({
  /** Cloth keeps its cut while her thighs and her back lead this steeply down (sines), and not at all below the first. */
  upright: [0.55, 0.85],
  /** Heights at rest: below the first it falls over her knees, above the second it lies on her thighs. Metres. */
  knee: [0.44, 0.54],
  /** From the first height at rest her pelvis carries it, from the second her thighs. Metres. */
  hip: [0.95, 0.83],
  /** About her hips it fits: below the first height at rest it hangs free, metres. */
  fitted: [0.8, 0.92],
  /** So many times as firmly as it keeps its cut while she stands. */
  fits: 20,
  /** On a folded thigh it lies so many times as near to its line as it hung before it: else it would hover over her lap. */
  near: 0.5,
  /** It comes so near while the thigh leads down less steeply than the first of these, and wholly from the second on (sines). */
  level: [0.55, 0.4],
  /**
   * And once the thigh has swung no faster than this (radians a second) for so long (seconds). Sooner, a thigh on its way
   * up would leave it beneath.
   */
  calm: 0.5,
  settles: 0.6,
  /** Half as far apart lie what goes with her left thigh and what goes with her right, metres. */
  between: 0.07,
  /** So much of its hold it keeps there: it hangs down between her knees. */
  loose: 0.1,
  /** Behind her it isn't held; from so far behind her middle to so far before it that comes in. Metres. */
  ahead: 0.05,
})

interface Thigh {
  /** How far cloth has settled on it, 0 to 1, and how near to it that lies now, as a share of how far it hung from it. */
  settled: number
  near: number
  readonly hip: Object3D
  readonly knee: Object3D
  /** Where it leads at rest. */
  readonly rest: Vector3
  /** And now. */
  readonly line: Vector3
  /** Its joint now, in the model's space, and how it has swung from where her pelvis would hold it. */
  readonly joint: Vector3
  readonly swing: Quaternion
}

const point = new Vector3()
const left = new Vector3()
const right = new Vector3()
const was = new Vector3()

/** Where hanging cloth would be by its cut: under her pelvis while she stands, over her thighs when she folds them. */
export class ClothShape {
  private readonly pelvis: RestCarrier
  private readonly thighs: readonly Thigh[]
  private upright = 1

  /** @param fromModel From the model's space to the world, as she is loaded. */
  constructor({ pelvis, thighs }: HangingSpec, bones: ReadonlyMap<string, Object3D>, fromModel: Matrix4) {
    const toModel = fromModel.clone().invert()
    this.pelvis = new RestCarrier(bones.get(pelvis)!, fromModel)
    this.thighs = [thighs.l, thighs.r].map(([hipName, kneeName]) => {
      const [hip, knee] = [bones.get(hipName)!, bones.get(kneeName)!]
      const rest = lineOf(hip, knee, toModel, new Vector3())
      return {
        settled: 0,
        near: 1,
        hip,
        knee,
        rest,
        line: new Vector3(),
        joint: new Vector3(),
        swing: new Quaternion(),
      }
    })
  }

  /** Until then what is written changes, though she keeps still. */
  get isSettled(): boolean {
    return this.thighs.every(({ settled }) => settled === 1)
  }

  /** Has nothing settled on her yet: it first comes to lie over her thighs. */
  startOver(): void {
    for (const thigh of this.thighs) Object.assign(thigh, { settled: 0, near: 1 })
  }

  /** @param seconds Since the last time. */
  update(toModel: Matrix4, seconds: number): void {
    this.pelvis.update(toModel)
    const { matrix } = this.pelvis
    let steepest = matrix.elements[5]
    const [hanging, lying] = SHAPE.level
    for (const thigh of this.thighs) {
      const { hip, knee, rest, line, joint, swing } = thigh
      joint.setFromMatrixPosition(hip.matrixWorld).applyMatrix4(toModel)
      was.copy(line)
      lineOf(hip, knee, toModel, line)
      const isCalm = line.distanceTo(was) <= SHAPE.calm * seconds
      thigh.settled = clamp(thigh.settled + ((isCalm ? 1 : -1) * seconds) / SHAPE.settles, 0, 1)
      swing.setFromUnitVectors(was.copy(rest).transformDirection(matrix), line)
      steepest = Math.min(steepest, -line.y)
      const lies = smoothstep((hanging + line.y) / (hanging - lying)) * smoothstep(thigh.settled)
      thigh.near = 1 - (1 - SHAPE.near) * lies
    }
    const [low, high] = SHAPE.upright
    this.upright = smoothstep((steepest - low) / (high - low))
  }

  /**
   * Writes where each joint of a sheet would be, in the model's space, and how firmly it is held there, 0 for not at
   * all. Four numbers each.
   */
  write(rest: Float32Array, held: number, out: Float32Array): void {
    const { upright } = this
    for (let at = 0; at < rest.length; at += 4) {
      const x = rest[at]
      const y = rest[at + 1]
      const z = rest[at + 2]
      point.set(x, y, z).applyMatrix4(this.pelvis.matrix)
      const [free, fitted] = SHAPE.fitted
      const fits = smoothstep((y - free) / (fitted - free))
      let lies = 0
      if (upright < 1) {
        const onLeft = smoothstep(0.5 + x / (2 * SHAPE.between))
        // What fits her hips has no way to go: nearer, it would be held within her, and take all below it along.
        this.onThigh(0, 1 - fits, left)
        this.onThigh(1, 1 - fits, right).lerp(left, onLeft)
        const [top, bottom] = SHAPE.hip
        point.lerp(right, (1 - upright) * smoothstep((top - y) / (top - bottom)))
        const [low, high] = SHAPE.knee
        const beside = SHAPE.loose + (1 - SHAPE.loose) * (2 * onLeft - 1) ** 2
        lies = smoothstep((y - low) / (high - low)) * smoothstep(0.5 + z / (2 * SHAPE.ahead)) * beside
      }
      out[at] = point.x
      out[at + 1] = point.y
      out[at + 2] = point.z
      out[at + 3] = upright + (1 - upright) * lies * held + SHAPE.fits * fits
    }
  }

  /**
   * Takes the point that her pelvis would carry along with a thigh, but not with its twist.
   * @param lies How much of what has settled there applies to it, 0 to 1.
   */
  private onThigh(side: 0 | 1, lies: number, out: Vector3): Vector3 {
    const { line, joint, swing } = this.thighs[side]
    const near = 1 - (1 - this.thighs[side].near) * lies
    out.copy(point).sub(joint).applyQuaternion(swing)
    const along = out.dot(line)
    return out
      .multiplyScalar(near)
      .addScaledVector(line, (1 - near) * along)
      .add(joint)
  }
}

const lineOf = (hip: Object3D, knee: Object3D, toModel: Matrix4, line: Vector3): Vector3 =>
  line
    .setFromMatrixPosition(knee.matrixWorld)
    .sub(point.setFromMatrixPosition(hip.matrixWorld))
    .transformDirection(toModel)
