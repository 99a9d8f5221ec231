import { knots, mix, smoothstep, tabled } from '../../forms/curve'
import { type Field, rayToSurface, smoothMax, smoothMin } from '../../forms/field'
import { capsule } from '../../forms/solids'
import { add, type Vec3 } from '../../forms/vec3'
import { type BandOptions, hem } from '../../mesh/cut'
import { loft } from '../../mesh/loft'
import { joinMeshes } from '../../mesh/mesh'
import type { BodyField } from '../../person/body-field'
import { type Cloth, type Garment, pair } from '../../person/garment'
import { chain, cord, traced } from '../../person/trims'
import { LANDMARKS } from '../landmarks'
import { bump } from './measures'

const { ankle } = LANDMARKS
/** The leather begins at this height, inside the sole; metres. */
const IN_SOLE = 0.018
const TOE_OUT = 0.06 // radians

/** A shoe's own frame: x across, z along the foot, from the ankle. */
function inShoe(x: number, z: number): readonly [number, number] {
  const across = Math.abs(x) - ankle[0]
  return [
    across * Math.cos(TOE_OUT) - z * Math.sin(TOE_OUT),
    across * Math.sin(TOE_OUT) + z * Math.cos(TOE_OUT),
  ]
}

function outOfShoe(across: number, along: number): readonly [x: number, z: number] {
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

/** The leather round the foot, before anything is cut out of it; `begins` is its height at a place along the shoe. */
const leather =
  (begins: (along: number) => number): Field =>
  (x0, y, z0) => {
    const [x, z] = inShoe(x0, z0)
    const side = outline(x, z) + 0.001 + Math.max(0, y - 0.026) * 0.1 - 0.002 * bump(y - 0.044, 0.018)
    return smoothMax(smoothMax(side, (y - INSTEP(z) - 0.003) * 0.9, 0.052), begins(z) - y, 0.004)
  }

const inSole = () => IN_SOLE
const upper = leather(inSole)

/** Over a heel the leather comes down to a thin sole at the toes, and leaves the hollow of the foot free. */
const overHeel = (along: number) =>
  0.0075 + 0.011 * smoothstep(0.085, 0.035, along) + 0.014 * smoothstep(0, -0.03, along)
const heeledUpper = leather(overHeel)

interface Leather {
  readonly field?: Field
  readonly begins?: (along: number) => number
  /** How high the shoe may reach, metres. */
  readonly top?: number
}

/** A shoe cut from the leather: it ends where `away`, in the shoe's own frame, rises above 0. */
function shoe(
  body: BodyField,
  away: Field,
  finish: BandOptions,
  triangles: number,
  { field = upper, begins = inSole, top = 0.13 }: Leather = {},
): Garment {
  return {
    // Never tighter than her foot.
    field: (x, y, z) => smoothMin(field(x, y, z), Math.max(body.body(x, y, z) - 0.003, begins(z) - y), 0.008),
    box: [
      [-0.15, -0.01, -0.12],
      [0.15, top, 0.23],
    ],
    cell: 0.006,
    edges: [
      {
        away: (x0, y, z0) => {
          const [x, z] = inShoe(x0, z0)
          return away(x, y, z)
        },
        finish,
        step: 2,
      },
    ],
    triangles,
  }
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
export const sneakers = (body: BodyField): Garment =>
  shoe(
    body,
    (_x, y, z) => y - 0.08 - 0.014 * smoothstep(-0.035, -0.07, z) - 0.016 * smoothstep(0.005, 0.04, z),
    hem(0.006, 0.0016),
    1500,
    { field: canvas(body) },
  )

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

/** A low-cut shoe that two straps hold. */
export const strapShoes = (body: BodyField): Garment =>
  shoe(
    body,
    (_x, y, z) => {
      const throat = 0.098 - z
      const rim = y - 0.042 - 0.024 * smoothstep(-0.02, -0.07, z) - 0.008 * smoothstep(0.05, 0.1, z)
      return Math.min(throat, rim)
    },
    hem(0.004, 0.0012),
    1200,
    { field: heeledUpper, begins: overHeel },
  )

/** Ankle boots, close enough for trousers to fall over them. */
export function boots(body: BodyField): Garment {
  const field: Field = (x, y, z) =>
    smoothMin(heeledUpper(x, y, z), smoothMax(body.leg(x, y, z) - 0.0045, 0.05 - y, 0.01), 0.024)
  return shoe(body, (_x, y) => y - 0.15, hem(0.008, 0.0012), 850, { field, begins: overHeel, top: 0.18 })
}

/** What holds the sandals and the strap shoes: flat straps round the ankle and over the instep. */
export function straps(body: BodyField, places: readonly StrapPlace[]): Cloth {
  const skin: Field = (x, y, z) => body.body(x, y, z) - 0.002
  const left = places.map(({ front, back, width }) => {
    const path = Array.from({ length: STRAP_POINTS }, (_, i): Vec3 => {
      const turn = (i / STRAP_POINTS) * 2 * Math.PI
      const from: Vec3 = [ankle[0], mix(back, front, 0.5 + 0.5 * Math.cos(turn)), ankle[2]]
      const out: Vec3 = [Math.sin(turn), 0, Math.cos(turn)]
      return add(from, out, rayToSurface(skin, from, out, 0.12))
    })
    return cord(path, { radius: () => width / 2, sides: 5, closed: true, flat: { field: skin, share: 0.28 } })
  })
  return pair(joinMeshes(left))
}

const STRAP_POINTS = 18

export interface StrapPlace {
  /** Its height ahead of the ankle and behind it, metres. */
  readonly front: number
  readonly back: number
  readonly width: number
}

/** The chain over a boot's instep. */
export function bootChain(boot: Field): Cloth {
  const corners = Array.from({ length: 15 }, (_, i): Vec3 => {
    const turn = (i / 14 - 0.5) * 3.4
    const [x, z] = outOfShoe(0.05 * Math.sin(turn), 0.012 + 0.07 * Math.cos(turn))
    return [x, 0.066 + 0.014 * Math.cos(turn), z]
  })
  return pair(chain(traced(boot, corners, 0.008, 0.0065), 0.031, 0.0023, boot))
}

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
  return sole(27, BENDS.length + RUBBER_SOLE.length, (x, z, ring) => {
    const [out, height] = RUBBER_SOLE[Math.max(0, ring - BENDS.length)]!
    const bend = BENDS[ring - 1]
    const reach = bend ? edge(x, z) * bend : Math.max(0, edge(x, z) + out)
    return [x * reach, height, MIDDLE + z * reach]
  })
}

/**
 * Soles with a block under the heel. Her foot stands flat in them, since every stance was made for a flat foot: what
 * looks raised is the leather's edge, and the hollow of her foot leaves room for that under the shoe. Where her foot is
 * full, the sole bulges with it.
 */
export function heeledSoles({ body }: BodyField): Cloth {
  return sole(38, HEEL_RINGS.length, (x, z, ring) => {
    const [share, out, height] = HEEL_RINGS[ring]!
    const reach = Math.max(0, edge(x, z) * share + out)
    const along = MIDDLE + z * reach
    const under = 0.0145 * smoothstep(-0.01, 0.001, along) * smoothstep(0.085, 0.03, along)
    const top = mix(0.0115, 0.037, smoothstep(0.1, -0.02, along))
    // The block is narrower where it meets the floor.
    const worn = 0.01 * smoothstep(0.01, -0.04, along) * share * (1 - height) ** 1.5
    const [across, ahead] = [x * (reach - worn), MIDDLE + z * (reach - worn)]
    const [px, pz] = outOfShoe(across, ahead)
    let y = mix(under, top, height)
    if (height === 0) for (let i = 0; i < 12; i++) y -= Math.max(0, SOLE_LEATHER - body(px, y, pz))
    return [across, Math.max(0, y), ahead]
  })
}

/** Between her skin and the ground, metres. */
const SOLE_LEATHER = 0.003

/** From the middle underneath to the upper: share of the way to the shoe's edge, metres beyond, share of the height. */
const HEEL_RINGS: readonly Vec3[] = [
  [0, 0, 0],
  [0.34, 0, 0],
  [0.45, 0, 0],
  [0.66, 0, 0],
  [0.84, 0, 0],
  [1, 0, 0],
  [1, 0.004, 0.25],
  [1, 0.0045, 0.75],
  [1, 0.002, 1],
  [1, -0.006, 1],
]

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
