import { clamp, mix, smoothstep } from '../../forms/curve'
import { type Field, smoothMax, smoothMin } from '../../forms/field'
import type { Vec3 } from '../../forms/vec3'
import { hem } from '../../mesh/cut'
import { joinMeshes, smoothNormals } from '../../mesh/mesh'
import type { BodyField } from '../../person/body-field'
import type { Cloth, Garment } from '../../person/garment'
import { chain, cord, traced } from '../../person/trims'
import { LANDMARKS } from '../landmarks'
import { trouserFolds } from './folds'
import { bump } from './measures'
import { FORK } from './pattern'

const { hip, knee, ankle } = LANDMARKS

/** Straight trousers to the ankle. */
export function trousers(body: BodyField): Garment {
  const field: Field = (x0, y, z) => {
    const x = Math.abs(x0)
    const [thigh, shin] = [
      clamp((hip[1] - y) / (hip[1] - knee[1])),
      clamp((knee[1] - y) / (knee[1] - ankle[1])),
    ]
    const upper = y > knee[1]
    const cx = upper ? mix(hip[0] - 0.001, knee[0], thigh) : mix(knee[0], ankle[0] + 0.001, shin)
    const cz = upper ? mix(0.004, knee[2] + 0.001, thigh) : mix(knee[2] + 0.001, ankle[2] + 0.013, shin)
    const radius = upper ? mix(0.08, 0.058, thigh ** 0.85) : mix(0.058, 0.0575, shin ** 0.8)
    // Wide at the ankles: a stretched foot's instep rises into the hem.
    let leg = Math.hypot(x - cx, z - cz) - radius - 0.007 * bump(y - 0.09, 0.035)
    leg = smoothMin(leg, body.leg(x, y, z) - (y < 0.3 ? 0.0065 : 0.004), 0.012)
    leg -= trouserFolds(x, y, z)
    leg = smoothMax(smoothMax(leg, y - 0.985, 0.06), (0.003 - x) * 0.9, 0.009)
    return y > 0.76 ? smoothMin(body.trunk(x, y, z) - 0.005, leg, 0.04) : leg
  }
  return {
    field,
    box: [
      [-0.25, 0.04, -0.2],
      [0.25, 1.14, 0.18],
    ],
    cell: 0.013,
    edges: [
      { away: (_x, y, z) => y - waist(z), finish: hem(0.03, 0.0008), step: 1.6 },
      { away: (_x, y) => 0.08 - y, finish: hem(0.018, 0.0012), step: 1.1 },
    ],
    triangles: 2500,
    // At the fork as well, where legs and hips lie apart on the cloth: wide triangles would reach beyond its picture.
    bends: (_x, y) =>
      0.5 * bump(y - knee[1] + 0.01, 0.032) + 0.4 * bump(y - 0.155, 0.04) + 0.4 * bump(y - FORK, 0.02),
  }
}

/** Higher behind: bent over, she is seen from there up to the hollow of her back, under the shirt. */
const waist = (z: number) => 1.04 + 0.046 * smoothstep(-0.02, -0.066, z)

/** Where her chain is hung, radians round her from straight ahead to her left. */
const ENDS = [0.1, 0.8] as const

/**
 * A chain that hangs from the belt, left of her fly. There it sinks into her lap with the jeans as she sits: farther
 * round her hip her thigh took it up with it, out over the shirt.
 */
export function beltChain(trousers: Field): Cloth {
  const hung = (drop: number): Vec3[] =>
    Array.from({ length: 13 }, (_, i) => {
      const t = i / 12
      const turn = mix(...ENDS, t)
      return [0.2 * Math.sin(turn), 0.93 - drop * Math.sin(Math.PI * t) ** 0.8, 0.16 * Math.cos(turn)]
    })
  // What it hangs by goes up under her shirt, flat on the cloth: with nothing there, its ends hung in the air.
  const hooks = ENDS.map((turn) => {
    const up = Array.from({ length: 5 }, (_, i): Vec3 => {
      return [0.2 * Math.sin(turn), 0.924 + 0.012 * i, 0.16 * Math.cos(turn)]
    })
    return cord(traced(trousers, up, 0.0035), {
      radius: () => 0.0034,
      sides: 5,
      flat: { field: trousers, share: 0.4 },
    })
  })
  const mesh = joinMeshes([chain(traced(trousers, hung(0.055), 0.008, 0.006), 0.034, 0.0026), ...hooks])
  return { mesh, normals: smoothNormals(mesh) }
}
