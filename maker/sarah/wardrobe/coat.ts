/*
 * Shapes an open coat as a distance field, negative inside the cloth, from the body's trunk, a
 * hanging drape and two sleeves, and names the edges where its mesh is cut. Lapels and collar use
 * the same field raised a few millimetres, so a change to the coat's shape moves them too. In the
 * edges, cloth goes where `away` is above 0. Buttons and chain are placed on a coat field handed
 * in, at heights and widths taken from the front opening. Her left is +x.
 */
import { mix, smoothstep } from '../../forms/curve'
import { type Field, smoothMax, smoothMin } from '../../forms/field'
import { ellipsoid } from '../../forms/solids'
import { mix3, type Vec3 } from '../../forms/vec3'
import { hem } from '../../mesh/cut'
import { joinMeshes, smoothNormals } from '../../mesh/mesh'
import type { BodyField } from '../../person/body-field'
import type { Cloth, Edge, Garment } from '../../person/garment'
import { button, chain, laid } from '../../person/trims'
import { coatFolds, coatSleeveFolds } from './folds'
import {
  bump,
  byHeight,
  downArm,
  downForearm,
  drape,
  lowerSleeve,
  sleeve,
  UPPER_ARM_LENGTH,
  yoke,
} from './measures'

/**
 * Rows are height and reach: to the side, ahead, and behind as negative z. They start at 0.54,
 * under `HEM`, so there is cloth to cut. They must stay outside the dress's skirt: 0.231 here at
 * 0.62, against its 0.211 at 0.6.
 */
const DRAPE = drape(
  [
    [0.54, 0.237],
    [0.62, 0.231],
    [0.7, 0.222],
    [0.85, 0.206],
    [0.95, 0.194],
    [1.03, 0.178],
    [1.11, 0.162],
    [1.2, 0.157],
    [1.29, 0.16],
    [1.35, 0.158],
    [1.385, 0.14],
  ],
  [
    [0.54, 0.19],
    [0.7, 0.181],
    [0.85, 0.166],
    [0.95, 0.15],
    [1.03, 0.132],
    [1.11, 0.116],
    [1.2, 0.118],
    [1.28, 0.12],
    [1.33, 0.104],
    [1.385, 0.078],
  ],
  [
    [0.54, -0.23],
    [0.7, -0.221],
    [0.85, -0.204],
    [0.95, -0.181],
    [1.03, -0.148],
    [1.11, -0.118],
    [1.2, -0.12],
    [1.29, -0.13],
    [1.35, -0.126],
    [1.385, -0.112],
  ],
  2.15,
)

const HEM = 0.6
const COLLAR_RADII = [0.076, 0.062, 0.08] as const

/** Half the width of the open front, by height. */
const OPENING = byHeight([
  [0.5, 0.052],
  [0.9, 0.046],
  [1.12, 0.042],
  [1.24, 0.044],
  [1.33, 0.052],
  [1.4, 0.064],
  [1.44, 0.07],
])

/** How far the lapel reaches out from the middle, by height. */
const LAPEL = byHeight([
  [1.15, 0.043],
  [1.2, 0.062],
  [1.26, 0.084],
  [1.32, 0.106],
  [1.352, 0.118],
  [1.366, 0.122],
  [1.42, 0.122],
])

/** How deep inside the neck's opening a point lies. */
const collarRound: Field = (x, y, z) => -ellipsoid(x, y - 1.462, z + 0.01, ...COLLAR_RADII)
/**
 * The ellipsoid narrows again above its middle at 1.462, so the plane at 1.476 takes off what
 * would stand round it there.
 */
const neck: Field = (x, y, z) => Math.max(collarRound(x, y, z), y - 1.476)
/**
 * The constant below 0 keeps the back whole; without it the same slit would run down behind her.
 */
const front: Field = (x, y, z) => (z > 0 ? OPENING(y) - Math.abs(x) : -0.04)
/** Above 0 over the seam where lapel and collar meet. */
const overGorge = (x: number, y: number) => y - 1.392 + 0.42 * (Math.abs(x) - 0.052)

/** An open wool coat to the knee, wide enough for a skirt beneath it. */
export function coat(body: BodyField): Garment {
  return {
    field: coatField(body),
    box: [
      [-0.56, 0.54, -0.27],
      [0.56, 1.5, 0.25],
    ],
    cell: 0.0165,
    edges: [
      { away: neck, finish: hem(0.008, 0.0014), step: 2.5 },
      {
        away: (x, y, z) => (Math.abs(x) > 0.4 ? downForearm(x, y, z) - 0.262 : -0.05),
        finish: hem(0.026, 0.0016),
        step: 1.1,
      },
      { away: (_x, y) => HEM - y, finish: hem(0.01, 0.0014), step: 2.5 },
      { away: front, finish: hem(0.01, 0.0014), step: 2.5 },
    ],
    triangles: 4400,
    hangs: true,
    // Only the sleeves count here: nearer the middle than 0.25 the result is 0, whatever `downArm`
    // gives for the trunk.
    bends: (x, y, z) => (Math.abs(x) > 0.25 ? 0.4 * bump(downArm(x, y, z) - UPPER_ARM_LENGTH, 0.035) : 0),
  }
}

/** Lapels and collar: pieces of the coat's own surface, lifted off it. */
export function lapels(body: BodyField): readonly [lapels: Garment, collar: Garment] {
  const coat = coatField(body)
  const lifted = (height: number, away: readonly Field[], triangles: number): Garment => ({
    field: (x, y, z) => coat(x, y, z) - height,
    box: [
      [-0.2, 1.12, -0.16],
      [0.2, 1.5, 0.16],
    ],
    cell: 0.0105,
    edges: away.map((line): Edge => ({ away: line, finish: LAPEL_EDGE(height), step: 2.2 })),
    triangles,
  })
  // The seam leaves a gap of 0.004: at 0.052 from the middle the lapel stops at 1.391 and the
  // collar starts at 1.395. The lapel reaches 0.002 further inward than the coat's front edge, and
  // the collar lies 0.003 higher than the lapel.
  return [
    lifted(
      0.0055,
      [
        (x, y, z) => (z > 0.008 ? Math.abs(x) - LAPEL(y) : 0.03),
        (x, y) => OPENING(y) - 0.002 - Math.abs(x),
        (x, y) => overGorge(x, y) + 0.001,
        neck,
      ],
      270,
    ),
    lifted(
      0.0085,
      [
        (x, y, z) =>
          -collarRound(x, y, z) - (z > -0.01 ? mix(0.038, 0.046, smoothstep(-0.01, 0.05, z)) : 0.038),
        (x, y, z) => (z > 0 ? 0.003 - overGorge(x, y) : -0.03),
        front,
        neck,
      ],
      300,
    ),
  ]
}

/** A rounded edge that closes the gap down to the coat. */
const LAPEL_EDGE = (height: number) => ({
  profile: [
    [-0.003, -0.0002],
    [-0.0012, 0.0011],
    [0.0006, 0],
    [0.0002, -height - 0.0015],
  ] as const,
})

function coatField(body: BodyField): Field {
  const upper = sleeve(0.043, 0.051, 0.14)
  const lower = lowerSleeve(0.0505, 0.0405)
  const over = yoke(0.015)
  return (x0, y, z) => {
    // Body and sleeves are mirrored, but `coatFolds` gets the signed `x0`, so the folds may differ
    // from side to side.
    const x = Math.abs(x0)
    let d =
      smoothMin(body.trunk(x, y, z), ellipsoid(x, y - 1.262, z - 0.05, 0.088, 0.052, 0.046), 0.03) - 0.015
    // Fades the close trunk out below 1, so that only the drape shapes the skirt. This must come
    // before the drape is joined, or the skirt would be cut off with it.
    d = smoothMax(smoothMin(d, over(x, y, z), 0.03), 1 - y, 0.03)
    if (y < 1.45) {
      // The cap ends the drape near 1.372, leaving the shoulders to trunk and yoke.
      const hanging = smoothMax(DRAPE(x, y, z), y - 1.372, 0.026)
      d = smoothMin(d, hanging - coatFolds(x0, y, z), 0.03)
    }
    const arm = smoothMin(upper(x, y, z), lower(x, y, z), 0.016) - coatSleeveFolds(x, y, z)
    return smoothMin(d, arm, 0.034)
  }
}

/** Buttons down her right front, and the chain that holds the coat together over the waist. */
export function coatTrims(coat: Field): { readonly buttons: Cloth; readonly chain: Cloth } {
  // The depth of 0.2 is only a start in front of her; `laid` finds the place on the cloth.
  const beside = (y: number, side: number): Vec3 => [side * (OPENING(y) + 0.02), y, 0.2]
  // Three go down her right side, and one on her left at 1.125 gives the chain its other end.
  const buttons = joinMeshes([
    ...[1.125, 1, 0.875].map((y) => button(coat, beside(y, -1), 0.0115)),
    button(coat, beside(1.125, 1), 0.0115),
  ])
  const [from, to] = [-1, 1].map((side) => laid(coat, beside(1.125, side))) as [Vec3, Vec3]
  const hanging = Array.from({ length: 13 }, (_, i): Vec3 => {
    const t = i / 12
    const [x, y, z] = mix3(from, to, t)
    // A parabola, 0 at both ends and 1 halfway: at `i` = 3, `t` is 0.25 and `sag` 0.75, so the
    // chain drops 0.0225 there, and 0.03 at its middle.
    const sag = 4 * t * (1 - t)
    return [x, y - 0.03 * sag, z + 0.006 + 0.004 * sag]
  })
  const links = chain(hanging, 0.013, 0.0012)
  return {
    buttons: { mesh: buttons, normals: smoothNormals(buttons) },
    chain: { mesh: links, normals: smoothNormals(links) },
  }
}
