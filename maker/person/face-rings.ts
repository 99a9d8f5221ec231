import { clamp, knots, mix, smoothstep } from '../forms/curve'
import { smoothMax } from '../forms/field'
import type { Vec3 } from '../forms/vec3'
import type { HeadField, LidArc } from './head-field'

/*
 * The skin round the eyes and the mouth is laid out in rings by formula, so that lids and lips have clean
 * borders and a face shape can say exactly where each of their points goes. Head millimetres throughout;
 * `column` runs round a ring, `row` outwards from the opening.
 */

/** Points along one lid, from corner to corner; a ring is the upper lid out and the lower one back. */
export const LID_POINTS = 34
/** How far each row of an eye's ring lies from the lid's margin. */
export const EYE_ROWS = [0, 0.45, 1, 1.7, 2.5, 3.3, 4.2, 5.2, 6.4, 7.6, 9] as const
/** Points along one half lip; a half ring is the upper lip out to the corner and the lower one back. */
export const LIP_POINTS = 18
/** Each row of the mouth's ring: 0 is the parting, 1 the border of the red. */
export const MOUTH_ROWS = [0, 0.1, 0.24, 0.42, 0.62, 0.82, 0.94, 1, 1.08, 1.25, 1.55, 2] as const

/** How lids stand: the share they are closed, and their heights in place of the authored ones. */
export interface LidPose {
  readonly closed?: number
  readonly upper?: number
  /** Below 0 the lower lid is an arch, as a wide smile makes it. */
  readonly lower?: number
  /** How far the upper lid sinks at its inner half and rises at its outer one: fierce above 0, sorry below. */
  readonly slant?: number
}

/** Along a lid from the inner corner (0) to the outer (1); points gather in the corners. */
export function lidShare(column: number): number {
  const t = (column <= LID_POINTS ? column : 2 * LID_POINTS - column) / LID_POINTS
  return mix(t, (1 - Math.cos(Math.PI * t)) / 2, 0.55)
}

/** Along a half lip from the middle (0) to the corner (1). */
export function lipShare(column: number): number {
  const t = (column <= LIP_POINTS ? column : 2 * LIP_POINTS - column) / LIP_POINTS
  return mix(t, Math.sin((Math.PI / 2) * t), 0.45)
}

export const isUpperLid = (column: number): boolean => column <= LID_POINTS
export const isUpperLip = (column: number): boolean => column <= LIP_POINTS

/**
 * Where a closed eye's margins are, as shares of the open eye's height above the lower one. The upper lid goes on
 * over the lower: shapes are mixed by weight, and so the eye is shut before the last of it.
 */
const SHUT = { upper: 0.18, lower: 0.6 }
/**
 * How far apart overlapping lids lie, millimetres. In its middle the upper one lies farther out: half-way down, its
 * straight way over the ball would take it in behind the lower lid that a laugh has lifted.
 */
const LID_OVERLAP = { over: 0.85, middle: 0.95, under: 2 }
/**
 * How much farther apart they lie beside the nose, each way: there the skin under the lower one stands out, and would
 * cover the upper one. Millimetres.
 */
const NOSE_SIDE = 2

/**
 * The skin under a shut eye sinks in, most so far below the lid's margin: a laugh lifts it, and it would cover her
 * lashes. Millimetres.
 */
const UNDER_SHUT = { below: 4.5, reach: 2.5, depth: 2.3 }

export class FaceRings {
  readonly #head: HeadField
  readonly #parting: (x: number) => number
  readonly #upperBorder: (x: number) => number
  readonly #lowerBorder: (x: number) => number
  readonly #face: (x: number, y: number) => number

  constructor(head: HeadField) {
    this.#head = head
    const { mouth } = head.shape
    const squeezed = (points: (typeof mouth)['parting']) => {
      const curve = knots(points)
      return (x: number) => head.squeeze(curve(x))
    }
    this.#parting = squeezed(mouth.parting)
    this.#upperBorder = squeezed(mouth.upperBorder)
    this.#lowerBorder = squeezed(mouth.lowerBorder)
    this.#face = heightMap((x, y) => head.frontAt(x, y, head.withoutLids), head.shape.eye.centre)
  }

  /** Height at which the lips meet. */
  parting(x: number): number {
    return this.#parting(Math.min(Math.abs(x), this.#head.shape.mouth.halfWidth))
  }

  /** A lid's margin seen from the eye's centre, in its plane. */
  margin(share: number, upper: boolean, pose: LidPose = {}): readonly [number, number] {
    const { corners, upper: top, lower: bottom } = this.#head.shape.eye
    const [inner, outer] = corners
    const x = mix(inner[0], outer[0], share)
    const line = mix(inner[1], outer[1], share)
    const lean = (pose.slant ?? 0) * Math.sin(2 * Math.PI * share)
    const high = line + arc(top, share, pose.upper) - lean
    const low = line - arc(bottom, share, pose.lower)
    const closed = pose.closed ?? 0
    const shut = upper ? SHUT.upper : mix(SHUT.upper, SHUT.lower, besideCorners(share))
    return [x, upper ? mix(high, mix(low, high, shut), closed) : mix(low, high, shut * closed)]
  }

  /** How far from the eye's centre a lid's margin lies. */
  lidBall(share: number, upper: boolean, closed = 0): number {
    const { radius, lid } = this.#head.shape.eye
    const { over, middle, under } = LID_OVERLAP
    const overlap = upper ? over + middle * Math.sin(Math.PI * share) ** 2 + besideNose(share) : -under
    return radius + lid + closed * overlap * besideCorners(share)
  }

  /** A point of the ring round her left eye. Moved lids take the skin along, less and less to the outer row. */
  eye(column: number, row: number, pose: LidPose = {}): Vec3 {
    const { eye } = this.#head.shape
    const upper = isUpperLid(column)
    const share = lidShare(column)
    const narrow = mix(1, 0.62, smoothstep(0.35, 0.02, share)) * mix(1, 0.7, smoothstep(0.75, 1, share))
    const away = EYE_ROWS[row]! * narrow
    const outwards = direction(share, upper)
    const rest = this.margin(share, upper)
    const moved = this.margin(share, upper, pose)
    const follow = 1 - smoothstep(0, EYE_ROWS.at(-1)!, EYE_ROWS[row]!)
    const u = rest[0] + outwards[0] * away + (moved[0] - rest[0]) * follow
    const v = rest[1] + outwards[1] * away + (moved[1] - rest[1]) * follow
    const [x, y] = [eye.centre[0] + u, eye.centre[1] + v]

    // The margin lies on the lid's ball; the skin leaves it softly for the face around.
    const closed = pose.closed ?? 0
    const ball = this.lidBall(share, upper, closed)
    const onBall = eye.centre[2] + Math.sqrt(Math.max(0, ball * ball - u * u - v * v))
    const marginZ = eye.centre[2] + Math.sqrt(Math.max(9, ball * ball - moved[0] ** 2 - moved[1] ** 2))
    const lid = Math.max(onBall, marginZ - 0.5 * away - 0.28 * away * away)
    const face = this.#face(x, y)
    const corner = Math.abs(2 * share - 1) ** 2
    // Beside the nose the corner lies deep: with a shorter way out of it, it ends in a shelf.
    const wayOut = mix(7, share < 0.5 ? 8 : 4.2, corner)
    const leave = smoothstep(0, wayOut * Math.max(0.6, narrow), away)
    let z = mix(lid, smoothMax(face, onBall, 5), leave)

    // The fold above the upper lid, which a closing eye pulls flat; a faint pouch under the lower one.
    const middle = Math.sin(Math.PI * clamp(share)) ** 1.4
    if (upper) {
      z -= 0.75 * middle * Math.exp(-(((away - 3.3) / 0.65) ** 2)) * (1 - 0.75 * closed)
      z += 0.75 * middle * Math.exp(-(((away - 5) / 1.3) ** 2)) * (1 - 0.8 * closed)
    } else {
      z -= 0.15 * middle * Math.exp(-(((away - 4.6) / 1.1) ** 2))
      z += 0.25 * middle * Math.exp(-(((away - 2.2) / 1.2) ** 2))
      z -= closed * follow * besideNose(share)
      z -=
        closed * UNDER_SHUT.depth * middle * Math.exp(-(((away - UNDER_SHUT.below) / UNDER_SHUT.reach) ** 2))
    }
    return [x, y, z]
  }

  /** The lid's edge: from the margin down to the eyeball (0) and behind it (1). */
  lidEdge(column: number, depth: 0 | 1, pose: LidPose = {}): Vec3 {
    const { eye } = this.#head.shape
    const margin = this.eye(column, 0, pose)
    const from = margin.map((v, i) => v - eye.centre[i]!)
    const reach = (depth ? eye.radius - 1.6 : eye.radius + 0.12) / Math.hypot(...from)
    const [x, y, z] = from.map((v, i) => eye.centre[i]! + v * reach) as [number, number, number]
    const upper = isUpperLid(column)
    const turn = depth ? 1.2 : upper ? -0.15 : -0.28
    return [x, y + (upper ? turn : -turn), z]
  }

  /** A point of the half ring round her left half of the mouth. */
  mouth(column: number, row: number): Vec3 {
    const { mouth } = this.#head.shape
    const upper = isUpperLip(column)
    const share = lipShare(column)
    const s = MOUTH_ROWS[row]!
    const red = Math.min(s, 1)
    const beyond = Math.max(0, s - 1) * 6.5
    const x0 = share * mouth.halfWidth
    const line = this.#parting(x0)
    const border = upper ? this.#upperBorder(x0) : this.#lowerBorder(x0)
    const sign = upper ? 1 : -1
    const x = column === 0 || column === 2 * LIP_POINTS ? 0 : x0 + (red * 1.3 + beyond * 0.9) * share ** 3
    const y = line + (border - line) * red + sign * beyond * Math.sqrt(Math.max(0, 1 - share * share)) ** 0.8

    const profile = (upper ? UPPER_PROFILE : LOWER_PROFILE)(s)
    const full = mouth.fullness[upper ? 0 : 1] * Math.max(0, 1 - share ** 2.6) ** 0.8 + 0.25
    const rise = profile * full
    let z = this.#head.frontAt(x, y, this.#head.withoutLids)
    z += rise - mouth.groove * (1 - smoothstep(0, 0.5, s)) * (1 - 0.35 * share)
    if (upper) z += 0.5 * Math.exp(-((share / 0.16) ** 2)) * Math.exp(-(((s - 0.3) / 0.3) ** 2))
    return [x, y + (upper ? -0.25 : 0.15) * rise * Math.exp(-(((s - 0.35) / 0.3) ** 2)), z]
  }

  /** The inside of the mouth, deeper with each row (from 0). `parting` is the lip's point at that column. */
  pocket(column: number, row: number, parting: Vec3): Vec3 {
    const { away, back, wide } = POCKET_ROWS[row]!
    const t = (isUpperLip(column) ? column : 2 * LIP_POINTS - column) / LIP_POINTS
    const open = Math.sqrt(Math.max(0, 1 - t ** 4))
    // The cheeks fall back as they widen, and their lining with them.
    const cheek = 1.3 * (wide - 1) * this.#head.shape.mouth.halfWidth * t * t
    return [
      parting[0] * wide,
      parting[1] + (isUpperLip(column) ? 1 : -LOW_FLOOR) * away * open,
      parting[2] - back - cheek,
    ]
  }
}

/** The mouth's lining: away from the parting, back from it, and how much wider than the lips: teeth stand within. */
export const POCKET_ROWS = [
  { away: 0.9, back: 1.6, wide: 1 },
  { away: 3.2, back: 3.2, wide: 1.04 },
  { away: 8.5, back: 3.8, wide: 1.14 },
  { away: 13, back: 9, wide: 1.5 },
  { away: 15.5, back: 20, wide: 1.55 },
  { away: 11, back: 31, wide: 1.3 },
  { away: 4, back: 36, wide: 0.75 },
] as const

/** How much less the lining goes down than up: under the lower teeth comes the jaw. */
const LOW_FLOOR = 0.8

const UPPER_PROFILE = knots([
  [0, 0],
  [0.1, 0.5],
  [0.24, 0.86],
  [0.42, 1],
  [0.62, 0.9],
  [0.82, 0.66],
  [0.94, 0.48],
  [1, 0.44],
  [1.08, 0.34],
  [1.25, 0.15],
  [1.55, 0.03],
  [2, 0],
])
const LOWER_PROFILE = knots([
  [0, 0],
  [0.1, 0.5],
  [0.24, 0.85],
  [0.42, 1],
  [0.62, 0.95],
  [0.82, 0.7],
  [0.94, 0.47],
  [1, 0.36],
  [1.08, 0.24],
  [1.25, 0.08],
  [1.55, 0],
  [2, 0],
])

function arc({ height, peak, fullness }: LidArc, share: number, instead?: number): number {
  return (instead ?? height) * Math.max(0, Math.sin(Math.PI * share ** peak)) ** fullness
}

/** Away from the eye in its plane. */
function direction(share: number, upper: boolean): readonly [number, number] {
  const across = (2 * share - 1) * 0.9
  const up = Math.sqrt(Math.max(0, 1 - (2 * share - 1) ** 2)) * (upper ? 1 : -1)
  const size = Math.hypot(across, up)
  return [across / size, up / size]
}

/** The face's depth round the eye, read off a fine net: every face shape with lids asks for it anew. */
function heightMap(
  depth: (x: number, y: number) => number,
  [cx, cy]: Vec3,
): (x: number, y: number) => number {
  const [reach, step] = [36, 0.5]
  const side = (2 * reach) / step + 1
  const net = Float64Array.from({ length: side * side }, (_, i) =>
    depth(cx - reach + (i % side) * step, cy - reach + Math.floor(i / side) * step),
  )
  return (x, y) => {
    const [u, v] = [(x - cx + reach) / step, (y - cy + reach) / step]
    const [i, j] = [Math.floor(u), Math.floor(v)]
    const at = i + j * side
    return mix(mix(net[at]!, net[at + 1]!, u - i), mix(net[at + side]!, net[at + side + 1]!, u - i), v - j)
  }
}

/** 0 in the corners of an eye, where its lids are one. */
const besideCorners = (share: number) => smoothstep(0, 0.14, share) * smoothstep(1, 0.9, share)

const besideNose = (share: number) => NOSE_SIDE * smoothstep(0, 0.14, share) * smoothstep(0.5, 0.3, share)
