import { knots } from '../../forms/curve'
import { type Field, smoothMax, smoothMin } from '../../forms/field'
import type { Vec3 } from '../../forms/vec3'
import { hem, joinMeshes } from '../../mesh/cut'
import type { BodyField } from '../../person/body-field'
import type { Cloth, Garment } from '../../person/garment'
import { cord, laid } from '../../person/trims'
import { both } from './shoes'

/** Where the cloth ends above the leg, by distance from the middle: straight across between the legs, then up. */
const LEG_LINE = knots([
  [0, 0.83],
  [0.026, 0.838],
  [0.045, 0.868],
  [0.085, 0.905],
  [0.13, 0.928],
  [0.18, 0.938],
])

/** Behind, it covers the seat. */
const SEAT_LINE = knots([
  [0, 0.83],
  [0.026, 0.836],
  [0.05, 0.852],
  [0.09, 0.872],
  [0.13, 0.908],
  [0.18, 0.938],
])

/** Bottoms that lie close on the hips. */
export function brief(body: BodyField): Garment {
  const field: Field = (x, y, z) =>
    smoothMax(smoothMin(body.trunk(x, y, z), body.leg(x, y, z), 0.046) - 0.003, 0.841 - y, 0.008)
  return {
    field,
    box: [
      [-0.2, 0.82, -0.16],
      [0.2, 1, 0.13],
    ],
    cell: 0.0085,
    edges: [
      { away: (x, y) => y - 0.962 - 0.15 * Math.abs(x) ** 1.4, finish: hem(0.006, 0.001), step: 1.8 },
      {
        away: (x, y, z) => {
          const back = Math.min(1, Math.max(0, 0.5 - z / 0.04))
          const across = Math.abs(x)
          return LEG_LINE(across) * (1 - back) + SEAT_LINE(across) * back - y
        },
        finish: hem(0.006, 0.001),
        step: 1.8,
      },
    ],
    triangles: 2200,
  }
}

/** Bows that close the bottoms at the hips. */
export function ties(brief: Field): Cloth {
  const [x, y, z] = laid(brief, [0.2, 0.95, 0.005])
  const at = (out: number, up: number, ahead: number): Vec3 => [x + out, y + up, z + ahead]
  const bow = [-1, 1].flatMap((side) => [
    cord(
      [
        at(0.002, 0, 0),
        at(0.009, 0.014, side * 0.013),
        at(0.008, 0.012, side * 0.027),
        at(0.006, -0.003, side * 0.021),
      ],
      {
        radius: (t) => 0.0022 + 0.003 * Math.sin(Math.PI * t),
        sides: 5,
      },
    ),
    cord(
      [
        at(0.003, 0, 0),
        at(0.008, -0.022, side * 0.008),
        at(0.007, -0.05, side * 0.013),
        at(0.006, -0.078, side * 0.016),
      ],
      {
        radius: (t) => 0.0022 + 0.0014 * t,
        sides: 5,
      },
    ),
  ])
  const knot = cord([at(0.0005, 0.007, 0), at(0.006, 0, 0), at(0.0005, -0.007, 0)], {
    radius: () => 0.0052,
    sides: 7,
  })
  return both(joinMeshes([...bow, knot]))
}
