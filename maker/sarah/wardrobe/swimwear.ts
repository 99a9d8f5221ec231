import { knots, pathThrough } from '../../forms/curve'
import { type Field, gradient, smoothMax, smoothMin } from '../../forms/field'
import { ellipsoid } from '../../forms/solids'
import { add, mix3, normalize, type Vec3 } from '../../forms/vec3'
import { hem } from '../../mesh/cut'
import { joinMeshes } from '../../mesh/mesh'
import type { BodyField } from '../../person/body-field'
import { type Cloth, type Garment, pair } from '../../person/garment'
import { cord, laid, traced } from '../../person/trims'

/** Where the cloth ends above the leg, by distance from the middle: steeply up from between the legs. */
export const LEG_LINE = knots([
  [0, 0.8],
  [0.016, 0.826],
  [0.03, 0.849],
  [0.05, 0.874],
  [0.085, 0.905],
  [0.13, 0.928],
  [0.18, 0.938],
])

/** Behind, it covers the seat. */
const SEAT_LINE = knots([
  [0, 0.8],
  [0.016, 0.826],
  [0.03, 0.842],
  [0.05, 0.853],
  [0.09, 0.872],
  [0.13, 0.908],
  [0.18, 0.938],
])

/** Between her legs the cloth ends at this height, metres. */
export const GUSSET = 0.831

/** Bottoms that lie close on the hips. */
export function brief(body: BodyField): Garment {
  const field: Field = (x, y, z) =>
    smoothMax(smoothMin(body.trunk(x, y, z), body.leg(x, y, z), 0.046) - 0.003, GUSSET - y, 0.018)
  return {
    field,
    box: [
      [-0.2, 0.82, -0.16],
      [0.2, 1, 0.13],
    ],
    cell: 0.0065,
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
  return pair(joinMeshes([...bow, knot]))
}

/** The top's upper edge in front, by distance from the middle: up to where the straps begin, and down to the arms. */
const NECK_LINE = knots([
  [0, 1.266],
  [0.03, 1.288],
  [0.058, 1.32],
  [0.078, 1.321],
  [0.11, 1.294],
  [0.15, 1.272],
])
const BACK_LINE = 1.266

/** A top that lies close on the bust; its straps are sewn on. */
export function swimTop(body: BodyField): Garment {
  const field: Field = (x, y, z) => {
    const cups = ellipsoid(Math.abs(x), y - 1.262, z - 0.05, 0.088, 0.052, 0.046)
    const close = smoothMin(body.trunk(x, y, z), cups, 0.02) - 0.0022
    return smoothMax(smoothMax(close, 1.185 - y, 0.008), y - 1.35, 0.008)
  }
  return {
    field,
    box: [
      [-0.18, 1.16, -0.15],
      [0.18, 1.37, 0.14],
    ],
    cell: 0.0085,
    edges: [
      { away: (_x, y) => 1.21 - y, finish: hem(0.006, 0.001), step: 1.1 },
      {
        away: (x, y, z) => {
          const back = Math.min(1, Math.max(0, 0.5 - z / 0.04))
          return y - NECK_LINE(Math.abs(x)) * (1 - back) - BACK_LINE * back
        },
        finish: hem(0.006, 0.001),
        step: 1.1,
      },
    ],
    triangles: 1300,
  }
}

/** From the top's highest points over her shoulders to its back. */
export function swimStraps({ trunk }: BodyField): Cloth {
  // Told outside her: from within, the nearest skin may be on the wrong side of the shoulder.
  const corners: readonly Vec3[] = [
    [0.068, 1.306, 0.1],
    [0.072, 1.37, 0.075],
    [0.077, 1.425, 0.035],
    [0.08, 1.46, -0.015],
    [0.08, 1.455, -0.055],
    [0.078, 1.4, -0.115],
    [0.075, 1.32, -0.135],
    [0.074, 1.25, -0.13],
  ]
  const over = Array.from({ length: 25 }, (_, i) => pathThrough(corners, i / 24))
  return pair(
    cord(taut(trunk, traced(trunk, over, 0.014), 0.0025), {
      radius: () => 0.0062,
      sides: 5,
      flat: { field: trunk, share: 0.25 },
    }),
  )
}

/** A path drawn tight over a surface, `lift` metres above it: it spans the hollows that it would else dip into. */
function taut(field: Field, path: readonly Vec3[], lift: number): readonly Vec3[] {
  let tight = path
  for (let round = 0; round < 40; round++)
    tight = tight.map((point, i) => {
      const straight = i > 0 && i < path.length - 1 ? mix3(tight[i - 1]!, tight[i + 1]!, 0.5) : point
      const depth = Math.max(0, lift - field(...straight))
      return add(straight, normalize(gradient(field, ...straight, 1e-3)), depth)
    })
  return tight
}
