import { knots, smoothstep, tabled } from '../../forms/curve'
import { type Field, smoothMax, smoothMin } from '../../forms/field'
import { capsule } from '../../forms/solids'
import type { Vec3 } from '../../forms/vec3'
import { hem } from '../../mesh/cut'
import { loft } from '../../mesh/loft'
import { joinMeshes } from '../../mesh/mesh'
import type { BodyField } from '../../person/body-field'
import { type Cloth, type Garment, pair } from '../../person/garment'
import { cord, traced } from '../../person/trims'
import { LANDMARKS } from '../landmarks'
import { bump } from './measures'

const { ankle } = LANDMARKS
/** The canvas begins at this height, inside the sole; metres. */
const IN_SOLE = 0.018
const TOE_OUT = 0.06 // radians

/** A shoe's own frame: x across, z along the foot, from the ankle. */
export function inShoe(x: number, z: number): readonly [number, number] {
  const across = Math.abs(x) - ankle[0]
  return [
    across * Math.cos(TOE_OUT) - z * Math.sin(TOE_OUT),
    across * Math.sin(TOE_OUT) + z * Math.cos(TOE_OUT),
  ]
}

export function outOfShoe(across: number, along: number): readonly [x: number, z: number] {
  const [c, s] = [Math.cos(TOE_OUT), Math.sin(TOE_OUT)]
  return [ankle[0] + across * c + along * s, along * c - across * s]
}

/** The foot's outline on the floor. */
function outline(x: number, z: number): number {
  const [heel, ball, toes]: [Vec3, Vec3, Vec3] = [
    [0.002, 0, -0.036],
    [-0.002, 0, 0.092],
    [-0.01, 0, 0.142],
  ]
  return smoothMin(
    capsule(x, 0, z, heel, ball, 0.035, 0.046),
    capsule(x, 0, z, ball, toes, 0.046, 0.043),
    0.012,
  )
}

const INSTEP = tabled(
  knots([
    [-0.082, 0.08],
    [-0.04, 0.088],
    [0, 0.09],
    [0.028, 0.086],
    [0.062, 0.074],
    [0.1, 0.058],
    [0.135, 0.048],
    [0.18, 0.04],
  ]),
  -0.1,
  0.2,
  1e-3,
)

/** The canvas round the foot, before anything is cut out of it. */
const upper: Field = (x0, y, z0) => {
  const [x, z] = inShoe(x0, z0)
  const side = outline(x, z) + 0.001 + Math.max(0, y - 0.026) * 0.1 - 0.002 * bump(y - 0.044, 0.018)
  return smoothMax(smoothMax(side, (y - INSTEP(z) - 0.003) * 0.9, 0.052), IN_SOLE - y, 0.004)
}

/** What canvas shoes are sewn from: it closes round the ankle and rises to a tongue in front. */
const canvas = (body: BodyField): Field => {
  const foot: Field = (x, y, z) =>
    smoothMin(upper(x, y, z), smoothMax(body.leg(x, y, z) - 0.0055, 0.05 - y, 0.01), 0.022)
  return (x0, y, z0) => {
    const [x, z] = inShoe(x0, z0)
    // The tongue stands a little proud between the laces' two rows of holes.
    const tongue = 0.0022 * smoothstep(0.021, 0.015, Math.abs(x + 0.003)) * smoothstep(0.03, 0.042, z)
    // A cap over the toes.
    const cap = 0.0016 * smoothstep(0.128, 0.131, z + 0.25 * (y - 0.03))
    return foot(x0, y, z0) + tongue * smoothstep(0.112, 0.104, z) - cap
  }
}

/** Low canvas shoes, under which trousers end. */
export function sneakers(body: BodyField): Garment {
  const shoe = canvas(body)
  return {
    // Never tighter than her foot.
    field: (x, y, z) => smoothMin(shoe(x, y, z), Math.max(body.body(x, y, z) - 0.003, IN_SOLE - y), 0.008),
    box: [
      [-0.15, -0.01, -0.12],
      [0.15, 0.13, 0.23],
    ],
    cell: 0.006,
    edges: [
      {
        away: (x, y, z0) => {
          const [, z] = inShoe(x, z0)
          return y - 0.08 - 0.014 * smoothstep(-0.035, -0.07, z) - 0.016 * smoothstep(0.005, 0.04, z)
        },
        finish: hem(0.006, 0.0016),
        step: 2,
      },
    ],
    triangles: 1500,
  }
}

/** Her feet inside them, up to below the rim: skin came out through the canvas where her toes bend. */
export const UNDER_SNEAKERS = { min: [-0.3, -0.1, -0.3], max: [0.3, 0.066, 0.3] }

/** Laces across the instep, from hole to hole. */
export function laces(body: BodyField): Cloth {
  const shoe = canvas(body)
  const rows = LACES.map((z, i) => {
    const path = Array.from({ length: 5 }, (_, k): Vec3 => {
      const [x, ahead] = outOfShoe(-0.003 + 0.0225 * (k / 2 - 1), z + (i % 2 ? 0.0015 : -0.0015) * (k - 2))
      return [x, INSTEP(z) + 0.006, ahead]
    })
    return cord(traced(shoe, path, 0.009, 0.0014), {
      radius: () => 0.0032,
      sides: 5,
      flat: { field: shoe, share: 0.5 },
    })
  })
  return pair(joinMeshes(rows))
}

/** How far ahead of the ankle each lace lies, metres. */
const LACES = [0.05, 0.064, 0.078, 0.092]

/** From the middle underneath to the upper: how far it stands out beyond the shoe, and its height. Metres. */
type SoleShape = readonly (readonly [out: number, height: number])[]

/** A rubber sole that rises round the shoe like a tray. */
const RUBBER_SOLE: SoleShape = [
  [-1, -0.002],
  [-0.002, -0.002],
  [0.0035, 0.001],
  [0.0055, 0.008],
  [0.0055, 0.024],
  [0.0035, 0.0285],
  [-0.004, 0.0285],
]

/** Shares of the way out underneath where a sole can bend: in one piece, toes that bend would come through it. */
const BENDS = [0.45, 0.66, 0.84]

/** Both soles of canvas shoes. */
export function rubberSoles(): Cloth {
  return sole(38, BENDS.length + RUBBER_SOLE.length, (x, z, ring) => {
    const [out, height] = RUBBER_SOLE[Math.max(0, ring - BENDS.length)]!
    const bend = BENDS[ring - 1]
    const reach = bend ? edge(x, z) * bend : Math.max(0, edge(x, z) + out)
    return [x * reach, height, MIDDLE + z * reach]
  })
}

/** A sole is laid in rings round this point, metres ahead of the ankle. */
const MIDDLE = 0.04

/** How far the foot's outline is from the middle, in a direction of the shoe's own frame. */
function edge(x: number, z: number): number {
  let [near, far] = [0, 0.2]
  for (let i = 0; i < 24; i++) {
    const reach = (near + far) / 2
    if (outline(x * reach, MIDDLE + z * reach) < 0) near = reach
    else far = reach
  }
  return near
}

function sole(around: number, rings: number, at: (x: number, z: number, ring: number) => Vec3): Cloth {
  const left = loft(
    (u, v) => {
      const turn = u * 2 * Math.PI
      const [x, y, z] = at(Math.sin(turn), Math.cos(turn), Math.round(v * (rings - 1)))
      const [px, pz] = outOfShoe(x, z)
      return [px, y, pz]
    },
    { around, along: rings - 1, closed: true },
  ).mesh
  return pair(left)
}
