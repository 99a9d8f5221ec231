import { mix, smoothstep } from '../../forms/curve'
import { type Field, smoothMax, smoothMin } from '../../forms/field'
import { ellipsoid } from '../../forms/solids'
import type { Vec3 } from '../../forms/vec3'
import { hem } from '../../mesh/cut'
import { joinMeshes, smoothNormals } from '../../mesh/mesh'
import type { BodyField } from '../../person/body-field'
import type { Cloth, Garment } from '../../person/garment'
import { cord, traced } from '../../person/trims'
import { shirtFolds } from './folds'
import { armpitRoom, bump, cuff, drape, neckline, shortSleeve, shoulderRoom, yoke } from './measures'

const DRAPE = drape(
  [
    [0.93, 0.157],
    [0.97, 0.157],
    [1.02, 0.151],
    [1.1, 0.141],
    [1.18, 0.1365],
    [1.26, 0.139],
    [1.32, 0.138],
    [1.36, 0.13],
  ],
  [
    [0.93, 0.096],
    [0.96, 0.098],
    [1.02, 0.099],
    [1.1, 0.098],
    [1.18, 0.101],
    [1.25, 0.107],
    [1.29, 0.1035],
    [1.33, 0.09],
    [1.36, 0.073],
  ],
  // From the shoulder blades it falls to the seat, past the small of her back.
  [
    [0.93, -0.123],
    [0.96, -0.124],
    [1.02, -0.116],
    [1.1, -0.105],
    [1.18, -0.106],
    [1.26, -0.114],
    [1.33, -0.114],
    [1.36, -0.108],
  ],
  2.2,
)

/** A T-shirt that hangs from the shoulders and the bust, over the trousers. */
export function shirt(body: BodyField, trousers: Field): Garment {
  const [arms, over] = [shortSleeve(body.arm, 0.14), yoke(0.005)]
  const field: Field = (x0, y, z) => {
    const x = Math.abs(x0)
    // Cloth spans the hollow between the breasts.
    let d =
      smoothMin(body.trunk(x, y, z), ellipsoid(x, y - 1.262, z - 0.05, 0.088, 0.052, 0.046), 0.03) - 0.005
    // Cloth lies smooth over the collar bones.
    d = smoothMin(d, over(x, y, z), 0.03)
    // Room to turn the neck, and to move under the arms.
    d -= 0.003 * smoothstep(1.37, 1.42, y)
    d -= 0.004 * bump(y - 1.3, 0.045) * smoothstep(0.08, 0.13, x) + armpitRoom(x, y)
    if (y < 1.42) d = smoothMin(d, smoothMax(DRAPE(x, y, z), (y - 1.338) * 0.6, 0.04), 0.034)
    // They end under the shirt: their share fades out before it is no longer asked for.
    // Sooner, their waist would come through at the back as she bends over; and so did her seat, with no more room there.
    const room = 0.0085 + 0.011 * bump(y - 0.965, 0.025) * smoothstep(-0.04, -0.09, z)
    if (y < 1.16) d = smoothMin(d, trousers(x, y, z) - room + 0.0135 * smoothstep(1.09, 1.16, y), 0.01)
    return smoothMin(d, arms(x, y, z), 0.02) - shirtFolds(x0, y, z) - shoulderRoom(x, y)
  }
  return {
    field,
    box: [
      [-0.42, 0.9, -0.2],
      [0.42, 1.5, 0.2],
    ],
    cell: 0.0115,
    edges: [
      { away: neckline([0.08, 0.074, 0.086], 1.446), finish: hem(0.014, 0.0014), step: 1 },
      {
        away: (x, y, z) => (Math.abs(x) > 0.19 ? sleeveEnd(x, y, z) : -0.05),
        finish: hem(0.016, 0.0008),
        step: 1.3,
      },
      { away: (x, y, z) => hemHeight(x, z) - y, finish: hem(0.015, 0.0008), step: 2 },
    ],
    triangles: 2900,
    bends: (x, y) => 0.4 * bump(Math.hypot(Math.abs(x) - 0.175, y - 1.35), 0.05),
  }
}

/** Where its front is tied, metres to her left of her middle and up. */
const KNOT = { x: -0.03, y: 0.978 } as const

/** What its front is tied with: a knot over the hem, and two ends that hang from it. */
export function frontTie(shirt: Field): Cloth {
  const { x, y } = KNOT
  const band = (
    points: readonly (readonly [across: number, up: number])[],
    lift: number,
    width: readonly number[],
  ) =>
    cord(
      traced(
        shirt,
        points.map(([across, up]): Vec3 => [x + across, y + up, 0.16]),
        0.009,
        lift,
      ),
      { radius: (t) => along(width, t), sides: 6, flat: { field: shirt, share: 0.3 } },
    )
  const mesh = joinMeshes([
    band([[0.004, 0.002], [-0.018, -0.034], [-0.042, -0.088]], 0.0035, [0.008, 0.016, 0.021, 0.019]), // biome-ignore format: pairs
    band([[0, 0.002], [0.016, -0.034], [0.026, -0.076]], 0.0065, [0.008, 0.016, 0.02, 0.018]), // biome-ignore format: pairs
    // Round both.
    band([[-0.02, 0.005], [0, 0.002], [0.02, -0.003]], 0.0105, [0.008, 0.0155, 0.0175, 0.0155, 0.008]), // biome-ignore format: pairs
  ])
  return { mesh, normals: smoothNormals(mesh) }
}

/** A number from a list that runs evenly from 0 to 1. */
function along(values: readonly number[], t: number): number {
  const at = Math.min(values.length - 2, Math.floor(t * (values.length - 1)))
  return mix(values[at]!, values[at + 1]!, t * (values.length - 1) - at)
}

const sleeveEnd = cuff(0.142)

/** Deeper in front and behind than at the sides, and drawn up to where it is tied. */
function hemHeight(x: number, z: number): number {
  const tied = z > 0 ? 0.03 * bump(x - KNOT.x, 0.045) : 0
  return 0.949 - 0.007 * Math.cos(2 * Math.atan2(x, z)) + tied
}
