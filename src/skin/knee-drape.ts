import { type Matrix4, type Object3D, Vector3 } from 'three'
import { clamp, smoothstep } from '../options/easing'
import { RestCarrier } from './rest-carrier'

/**
 * Metres. Cloth begins to turn so far above the knee joint and has turned `over` farther down; from `behind` the joint
 * to `ahead` of it that comes in, for cloth at her sides hangs already.
 */
export const KNEE = Object.freeze({ above: 0.05, over: 0.09, behind: 0.08, ahead: 0.08 })
/** A bent knee stands out farther than a straight one: by this share where the cloth goes over it, for each radian. */
export const SWELL = 0.7
/** Down is looked for from so far before the thigh's line, radians: a raised thigh may point past straight up. */
const BACK = -0.75 * Math.PI

const thigh = new Vector3()
const shin = new Vector3()

/**
 * What of a skirt reaches past a bent knee falls over it, at most onto her shin: it would stand on straight ahead
 * and show her kneecaps from below.
 */
export class KneeDrape {
  /** In the thigh's space: x and y lead from the joint to the kneecap, z is how far cloth turns down. The shader reads it. */
  readonly bend = new Vector3()
  private readonly carrier: RestCarrier

  /** @param frame From the resting thigh's space to the model's. @param length Of the thigh, metres. */
  constructor(
    knee: Object3D,
    fromModel: Matrix4,
    private readonly frame: Matrix4,
    private readonly length: number,
  ) {
    this.carrier = new RestCarrier(knee, fromModel)
  }

  /** @param to From the thigh's space to the model's now, @param from and back. */
  update(toModel: Matrix4, to: Matrix4, from: Matrix4): void {
    this.carrier.update(toModel)
    thigh.setFromMatrixColumn(to, 2).normalize()
    shin.setFromMatrixColumn(this.frame, 2).transformDirection(this.carrier.matrix)
    const straight = shin.dot(thigh)
    const ahead = shin.addScaledVector(thigh, -straight).negate()
    const bent = Math.atan2(ahead.length(), straight)
    const down = Math.atan2(ahead.normalize().y, -thigh.y)
    const falls = clamp(down < BACK ? down + 2 * Math.PI : down, 0, bent)
    this.bend.copy(ahead.transformDirection(from)).setZ(falls)
  }

  /** Turns a point of the thigh's space down about the knee. */
  drape(point: Vector3): Vector3 {
    const { x, y, z } = this.bend
    const ahead = point.x * x + point.y * y
    const past = point.z - this.length
    const over = smoothstep((past + KNEE.above) / KNEE.over)
    const angle = z * over * smoothstep((ahead + KNEE.behind) / (KNEE.behind + KNEE.ahead))
    if (angle <= 0) return point
    const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
    // What is behind the joint turns in its place.
    const lever = Math.max(0, ahead)
    const out = lever * (1 + SWELL * angle * (1 - over))
    const moved = out * cos - past * sin - lever
    return point.set(point.x + moved * x, point.y + moved * y, this.length + out * sin + past * cos)
  }
}
