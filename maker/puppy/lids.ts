import { clamp, curveThrough, mix, smoothstep } from '../forms/curve'
import { rayToSurface, sculpt, smoothMax } from '../forms/field'
import { cross, dot, normalize, sub, type Vec3 } from '../forms/vec3'
import { type Loft, loft } from '../mesh/loft'
import type { Mesh } from '../mesh/mesh'
import { CHANNELS, ingredients, LIDS_TIGHT } from './feelings'
import { BODY, EYE, EYE_AHEAD } from './forms'

const DEGREE = Math.PI / 180

/** Where the edges of the lids stand, in degrees up from straight ahead. */
export interface LidPose {
  readonly upper: number
  readonly lower: number
  /** 0 open, 1 shut: a shut lid lies flat over the eyeball, which flattens behind it. */
  readonly shut?: number
  /** Degrees by which the upper lid's outer end sinks and its inner end rises: sad above 0, stern below. */
  readonly sad?: number
  /** How much it bulges on its way there, in place of `SWELL`: below 0 where others take it farther the same way. */
  readonly swell?: number
}

const OPEN: LidPose = { upper: 45, lower: -43 }
const CLOSED: LidPose = { upper: -30, lower: 8, shut: 1 }
const TIGHT: LidPose = { ...CLOSED, upper: -6, sad: -12 }

/** What the lids do in each plain face shape of their eye, and what a feeling adds to those it is mixed from. */
const LID_SHAPES: ReadonlyMap<string, LidPose> = new Map([
  ['eyeBlink', CLOSED],
  ['eyeSquint', { upper: 41, lower: -25 }],
  ['eyeWide', { upper: 53, lower: -48 }],
  ['eyeLookUp', { upper: 51, lower: -40 }],
  ['eyeLookDown', { upper: 33, lower: -48 }],
  ['cheekSquint', { upper: 43, lower: -14 }],
  ['mouthSmile', { upper: 45, lower: -35 }],
  ['mouthFrown', { upper: 19, lower: -42, sad: 46, swell: 0 }],
  ['browOuterUp', { upper: 52, lower: -44 }],
  ['browDown', { upper: 38, lower: -38, sad: -30 }],
  ['noseSneer', { upper: 35, lower: -20, sad: -8 }],
  ['browInnerUp', { upper: 41, lower: -43, sad: 32, swell: -1 }],
  ['Eye.low.lid', { upper: -24, lower: -37, shut: 0.7 }],
  ['Eye.happy', { upper: 36, lower: -29 }],
  // They come beside heavy lids, and would doze off.
  ['Brow.up', { upper: 86, lower: -43 }],
  ['Brow.low', { upper: 70, lower: -43, sad: -16, swell: 0 }],
  ['Brow.sad.up', { upper: 84, lower: -43, sad: -36 }],
  ['Brow.frown', { upper: 66, lower: -43 }],
  // Its frown would make fury sleepy.
  ['Brow.angry', { upper: 52, lower: -43, sad: -4 }],
])

/** How far lids go, however many shapes a feeling is mixed from. */
const WIDEST_OPEN = { upper: 74, lower: -50 } as const
/** How far an upper lid may go in one shape at full weight: feelings are played softly, and pride beside heavy lids. */
const HIGHEST = 84

/**
 * Where the lids of one eye stand in each face shape that moves them. In a feeling the lids' angles are mixed, never
 * their offsets: those run straight, and would take a lid off the ball.
 */
export const LID_POSES = { 1: posesOf(1), [-1]: posesOf(-1) } as const

function posesOf(side: 1 | -1): ReadonlyMap<string, LidPose> {
  const half = side > 0 ? 'Left' : 'Right'
  const plain = (part: string) => LID_SHAPES.get(part.endsWith(half) ? part.slice(0, -half.length) : part)
  return new Map(
    CHANNELS.flatMap((name) => {
      const parts = Object.entries(ingredients(name)).flatMap(([part, weight]) => {
        const pose = plain(part)
        return pose ? [{ pose, weight }] : []
      })
      const mixed = (pick: (pose: LidPose) => number | undefined, open = 0) =>
        parts.reduce((sum, { pose, weight }) => sum + weight * ((pick(pose) ?? 0) - open), open)
      const [upper, lower] = [
        mixed((pose) => pose.upper, OPEN.upper),
        mixed((pose) => pose.lower, OPEN.lower),
      ]
      const pose: LidPose = {
        upper: clamp(upper, CLOSED.upper, HIGHEST),
        lower: clamp(lower, WIDEST_OPEN.lower, CLOSED.lower),
        shut: clamp(mixed(({ shut }) => shut)),
        sad: mixed(({ sad }) => sad),
        swell: plain(name)?.swell,
      }
      return parts.length ? [[name, pose] as const] : []
    }),
  )
}

/** Half the angle between the corners of the eye. */
const CORNERS = 61 * DEGREE
const WIDEST = 82 * DEGREE
/** How much lower the outer corners lie: it makes her look up at you. */
const DROOP = 4 * DEGREE

/**
 * The lid from the eyeball outwards, in rows: degrees away from its edge, and distance from the eye's centre in
 * eye radii. The first rows are the dark rim, the last ones run under the fur around the socket.
 */
const ROWS: readonly (readonly [number, number])[] = [
  [-5, 0.985],
  [-2.2, 1],
  [0, 1.012],
  [1.3, 1.036],
  [2.8, 1.05],
  [4.4, 1.052],
  [7, 1.05],
  [13, 1.048],
  [20, 1.046],
  [28, 1.044],
  [37, 1.042],
  [46, 1.042],
  [56, 1.042],
]
const EDGE_ROW = 2
/**
 * How broad the dark rim is, in degrees of the rows: like lashes, above and towards the outer corner. Even all round, it
 * would be a ring drawn about her eye.
 */
const RIM = { inner: 4.6, outer: 6.4, below: 2.4 } as const
/** The rows that a shut lid's broader rim spreads. */
const RIM_ROWS = 6
/** How much flatter than the ball a shut lid lies in its middle. */
const SHUT_FLATNESS = 0.2
/**
 * How much broader the dark rim of a shut lid is in its middle and at its corners, degrees: it is all that tells her
 * sleeping eye from afar.
 */
const LASH = { middle: 3.4, corner: -3 } as const
/**
 * A lid fills its socket as far as it has come: a shut one lies on her face as it would be without a socket, so that
 * nothing tells where it ends. Eye radii: how far over that face, and past the inner corner, where the muzzle's fur covers
 * it; and how softly the bulge of the ball rises from it.
 */
const FACE = { over: 0.03, under: -0.06, softness: 0.3, reach: 1.5 } as const
/** The upper lid laps over the lower as they shut: brows and cheeks that move them would break the line between them. */
const LAP = { upper: 0.08, lower: -0.12 } as const
/** How much a lid that stays open bulges on its way: 2 would keep it clear of the ball all along. */
const SWELL = 0.8
const SKIN_FROM = 8 // degrees from the edge at which a lid stops sliding and starts stretching
const ROOT = 104 * DEGREE

/** One lid: its sheet, its offsets in every face shape, and where it is dark. */
export interface Lid {
  /** The eyeball's. */
  readonly centre: Vec3
  readonly loft: Loft
  readonly shapes: ReadonlyMap<string, Float64Array>
  /** Its offsets when most of it shows: an upper lid's in a blink, a lower one's over a raised cheek. */
  readonly shown: Float64Array
  /** It laid flat as it is then, in one piece. */
  readonly unrolled: Mesh
  /** How far inside the dark rim each vertex lies, in degrees around the eye; outside it negative. */
  readonly rim: readonly number[]
  /** How far each vertex lies from the lid's edge, in degrees around the eye. */
  readonly away: readonly number[]
}

/** Her four lids: strips on a ball a little larger than the eyeball, turning about the line between its corners. */
export const lids = (): Lid[] =>
  [1, -1].flatMap((side) => [true, false].map((upper) => makeLid(side as 1 | -1, upper)))

function makeLid(side: 1 | -1, upper: boolean): Lid {
  const point = (u: number, v: number, pose: LidPose) => lidPoint(side, upper, u, v, pose)
  const sheet = loft((u, v) => point(u, v, OPEN), {
    around: 32,
    along: ROWS.length - 1,
    behind: eyeCentre(side),
  })
  const name = side > 0 ? 'Left' : 'Right'
  const offsets = (from: LidPose, to: LidPose) =>
    Float64Array.from(sheet.places.flatMap(([u, v]) => [...sub(point(u, v, to), point(u, v, from))]))
  const shapes = new Map([...LID_POSES[side]].map(([shape, pose]) => [shape, offsets(OPEN, pose)] as const))
  shapes.set(LIDS_TIGHT, offsets(CLOSED, TIGHT))
  const away = sheet.places.map(([, v]) => ROWS[Math.round(v * (ROWS.length - 1))][0])
  const rim = sheet.places.map(([u], i) => {
    const across = (u * 2 - 1) * WIDEST
    const broad = upper ? mix(RIM.inner, RIM.outer, smoothstep(-CORNERS, CORNERS, across * side)) : RIM.below
    return mix(broad, away[0], pastCorner(across)) - away[i]
  })
  const showing = (upper ? 'eyeBlink' : 'cheekSquint') + name
  const shown = shapes.get(showing)!
  const unrolled = sheet.places.flatMap(([u, v]) => {
    const { across, up } = seenFromEye(side, point(u, v, LID_POSES[side].get(showing)!))
    return [across * EYE.radius, up * Math.cos(across) * EYE.radius, 0]
  })
  const flat = { positions: Float64Array.from(unrolled), triangles: sheet.mesh.triangles }
  return { centre: eyeCentre(side), loft: sheet, shapes, shown, unrolled: flat, rim, away }
}

const eyeCentre = (side: number): Vec3 => [EYE.centre[0] * side, EYE.centre[1], EYE.centre[2]]

const pastCorner = (angle: number) => smoothstep(CORNERS * 0.97, CORNERS * 1.07, Math.abs(angle))

function lidPoint(side: 1 | -1, upper: boolean, u: number, v: number, pose: LidPose): Vec3 {
  const across = (u * 2 - 1) * WIDEST
  const { up, radii } = lidRow(upper, across * side, Math.round(v * (ROWS.length - 1)), pose)
  return onEye(side, across, up, EYE.radius * radii)
}

/** One row of a lid in a cut through the eye: its angle up from straight ahead and its distance in eye radii. */
function lidRow(upper: boolean, across: number, row: number, pose: LidPose): { up: number; radii: number } {
  const [, radii] = ROWS[row]
  const up = lidAngle(upper, across, row, pose)
  // On the straight way there a lid would cut into the ball: it bulges as much as it takes half-way.
  const way = (1 - (pose.shut ?? 0)) * (up - lidAngle(upper, across, row, OPEN))
  const stands = (pose.swell ?? SWELL) * (1 - Math.cos(way / 2))
  const alone =
    mix(radii, upper ? 1.05 : 1.046, pastCorner(across)) * (1 - flattens(across, up, pose) + stands)
  const laps =
    (pose.shut ?? 0) *
    (upper ? LAP.upper : LAP.lower) *
    smoothstep(36, 10, ROWS[row][0]) *
    (1 - pastCorner(across))
  return { up, radii: alone + fills(upper, across, up, alone, pose) + laps }
}

/** How much farther from the eye than by itself a lid lies where it fills its socket, eye radii. */
function fills(upper: boolean, across: number, up: number, radii: number, pose: LidPose): number {
  const edge = upper ? 'upper' : 'lower'
  const come = clamp((pose[edge] - OPEN[edge]) / (CLOSED[edge] - OPEN[edge]))
  const over = across < 0 ? mix(FACE.over, FACE.under, pastCorner(across)) : FACE.over
  return come && come * (smoothMax(radii, faceAt(across, up) + over, FACE.softness) - radii)
}

/** How much nearer to the eye than an open one a shut lid lies over the ball, as a share. */
const flattens = (across: number, up: number, { shut = 0 }: LidPose): number =>
  shut * SHUT_FLATNESS * Math.exp(-((up / (40 * DEGREE)) ** 2)) * Math.cos(across) ** 2

const WITHOUT_SOCKETS = sculpt(
  BODY.map((group) => ({ ...group, forms: group.forms.filter(({ name }) => !name.startsWith('socket')) })),
).field
const FACE_STEP = 6 * DEGREE
const faceTable = new Map<string, number>()

/** How far from the eye's centre her face would lie without a socket, eye radii; `across` is above 0 towards the outer corner. */
function faceAt(across: number, up: number): number {
  const [column, row] = [across / FACE_STEP, up / FACE_STEP]
  const [left, low] = [Math.floor(column), Math.floor(row)]
  const at = (i: number, j: number): number => {
    const key = `${i} ${j}`
    let radii = faceTable.get(key)
    if (radii === undefined) {
      const way = sub(onEye(1, i * FACE_STEP, j * FACE_STEP, 1), EYE.centre)
      const reach = FACE.reach * EYE.radius
      radii = rayToSurface(WITHOUT_SOCKETS, EYE.centre, way, reach) / EYE.radius
      faceTable.set(key, radii)
    }
    return radii
  }
  const along = (j: number) => mix(at(left, j), at(left + 1, j), column - left)
  return mix(along(low), along(low + 1), row - low)
}

/** The angle of one row of a lid, up from straight ahead. */
function lidAngle(upper: boolean, across: number, row: number, pose: LidPose): number {
  const [from] = ROWS[row]
  const lash = mix(LASH.middle, LASH.corner, smoothstep(0.5, 1, Math.abs(across) / CORNERS))
  const away = from + (upper ? (pose.shut ?? 0) * lash * clamp(from / ROWS[RIM_ROWS - 1][0]) : 0)
  const way = upper ? 1 : -1
  const edge = lidEdge(upper, across, pose)
  if (away <= SKIN_FROM + 2) return edge + way * away * DEGREE
  return mix(edge + way * SKIN_FROM * DEGREE, way * ROOT, (away - SKIN_FROM) / 48)
}

/**
 * How much of its slant a sad lid's outer end sinks by: it runs straight down to the corner then. Any lower, it would
 * hook up again before it, which looks cross from her side.
 */
const SINKS = 0.35

/** The edge of a lid; `across` is above 0 towards the outer corner, on either eye. */
function lidEdge(upper: boolean, across: number, pose: LidPose): number {
  const t = clamp(Math.abs(across) / CORNERS)
  const almond = clamp(1 - t * t) ** 0.52
  const overlap = upper ? 3 * DEGREE * smoothstep(CORNERS, CORNERS * 1.12, Math.abs(across)) : 0
  const { sad = 0 } = pose
  // Less towards the corners, or it would cross the lower lid there.
  const slants = sad > 0 && across > 0 ? SINKS : 1 - 0.85 * smoothstep(0.4, 1, t)
  const slant = upper ? sad * Math.sin(across) * slants : 0
  return -DROOP * Math.sin(across) - overlap + ((upper ? pose.upper : pose.lower) - slant) * DEGREE * almond
}

/** Whether the lids close over the eyeball in a pose, from above or from below. */
const closes = ({ upper, lower }: LidPose): boolean => upper < OPEN.upper || lower > OPEN.lower

/**
 * How far the eyeball gives way at a point of itself in a pose of the lids, as a share of its radius. A lid's vertices
 * move in straight lines, which cut through a ball: at every stage of a blink the ball must lie behind them.
 */
export function flattening(pose: LidPose, across: number, up: number): number {
  if (!closes(pose)) return 0
  const column = Math.round(clamp(across / WIDEST, -1, 1) * COLUMNS)
  const columns = flatteningTable.get(pose) ?? []
  flatteningTable.set(pose, columns)
  columns[column + COLUMNS] ??= flatteningAlong((column / COLUMNS) * WIDEST, pose)
  return curveThrough(columns[column + COLUMNS], (up / DEGREE + LOWEST) / (2 * LOWEST))
}

const COLUMNS = 16
const LOWEST = 110 // degrees
const ANGLE_STEP = 4
/**
 * How far from the eye's centre the inside of a lid must stay, eye radii. A shut one moves farthest; more than lids have
 * at rest would dent the ball in every smile, through the lights on it.
 */
const CLEAR = { shut: 1.03, open: 1.005 } as const
const flatteningTable = new Map<LidPose, number[][]>()

/** The flattening from far below to far above, in one upright cut through the eye. */
function flatteningAlong(across: number, closed: LidPose): number[] {
  const needed: number[] = new Array((2 * LOWEST) / ANGLE_STEP + 1).fill(0)
  const clear = closed.shut ? CLEAR.shut : CLEAR.open
  // They may blink from wide open.
  const start = closed.shut === 1 ? WIDEST_OPEN : OPEN
  for (const upper of [true, false])
    for (let weight = 0.1; weight <= 1; weight += 0.05) {
      const rows = ROWS.map((_, row) => {
        const [from, to] = [lidRow(upper, across, row, start), lidRow(upper, across, row, closed)]
        const part = (axis: (angle: number) => number) =>
          mix(from.radii * axis(from.up), to.radii * axis(to.up), weight)
        return [part(Math.cos), part(Math.sin)] as const
      }).slice(EDGE_ROW)
      rows.slice(1).forEach((end, i) => {
        for (let t = 0; t < 1; t += 0.25) {
          const [ahead, above] = [mix(rows[i][0], end[0], t), mix(rows[i][1], end[1], t)]
          const step = Math.round((Math.atan2(above, ahead) / DEGREE + LOWEST) / ANGLE_STEP)
          if (step < 0 || step >= needed.length) continue
          needed[step] = Math.max(needed[step], (clear - Math.hypot(ahead, above)) / weight)
        }
      })
    }
  // A little wider than needed, so that the ball stays smooth and clear of the lid's inside.
  return needed.map((_, i) => {
    const around = [-2, -1, 0, 1, 2].map((k) => needed[clamp(i + k, 0, needed.length - 1)])
    return 0.5 * Math.max(...around) + (0.5 * around.reduce((a, b) => a + b)) / around.length
  })
}

/** A point by its angles on a ball around the eye: across to her left, up from straight ahead. */
function onEye(side: 1 | -1, across: number, up: number, radius: number): Vec3 {
  const { ahead, right, above } = eyeAxes(side)
  const [s, c] = [Math.sin(across), Math.cos(across)]
  const centre = eyeCentre(side)
  return [0, 1, 2].map(
    (k) => centre[k] + radius * (right[k] * s + c * (Math.cos(up) * ahead[k] + Math.sin(up) * above[k])),
  ) as unknown as Vec3
}

/** The angles and distance of a point seen from the eye's centre: the inverse of `onEye`. */
export function seenFromEye(side: 1 | -1, point: Vec3): { across: number; up: number; radius: number } {
  const { ahead, right, above } = eyeAxes(side)
  const from = sub(point, eyeCentre(side))
  const radius = Math.hypot(...from)
  return {
    across: Math.asin(clamp(dot(from, right) / radius, -1, 1)),
    up: Math.atan2(dot(from, above), dot(from, ahead)),
    radius,
  }
}

function eyeAxes(side: 1 | -1) {
  const ahead: Vec3 = [EYE_AHEAD[0] * side, EYE_AHEAD[1], EYE_AHEAD[2]]
  const right = normalize(cross([0, 1, 0], ahead))
  return { ahead, right, above: cross(ahead, right) }
}

/** How far a straight way over the eyeball cuts into it half-way, as a share of its radius. */
export const cutsIn = (way: Vec3): number => dot(way, way) / (8 * EYE.radius ** 2)
