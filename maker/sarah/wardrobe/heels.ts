import { knots, mix, smoothstep, tabled } from '../../forms/curve'
import { type Field, rayToSurface, smoothMax, smoothMin } from '../../forms/field'
import { capsule } from '../../forms/solids'
import { add, type Vec3 } from '../../forms/vec3'
import { hem } from '../../mesh/cut'
import { loft } from '../../mesh/loft'
import { joinMeshes } from '../../mesh/mesh'
import type { BodyField } from '../../person/body-field'
import { type Cloth, type Garment, pair } from '../../person/garment'
import { chain, cord, traced } from '../../person/trims'
import { LANDMARKS } from '../landmarks'
import type { Knots } from './measures'
import { inShoe, outOfShoe } from './shoes'

/*
 * Shoes with a heel. Every stance was made for a flat foot, so her foot isn't raised: the sole climbs to the heel inside
 * it, and outfits leave out the skin that would hang below. Along a shoe places are metres ahead of the ankle.
 */

const { ankle } = LANDMARKS

/** What lies under her heel, and what is under the ball of her foot; metres off the floor. */
const SEAT = 0.05
const TREAD = 0.0045
/** Where the sole climbs from the one to the other. */
const CLIMB = { from: 0.068, to: -0.004 }
/** Where the soles end: toes that bend would come through thinner ones. Metres. */
const UNDERSIDE = -0.002
/** How thick the sole is where it climbs: so high a step of skin may be between two boxes that cut it. Metres. */
const SHANK = 0.0125

/** The height of the sole's upper side. */
const footbed = (along: number): number => {
  const t = Math.min(1, Math.max(0, (CLIMB.from - along) / (CLIMB.from - CLIMB.to)))
  return mix(TREAD, SEAT, mix(t, smoothstep(0, 1, t), 0.6))
}

/** Where along the shoe the sole's upper side is so high. */
function climbsTo(height: number): number {
  let [low, high] = [CLIMB.from, CLIMB.to]
  for (let i = 0; i < 30; i++) {
    const middle = (low + high) / 2
    if (footbed(middle) < height) low = middle
    else high = middle
  }
  return low
}

/**
 * Her feet inside the pumps: toes, for which they are too slim, what lies below their rims, and the heel below the sole.
 * A step of skin is left where the sole climbs, and the sole hides it.
 */
export const UNDER_PUMPS = [
  { min: [-0.3, -0.1, 0.106], max: [0.3, 0.2, 0.3] },
  { min: [-0.3, -0.1, -0.3], max: [0.3, 0.035, 0.3] },
  { min: [-0.3, -0.1, -0.3], max: [0.3, SEAT - 0.0045, climbsTo(SEAT - 0.0045)] },
] as const

/** Both sides of a sole by how far along the shoe they are, metres from its middle line. */
interface SoleCut {
  readonly inner: Knots
  readonly outer: Knots
  /** Its ends. */
  readonly from: number
  readonly to: number
  /** How thick it is at the edge under the ball. */
  readonly tread: number
}

const PUMP_SOLE: SoleCut = {
  inner: [
    [-0.05, -0.0195],
    [-0.02, -0.0265],
    [0.02, -0.0305],
    [0.05, -0.0325],
    [0.09, -0.0475],
    [0.12, -0.0425],
    [0.16, -0.027],
    [0.2, -0.0125],
    [0.215, -0.008],
  ],
  outer: [
    [-0.05, 0.0235],
    [-0.02, 0.031],
    [0.02, 0.035],
    [0.05, 0.038],
    [0.09, 0.0435],
    [0.12, 0.037],
    [0.16, 0.0205],
    [0.2, 0.005],
    [0.215, 0],
  ],
  from: -0.0585,
  to: 0.213,
  tread: TREAD,
}

const SOLE_ROWS = 24
/** Round a cross-section of a sole: share of the way to its sides, share of its height. */
const SOLE_RIM: readonly (readonly [across: number, up: number])[] = [
  [0, 0],
  [0.9, 0],
  [1, 0.2],
  [1, 0.8],
  [0.95, 1],
  [0, 1],
  [-0.95, 1],
  [-1, 0.8],
  [-1, 0.2],
  [-0.9, 0],
]

function sole({ inner, outer, from, to, tread }: SoleCut) {
  const [left, right] = [knots(inner), knots(outer)]
  return loft(
    (u, v) => {
      const [across, up] = SOLE_RIM[Math.round(u * SOLE_RIM.length) % SOLE_RIM.length]!
      // Rows lie closer towards the ends, which are round.
      const t = 0.5 - 0.5 * Math.cos(Math.PI * v)
      const along = mix(from, to, t)
      const round = Math.min(1, ((1 - (2 * t - 1) ** 2) * (to - from)) ** 0.5 * 4.6)
      const [a, b] = [left(along), right(along)]
      const [middle, half] = [(a + b) / 2, ((b - a) / 2) * round]
      const [x, z] = outOfShoe(middle + half * across, along)
      const top = Math.max(tread, footbed(along))
      const under = Math.max(UNDERSIDE, top - mix(0.0075, SHANK, smoothstep(0, 0.02, along)))
      return [x, mix(under, top, up), z]
    },
    { around: SOLE_RIM.length, along: SOLE_ROWS, closed: true },
  ).mesh
}

/** From the sole down to the floor: share of the height, half its width, its back and its front. Metres. */
type HeelShape = readonly (readonly [up: number, half: number, back: number, front: number])[]

const SLIM: HeelShape = [
  [1, 0.0235, -0.0585, -0.002],
  [0.82, 0.0165, -0.058, -0.019],
  [0.6, 0.0115, -0.0565, -0.0295],
  [0.3, 0.0085, -0.0545, -0.0345],
  [0.05, 0.0075, -0.053, -0.0365],
  [0, 0.007, -0.0525, -0.037],
  [0, 0, -0.045, -0.044],
]

function heel(shape: HeelShape) {
  return loft(
    (u, v) => {
      const [up, half, back, front] = shape[Math.round(v * (shape.length - 1))]!
      const turn = u * 2 * Math.PI
      const square = (value: number) => Math.sign(value) * Math.abs(value) ** 0.75
      const along = mix(back, front, 0.5 + 0.5 * square(Math.cos(turn)))
      const [x, z] = outOfShoe(0.002 + half * square(Math.sin(turn)), along)
      return [x, up * (SEAT - 0.004), z]
    },
    { around: 12, along: shape.length - 1, closed: true },
  ).mesh
}

export const pumpSoles = (): Cloth => pair(sole(PUMP_SOLE))
export const slimHeels = (): Cloth => pair(heel(SLIM))

/** How high a pump's toe is, and where its rim runs behind that, by how far along it; metres. */
const PUMP_TOP = tabled(
  knots([
    [-0.08, 0.11],
    [0.02, 0.11],
    [0.05, 0.09],
    [0.08, 0.069],
    [0.11, 0.052],
    [0.15, 0.035],
    [0.19, 0.021],
    [0.22, 0.012],
  ]),
  -0.1,
  0.24,
  1e-3,
)
const PUMP_RIM = tabled(
  knots([
    [-0.08, 0.082],
    [-0.04, 0.074],
    [0, 0.059],
    [0.035, 0.046],
    [0.07, 0.039],
    [0.1, 0.036],
  ]),
  -0.1,
  0.24,
  1e-3,
)
/** Where its opening ends over her toes, and how much farther back that is at the sides; metres. */
const THROAT = { end: 0.106, round: 0.05, half: 0.038 }
/** How square it is across: 2 is an ellipse. */
const PUMP_SQUARE = 2.3

const [PUMP_INNER, PUMP_OUTER] = [PUMP_SOLE.inner, PUMP_SOLE.outer].map((side) =>
  tabled(knots(side), -0.1, 0.24, 1e-3),
) as [(along: number) => number, (along: number) => number]
/** Across a pump, from the middle of its sole. */
const offMiddle = (x: number, z: number) => x - (PUMP_INNER(z) + PUMP_OUTER(z)) / 2

/** Pumps with long, pointed toes: from before her nothing else tells heels from flat shoes. */
export const pumps = (body: BodyField): Garment => ({
  field: (x0, y, z0) => {
    const [x, z] = inShoe(x0, z0)
    const half = Math.max(0.004, (PUMP_OUTER(z) - PUMP_INNER(z)) / 2)
    const top = PUMP_TOP(z)
    const [a, b] = [Math.abs(offMiddle(x, z)) / half, Math.max(0, y) / top]
    const toe = ((a ** PUMP_SQUARE + b ** PUMP_SQUARE) ** (1 / PUMP_SQUARE) - 1) * Math.min(half, top)
    const last = smoothMax(smoothMax(toe, z - PUMP_SOLE.to + 0.003, 0.008), -0.06 - z, 0.02)
    // Never tighter than her foot, as far as that is shown.
    const foot = body.body(x0, y, z0) - 0.003 + 1.5 * Math.max(0, z - 0.092)
    return smoothMax(smoothMin(last, foot, 0.008), footbed(z) - 0.004 - y, 0.003)
  },
  box: [
    [-0.17, -0.004, -0.12],
    [0.17, 0.13, 0.25],
  ],
  cell: 0.0055,
  edges: [
    {
      away: (x0, y, z0) => {
        const [x, z] = inShoe(x0, z0)
        const aside = Math.abs(offMiddle(x, z)) / THROAT.half
        return 0.7 * smoothMin(y - PUMP_RIM(z), THROAT.end - THROAT.round * aside ** 2.4 - z, 0.012)
      },
      finish: hem(0.0035, 0.001),
      step: 1.6,
    },
  ],
  triangles: 1100,
})

/** A strap round each ankle. */
export function ankleStraps(body: BodyField): Cloth {
  const skin: Field = (x, y, z) => body.body(x, y, z) - 0.0016
  const round = Array.from({ length: 18 }, (_, i): Vec3 => {
    const turn = (i / 18) * 2 * Math.PI
    const from: Vec3 = [ankle[0], mix(0.098, 0.106, 0.5 + 0.5 * Math.cos(turn)), ankle[2]]
    const out: Vec3 = [Math.sin(turn), 0, Math.cos(turn)]
    return add(from, out, rayToSurface(skin, from, out, 0.12))
  })
  return pair(
    cord(round, { radius: () => 0.0068, sides: 5, closed: true, flat: { field: skin, share: 0.3 } }),
  )
}

const BOOT_SOLE: SoleCut = {
  inner: [
    [-0.05, -0.027],
    [-0.02, -0.032],
    [0.02, -0.032],
    [0.05, -0.036],
    [0.09, -0.0505],
    [0.13, -0.0465],
    [0.16, -0.038],
    [0.195, -0.026],
  ],
  outer: [
    [-0.05, 0.03],
    [-0.02, 0.037],
    [0.02, 0.038],
    [0.05, 0.042],
    [0.09, 0.049],
    [0.13, 0.041],
    [0.16, 0.0265],
    [0.195, 0.008],
  ],
  from: -0.067,
  to: 0.195,
  tread: 0.0095,
}
const BLOCK: HeelShape = [
  [1, 0.0305, -0.0675, -0.004],
  [0.5, 0.027, -0.066, -0.0115],
  [0.06, 0.0255, -0.064, -0.0145],
  [0, 0.0245, -0.063, -0.0155],
  [0, 0, -0.044, -0.043],
]

export const bootSoles = (): Cloth => pair(joinMeshes([sole(BOOT_SOLE), heel(BLOCK)]))

/** How high a boot's foot is, by how far along it. */
const VAMP = tabled(
  knots([
    [-0.08, 0.1],
    [-0.02, 0.1],
    [0.02, 0.096],
    [0.05, 0.08],
    [0.09, 0.059],
    [0.13, 0.043],
    [0.17, 0.031],
    [0.2, 0.025],
  ]),
  -0.1,
  0.22,
  1e-3,
)

/** Her boots' shafts end here, metres; her jeans are tucked into them. */
const SHAFT = 0.272
/** The jeans inside them. */
export const IN_BOOTS = { min: [-0.3, -0.1, -0.3], max: [0.3, SHAFT - 0.022, 0.3] }
/** Her feet inside them: the leather is slimmer at the toes. */
export const UNDER_BOOTS = { min: [-0.3, -0.1, -0.3], max: [0.3, 0.2, 0.3] }

function bootField(body: BodyField, trousers: Field): Field {
  return (x0, y, z0) => {
    const [x, z] = inShoe(x0, z0)
    const [heelAt, ball, tip]: [Vec3, Vec3, Vec3] = [
      [0.002, 0, -0.032],
      [-0.002, 0, 0.086],
      [-0.01, 0, 0.164],
    ]
    const side = smoothMin(
      capsule(x, 0, z, heelAt, ball, 0.0335, 0.0445),
      capsule(x, 0, z, ball, tip, 0.0445, 0.0255),
      0.012,
    )
    const foot = smoothMax(smoothMax(side, (y - VAMP(z)) * 0.9, 0.04), footbed(z) - 0.004 - y, 0.003)
    const leg = mix(body.leg(x0, y, z0) - 0.007, trousers(x0, y, z0) - 0.0045, smoothstep(0.13, 0.25, y))
    return smoothMin(foot, smoothMax(leg, 0.07 - y, 0.01), 0.03)
  }
}

/** Boots to the calf, with room for jeans. */
export const boots = (body: BodyField, trousers: Field): Garment => ({
  field: bootField(body, trousers),
  box: [
    [-0.2, -0.01, -0.16],
    [0.2, SHAFT + 0.05, 0.24],
  ],
  cell: 0.0075,
  edges: [
    {
      away: (x, y, z) => {
        const turn = Math.atan2(Math.abs(x) - ankle[0], z - ankle[2])
        return y - SHAFT - 0.009 * Math.cos(2 * turn)
      },
      finish: hem(0.009, 0.0012),
      step: 1.2,
    },
  ],
  triangles: 1500,
})

/** A chain round the shaft over her ankle, which a pointed foot doesn't reach. So few links, and so large, that a phone shows them. */
export function bootChain(boot: Field): Cloth {
  const corners = Array.from({ length: 25 }, (_, i): Vec3 => {
    const turn = (i / 24) * 2 * Math.PI
    return [
      ankle[0] + 0.05 * Math.sin(turn),
      0.15 - 0.012 * Math.cos(turn),
      ankle[2] + 0.004 + 0.05 * Math.cos(turn),
    ]
  })
  return pair(chain(traced(boot, corners, 0.006, 0.0045), 0.038, 0.0032, boot))
}
