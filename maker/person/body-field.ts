import { clamp, knots, mix, smoothstep, tabled } from '../forms/curve'
import { type Field, smoothMax, smoothMin } from '../forms/field'
import { capsule, ellipsoid, slice } from '../forms/solids'
import { along, cross, dot, length, normalize, sub, type Vec3 } from '../forms/vec3'
import { handField } from './hand-field'
import type { Finger, HandFrame } from './hand-joints'
import type { Landmarks } from './skeleton'

type Knots = readonly (readonly [number, number])[]

interface Solid {
  readonly centre: Vec3
  readonly radii: Vec3
  readonly blend: number
}

/**
 * A limb as seen from ahead and from the side: how far its skin lies from the line through its joints, metres. Told
 * along it: 0 is the upper joint, 1 the knee or elbow, 2 the ankle or wrist.
 */
export interface LimbShape {
  readonly outer: Knots
  readonly inner: Knots
  readonly front: Knots
  readonly back: Knots
}

type Cord = readonly [from: Vec3, to: Vec3, start: number, end: number, blend: number]

/** A body below the head: drawn silhouettes for the trunk and the limbs. Metres, her left half. */
export interface BodyShape {
  readonly marks: Landmarks
  readonly trunk: {
    readonly halfWidth: Knots
    readonly front: Knots
    readonly back: Knots
    readonly exponent: number
    readonly top: number
    readonly bottom: number
  }
  readonly solids: readonly Solid[]
  /** Its height. */
  readonly navel: number
  /** Tendons, collar bones, neck. */
  readonly cords: readonly Cord[]
  /** Flesh from breast, ribs and back to the upper arm. Not the trunk's, as cloth sees it: it hangs free there. */
  readonly armpits: readonly Cord[]
  readonly leg: LimbShape
  readonly arm: LimbShape
  readonly hand: HandFrame
  readonly fingers: readonly Finger[]
  readonly thumb: { readonly points: readonly Vec3[]; readonly radii: readonly number[] }
}

export interface BodyField {
  /** All of her below the chin. */
  readonly body: Field
  /** Trunk and neck alone: what cloth and hair rest on. Takes both sides. */
  readonly trunk: Field
  /** One leg without its foot, and one arm without its hand; her left ones, mirrored. */
  readonly leg: Field
  readonly arm: Field
}

export function bodyField(shape: BodyShape): BodyField {
  const { marks } = shape
  const halfWidth = byHeight(shape.trunk.halfWidth)
  const front = byHeight(shape.trunk.front)
  const back = byHeight(shape.trunk.back)
  const bareLeg = limb([marks.hip, marks.knee, marks.ankle], shape.leg)
  const bareArm = limb([marks.shoulder, marks.elbow, marks.wrist], shape.arm)
  const hand = handField(shape)

  const trunk: Field = (x0, y, z) => {
    const x = Math.abs(x0)
    const middle = mix(-0.016, -0.03, smoothstep(1.2, 1.42, y))
    const depth = z > middle ? front(y) - middle : middle - back(y)
    let d = slice(x, z - middle, halfWidth(y), depth, shape.trunk.exponent) * 0.9
    d = smoothMax(smoothMax(d, y - shape.trunk.top, 0.03), shape.trunk.bottom - y, 0.04)
    for (const { centre, radii, blend } of shape.solids)
      d = smoothMin(d, ellipsoid(x - centre[0], y - centre[1], z - centre[2], ...radii), blend)
    for (const [from, to, start, end, blend] of shape.cords)
      d = smoothMin(d, capsule(x, y, z, from, to, start, end), blend)
    if (z > middle && x < 0.02)
      d += 0.0045 * Math.exp(-((x / 0.0045) ** 2) - ((y - shape.navel) / 0.006) ** 2)
    // The hollow along the spine.
    if (z < middle && x < 0.05)
      d += 0.0045 * Math.exp(-((x / 0.014) ** 2)) * smoothstep(0.97, 1.06, y) * smoothstep(1.4, 1.28, y)
    return d
  }

  const [kx, ky, kz] = marks.knee
  const leg: Field = (x0, y, z) => {
    const x = Math.abs(x0)
    // The kneecap.
    return smoothMin(
      bareLeg(x, y, z),
      ellipsoid(x - kx, y - ky - 0.006, z - kz - 0.031, 0.022, 0.028, 0.0195),
      0.014,
    )
  }

  const foot = footField(marks.ankle)

  const [ex, ey, ez] = marks.elbow
  const arm: Field = (x0, y, z) => {
    const x = Math.abs(x0)
    // The elbow's bone, behind the joint: a bent arm ends in its point, and without it in a ball.
    return smoothMin(
      bareArm(x, y, z),
      ellipsoid(x - ex - 0.003, y - ey + 0.003, z - ez + 0.0185, 0.014, 0.019, 0.0165),
      0.014,
    )
  }

  const body: Field = (x0, y, z) => {
    const x = Math.abs(x0)
    let d = y > 0.8 || x < 0.04 ? trunk(x, y, z) : FAR
    if (x > 0.05 && y > 1.2)
      for (const [from, to, start, end, blend] of shape.armpits)
        d = smoothMin(d, capsule(x, y, z, from, to, start, end), blend)
    if (y < 1.08) {
      let below = y > 0.04 ? leg(x, y, z) : FAR
      if (y < 0.16) below = smoothMin(below, foot(x, y, z), 0.022)
      // The thighs never melt into each other.
      below = smoothMax(below, (0.004 - x) * 0.9, 0.01)
      d = y > 0.78 ? smoothMin(d, below, 0.046) : below
    }
    if (x > 0.09 && y < 1.5)
      d = smoothMin(
        d,
        smoothMin(arm(x, y, z), hand(x, y, z), 0.02),
        0.008 + 0.034 * smoothstep(0.235, 0.205, x),
      )
    return d
  }
  return { body, trunk, leg, arm }
}

const byHeight = (points: Knots) => tabled(knots(points), 0.8, 1.5, 5e-4)

const FAR = 1

/** How softly a limb's line bends at its middle joint, as a share of half its length. */
const SOFT_BEND = 0.15

/** A nearly straight limb through three joints, round at its ends. */
function limb([top, middle, end]: readonly [Vec3, Vec3, Vec3], shape: LimbShape): Field {
  const line = sub(end, top)
  const reach = length(line)
  const down = normalize(line)
  const front = normalize(along([0, 0, 1], down))
  const outer = cross(front, down)
  const half = dot(sub(middle, top), down)
  const bow = along(sub(middle, top), down)
  const [bowOut, bowAhead] = [dot(bow, outer), dot(bow, front)]
  const [outside, inside, ahead, behind] = [shape.outer, shape.inner, shape.front, shape.back].map((side) =>
    tabled(knots(side), 0, 2, 0.005),
  ) as [Profile, Profile, Profile, Profile]
  const cap = (t: number) => (outside(t) + inside(t) + ahead(t) + behind(t)) / 4
  const [above, below] = [cap(0), cap(2)]
  return (x, y, z) => {
    const [px, py, pz] = [x - top[0], y - top[1], z - top[2]]
    const depth = px * down[0] + py * down[1] + pz * down[2]
    const at = clamp(depth, 0, reach)
    const t = at < half ? at / half : 1 + (at - half) / (reach - half)
    const bent = 1 - (Math.hypot(t - 1, SOFT_BEND) - SOFT_BEND) / (Math.hypot(1, SOFT_BEND) - SOFT_BEND)
    const a = px * outer[0] + py * outer[1] + pz * outer[2] - bowOut * bent
    const b = px * front[0] + py * front[1] + pz * front[2] - bowAhead * bent
    const [wide, deep] = [a > 0 ? outside(t) : inside(t), b > 0 ? ahead(t) : behind(t)]
    const beyond = depth - at
    const share = Math.hypot(a / wide, b / deep, beyond / (beyond < 0 ? above : below))
    return share < 1e-6 ? -Math.min(wide, deep) : Math.hypot(a, b, beyond) * (1 - 1 / share)
  }
}

type Profile = (t: number) => number

/** From the ankle, metres: out from the middle line, up from the floor, ahead. */
const TOES: readonly (readonly [from: Vec3, to: Vec3, start: number, end: number])[] = [
  [[-0.02, 0.016, 0.13], [-0.017, 0.0125, 0.182], 0.0125, 0.0112],
  [[-0.002, 0.015, 0.134], [0, 0.0105, 0.181], 0.0092, 0.0078],
  [[0.0105, 0.014, 0.13], [0.013, 0.0098, 0.172], 0.0087, 0.0073],
  [[0.0215, 0.013, 0.123], [0.025, 0.0092, 0.161], 0.0082, 0.007],
  [[0.0315, 0.012, 0.112], [0.036, 0.0088, 0.147], 0.008, 0.0068],
]

/** Her left foot: heel, instep, ball and toes, flat on the floor but for the arch. */
function footField([ax, , az]: Vec3): Field {
  return (x0, y, z0) => {
    const [x, z] = [x0 - ax, z0 - az]
    let d = ellipsoid(x, y - 0.03, z + 0.018, 0.0245, 0.03, 0.035) // heel
    d = smoothMin(d, capsule(x, y, z, [0, 0.11, 0], [0, 0.05, 0.002], 0.027, 0.027), 0.02)
    d = smoothMin(d, capsule(x, y, z, [0, 0.125, -0.018], [0, 0.05, -0.035], 0.01, 0.0115), 0.02) // its tendon
    d = smoothMin(d, capsule(x, y, z, [-0.006, 0.06, 0.02], [-0.016, 0.027, 0.105], 0.025, 0.018), 0.024)
    d = smoothMin(d, capsule(x, y, z, [0.008, 0.048, 0.015], [0.021, 0.02, 0.095], 0.025, 0.015), 0.022)
    // Her sole's outer edge lies on the floor: without it the heel is a ball that hangs under her foot.
    d = smoothMin(d, capsule(x, y, z, [0.008, 0.021, -0.012], [0.026, 0.017, 0.09], 0.02, 0.016), 0.018)
    d = smoothMin(d, ellipsoid(x - 0.005, y - 0.02, z - 0.112, 0.041, 0.0185, 0.034), 0.014) // ball
    for (const [side, height, back] of [
      [-0.029, 0.078, -0.002],
      [0.03, 0.07, 0.004],
    ] as const)
      d = smoothMin(d, Math.hypot(x - side, y - height, z + back) - 0.0085, 0.016) // ankle bones
    d = smoothMax(d, -ellipsoid(x + 0.036, y + 0.002, z - 0.05, 0.022, 0.02, 0.042), 0.016) // arch
    let toes = FAR
    for (const [from, to, start, end] of TOES)
      toes = smoothMin(toes, capsule(x, y, z, from, to, start, end), 0.0025)
    return smoothMax(smoothMin(d, toes, 0.01), 0.0015 - y, 0.005)
  }
}
