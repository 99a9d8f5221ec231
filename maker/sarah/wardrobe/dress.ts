import { smoothstep } from '../../forms/curve'
import { type Field, gradient, smoothMax, smoothMin } from '../../forms/field'
import { ellipsoid } from '../../forms/solids'
import { add, mix3, normalize, type Vec3 } from '../../forms/vec3'
import { band, hem } from '../../mesh/cut'
import { eachPoint, smoothNormals } from '../../mesh/mesh'
import type { BodyField } from '../../person/body-field'
import type { Cloth, Garment } from '../../person/garment'
import { cord, laid, traced } from '../../person/trims'
import { bodiceFolds, skirtFolds } from './folds'
import { armpitRoom, bump, cuff, drape, neckline, shortSleeve, shoulderRoom, yoke } from './measures'
import { WAIST } from './pattern'

const HEM = 0.27

/** Slim enough at the sides for the coat, and wider again below its hem. */
const SKIRT = drape(
  [
    [0.24, 0.259],
    [0.32, 0.247],
    [0.39, 0.24],
    [0.46, 0.232],
    [0.52, 0.225],
    [0.6, 0.211],
    [0.65, 0.206],
    [0.8, 0.194],
    [0.92, 0.185],
    [1, 0.168],
    [1.06, 0.143],
    [1.105, 0.1255],
    [1.15, 0.1245],
  ],
  [
    [0.24, 0.181],
    [0.32, 0.174],
    [0.39, 0.17],
    [0.46, 0.168],
    [0.52, 0.166],
    [0.65, 0.157],
    [0.8, 0.144],
    [0.92, 0.125],
    [1, 0.108],
    [1.06, 0.091],
    [1.105, 0.08],
    [1.15, 0.082],
  ],
  [
    [0.24, -0.204],
    [0.32, -0.197],
    [0.39, -0.193],
    [0.46, -0.19],
    [0.52, -0.188],
    [0.65, -0.178],
    [0.8, -0.166],
    [0.92, -0.156],
    [1, -0.128],
    [1.06, -0.098],
    [1.105, -0.079],
    [1.15, -0.082],
  ],
  2.05,
)

/** A dress of soft jersey: a close top with a V neck, a belted waist, a skirt in folds to the calf: pulled over drawn-up knees it still covers her shins. */
export function dress(body: BodyField): Garment {
  const [arms, over] = [shortSleeve(body.arm, 0.1), yoke(0.0055)]
  const field: Field = (x0, y, z) => {
    const x = Math.abs(x0)
    let d =
      smoothMin(body.trunk(x, y, z), ellipsoid(x, y - 1.262, z - 0.05, 0.088, 0.052, 0.046), 0.03) - 0.0055
    d = smoothMin(d, over(x, y, z), 0.03)
    // Room to move under the arms.
    d -= 0.004 * bump(y - 1.29, 0.05) * smoothstep(0.07, 0.125, x) + armpitRoom(x, y)
    d = smoothMax(d, 1.085 - y, 0.014)
    if (y < 1.2) d = smoothMin(d, smoothMax(SKIRT(x, y, z) - skirtFolds(x0, y, z), y - 1.104, 0.006), 0.007)
    d = smoothMin(d, arms(x, y, z), 0.024)
    return d - bodiceFolds(x0, y, z) - shoulderRoom(x, y)
  }
  return {
    field,
    box: [
      [-0.36, 0.22, -0.24],
      [0.36, 1.5, 0.22],
    ],
    cell: 0.0125,
    edges: [
      { away: neckline([0.083, 0.08, 0.09], 1.45, 1.305), finish: hem(0.009, 0.001) },
      {
        away: (x, y, z) => (Math.abs(x) > 0.185 && y > 1.15 ? sleeveEnd(x, y, z) : -0.05),
        finish: hem(0.013, 0.001),
      },
      { away: (_x, y) => HEM - y, finish: hem(0.016, 0.0008), step: 1.6 },
    ],
    triangles: 5400,
    hangs: true,
    bends: (x, y) => 0.4 * bump(Math.hypot(Math.abs(x) - 0.175, y - 1.35), 0.05),
  }
}

const sleeveEnd = cuff(0.1)

/** Her skin's box under the dress ends a little above their hem, where it can't be seen. Metres. */
export const SHORTS = Object.freeze({ hem: 0.7, top: 1.04 })

/** Close shorts that are sewn into the dress: what shows under the skirt when she raises a knee. */
export function shorts(body: BodyField): Garment {
  const field: Field = (x, y, z) => {
    const close = smoothMin(body.trunk(x, y, z), body.leg(x, y, z), 0.046) - 0.004
    // Each thigh has its own.
    return y < 0.83 ? smoothMax(close, (0.0015 - Math.abs(x)) * 0.9, 0.002) : close
  }
  return {
    field,
    box: [
      [-0.204, 0.68, -0.17],
      [0.204, 1.07, 0.14],
    ],
    cell: 0.0085,
    edges: [
      { away: (_x, y) => y - SHORTS.top },
      { away: (_x, y) => SHORTS.hem - y, finish: hem(0.01, 0.001), step: 1.6 },
    ],
    triangles: 1800,
  }
}

/** A belt round the waist, with a ring for a buckle. */
export function belt(dress: Field): { readonly strap: Cloth; readonly buckle: Cloth } {
  const round = Array.from({ length: 41 }, (_, i): Vec3 => {
    const turn = (i / 40) * 2 * Math.PI
    return [Math.sin(turn) * 0.15, WAIST, Math.cos(turn) * 0.11 - 0.003]
  })
  let path = traced(dress, round, 0.016).slice(0, -1)
  // Leather doesn't follow every fold.
  for (let pass = 0; pass < 4; pass++)
    path = path.map((point, i) => mix3(point, mix3(path.at(i - 1)!, path[(i + 1) % path.length]!, 0.5), 0.5))
  // It stands upright round her waist, whichever way the cloth leans there, and lets none of it through.
  const waist: Field = (x, _y, z) => dress(x, WAIST, z)
  const strap = band(waist, path, { profile: BELT })
  eachPoint(strap, (point, v) => {
    const height = BELT[v % BELT.length]![1]
    const sunk = height - dress(...point)
    if (height > 0 && sunk > 0)
      strap.positions.set(add(point, normalize(gradient(waist, ...point, 1e-3)), sunk), 3 * v)
  })
  const [, , front] = laid(dress, [0, WAIST, 0.11])
  const ring = Array.from({ length: 14 }, (_, i): Vec3 => {
    const turn = (i / 14) * 2 * Math.PI
    return [
      0.0165 * Math.cos(turn),
      WAIST + 0.0165 * Math.sin(turn),
      front + 0.0067 - 0.002 * Math.cos(turn) ** 2,
    ]
  })
  const buckle = cord(ring, { radius: () => 0.0022, sides: 5, closed: true })
  return {
    strap: { mesh: strap, normals: smoothNormals(strap) },
    buckle: { mesh: buckle, normals: smoothNormals(buckle) },
  }
}

const BELT = [
  [-0.0115, -0.0015],
  [-0.0108, 0.0036],
  [0, 0.0046],
  [0.0108, 0.0036],
  [0.0115, -0.0015],
] as const
