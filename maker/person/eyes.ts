import { clamp, curveThrough, mix, smoothstep } from '../forms/curve'
import { hash } from '../forms/noise'
import { add, cross, mix3, normalize, scale, type Vec3 } from '../forms/vec3'
import type { Picture } from '../gltf/png'
import type { Mesh } from '../mesh/mesh'
import type { FaceRings, LidPose } from './face-rings'
import type { FaceShapes } from './face-shapes'
import type { EyeShape, HeadField } from './head-field'
import { type HeadPart, Sheets } from './head-part'

/** How far round the ball its skin goes: a little past the widest place, where the lids hide its rim. */
const BALL_END = 0.6 * Math.PI
/** How far the iris lies under the clear shell, millimetres. */
const IRIS_DEPTH = 0.45
const BALL = { rings: 12, columns: 28 }
/** `lift` keeps the ball's facets from showing through, millimetres. */
const CORNEA = { rings: 7, columns: 24, lift: 0.3 }

/**
 * How far an eye sinks in while it shuts, millimetres: lids take the straight way down, which in the middle lies
 * lower than the eye's round front.
 */
const SINK = 4.2

/** An eye's shapes: it gives way to a lid that shuts. */
function sinking(points: readonly number[], shapes: FaceShapes): HeadPart['shapes'] {
  const moved = shapes.withLids(({ closed = 0 }) =>
    Float64Array.from(points, (v, i) => (i % 3 === 2 ? v - SINK * closed : v)),
  )
  return new Map([...moved].filter(([, offsets]) => offsets.some((v) => v)))
}

/** One eyeball, on her left (1) or right (-1). Its iris is domed: a flat one can't be seen from the side. */
export function eyeball(eye: EyeShape, side: 1 | -1, shapes: FaceShapes): HeadPart {
  const sheets = new Sheets()
  const edge = Math.asin(eye.iris / eye.radius)
  const half = BALL.rings / 2
  for (let i = 0; i <= BALL.rings; i++) {
    const angle = i <= half ? (i / half) * edge : mix(edge, BALL_END, ((i - half) / half) ** 1.4)
    const reach = eye.radius * Math.sin(angle)
    const z = i <= half ? corneaHeight(eye, reach) - IRIS_DEPTH : eye.radius * Math.cos(angle)
    for (let k = 0; k < BALL.columns; k++) {
      const turn = (k / BALL.columns) * 2 * Math.PI
      const [x, y] = [Math.cos(turn), Math.sin(turn)]
      sheets.points.push(side * eye.centre[0] + x * reach, eye.centre[1] + y * reach, eye.centre[2] + z)
      const share = (0.5 * angle) / BALL_END
      sheets.uvs.push(0.5 + x * share, 0.5 - y * share)
    }
  }
  sheets.sheet(BALL.rings + 1, BALL.columns, { closed: true, flip: true })
  return { mesh: sheets.mesh, uvs: sheets.uvs, shapes: sinking(sheets.points, shapes) }
}

/** The clear shell over the whole front of the eye, bulging over the iris. */
export function cornea(eye: EyeShape, side: 1 | -1, shapes: FaceShapes): HeadPart {
  const sheets = new Sheets()
  for (let i = 0; i <= CORNEA.rings; i++) {
    const reach = eye.radius * 0.92 * (i / CORNEA.rings)
    for (let k = 0; k < CORNEA.columns; k++) {
      const turn = (k / CORNEA.columns) * 2 * Math.PI
      sheets.points.push(
        side * eye.centre[0] + reach * Math.cos(turn),
        eye.centre[1] + reach * Math.sin(turn),
        eye.centre[2] + corneaHeight(eye, reach),
      )
    }
  }
  sheets.sheet(CORNEA.rings + 1, CORNEA.columns, { closed: true, flip: true })
  return { mesh: sheets.mesh, shapes: sinking(sheets.points, shapes) }
}

function corneaHeight(eye: EyeShape, reach: number): number {
  const bulge = Math.max(0, 1 - (reach / (eye.iris + 0.9)) ** 2) ** 1.4
  return Math.sqrt(eye.radius ** 2 - reach ** 2) + CORNEA.lift + 0.8 * bulge
}

/**
 * Two painted lights on an eye: what makes it look back. A closing eye draws them in, or they would come through
 * the lid, which takes the straight way down over the ball.
 */
export function glints(eye: EyeShape, side: 1 | -1, shapes: FaceShapes): HeadPart {
  const build = ({ closed = 0, upper = eye.upper.height }: LidPose) => {
    const sheets = new Sheets()
    const low = 1 - (upper + eye.lower.height) / (eye.upper.height + eye.lower.height)
    const sink = (SINK + GLINT_SINK.shut) * closed + GLINT_SINK.low * Math.max(0, low - GLINT_SINK.from)
    for (const { at, size, colour } of GLINTS) {
      for (const share of [0, 1])
        for (let k = 0; k < GLINT_COLUMNS; k++) {
          const turn = (k / GLINT_COLUMNS) * 2 * Math.PI
          const x = at[0] + Math.cos(turn) * size[0] * share
          const y = at[1] + Math.sin(turn) * size[1] * share
          const z = corneaHeight(eye, Math.hypot(x, y)) + GLINT_LIFT - sink
          sheets.points.push(side * eye.centre[0] + x, eye.centre[1] + y, eye.centre[2] + z)
          sheets.colours.push(...colour)
        }
      sheets.sheet(2, GLINT_COLUMNS, { closed: true, flip: true })
    }
    return sheets
  }
  const { mesh, colours } = build({})
  const moved = shapes.withLids((pose) => Float64Array.from(build(pose).points))
  const own = [...moved].filter(([, offsets]) => offsets.some((v) => v))
  return { mesh, colours, shapes: new Map(own) }
}

const GLINT_COLUMNS = 14
/** Off the cornea, millimetres: above the lids' shadow, which would dim them, and below the lids. */
const GLINT_LIFT = 0.22
/**
 * How far they sink, millimetres: `low` under a lid that comes down over the whole eye, once it is lower than `from`
 * (laughing eyes keep their lights, which would show in patches), and `shut` in a blink, on top of what the eye does.
 */
const GLINT_SINK = { low: 3.6, from: 0.12, shut: 0.4 }
/** On the same side of both eyes, as one window would throw them. */
const GLINTS = [
  { at: [-2.7, 4.2], size: [2.2, 2.5], colour: [1, 1, 1] },
  { at: [4, -4.2], size: [1.1, 1], colour: [0.8, 0.56, 0.34] },
] as const

/** The soft shadow that lids and lashes throw on the eye; nothing in the light on her makes one. */
export function lidShade(head: HeadField, rings: FaceRings, shapes: FaceShapes): HeadPart {
  const { eye } = head.shape
  const [columns, rows] = [17, 8]
  const build = (pose: LidPose) => {
    const sheets = new Sheets()
    for (const side of [1, -1]) {
      for (let i = 0; i < columns; i++) {
        const share = i / (columns - 1)
        const [u, top] = rings.margin(share, true, pose)
        const [, bottom] = rings.margin(share, false, pose)
        for (let j = 0; j < rows; j++) {
          // Rows crowd at the upper lid, where the shadow fades fastest.
          const v = mix(top + 0.6, bottom - 0.6, (j / (rows - 1)) ** 1.5)
          const z =
            corneaHeight(eye, Math.min(Math.hypot(u, v), eye.radius * 0.95)) +
            0.12 -
            SINK * (pose.closed ?? 0)
          sheets.points.push(side * (eye.centre[0] + u), eye.centre[1] + v, eye.centre[2] + z)
          const corner = Math.min(share, 1 - share) * 32
          const dark =
            0.62 * Math.exp(-Math.max(0, top - v) / 3.2) +
            0.25 * Math.exp(-Math.max(0, v - bottom) / 1.1) +
            0.35 * Math.exp(-corner / 2.2)
          sheets.colours.push(0.1, 0.035, 0.03, clamp(dark, 0, 0.82))
        }
      }
      sheets.sheet(columns, rows, { flip: side > 0 })
    }
    return sheets
  }
  const rest = build({})
  return {
    mesh: rest.mesh,
    colours: rest.colours,
    shapes: shapes.withLids((pose) => Float64Array.from(build(pose).points)),
  }
}

/**
 * Upper lashes, each broad where it grows, so that their roots are one dark line, and soon as fine as a hair: as one
 * sheet they were a brush wherever they are seen from the side. Lengths from the inner to the outer corner, millimetres.
 */
const LASHES = {
  count: 36,
  from: 0.04,
  lengths: [1.2, 4, 5.9],
  /** From the root to the tip: how broad, in parts of the way to the next lash, and how much it covers. */
  taper: [
    { at: 0, wide: 1.1, cover: 1 },
    { at: 0.2, wide: 0.75, cover: 0.85 },
    { at: 0.6, wide: 0.4, cover: 0.75 },
    { at: 1, wide: 0.05, cover: 0.2 },
  ],
  /** How much one edge of a lash lies above the other, millimetres: flat, it would vanish from some sides. */
  twist: 0.12,
  /** How far they stand out, in parts of their length: on a shut eye over the cheeks that a laugh has lifted. */
  ahead: { open: 0.85, shut: 0.95 },
  /**
   * How far they rise on an open eye and hang on a shut one, in parts of their length. Every other lash goes down early
   * in a blink and the others late: all at once, they would be a hairline on the way.
   */
  early: { rise: 0.55, hang: 1.15 },
  late: { rise: 0.85, hang: 0.45 },
  /**
   * On a shut eye their roots side by side are a dark line so broad, millimetres: as fine as on an open one, nobody saw from afar
   * that she has shut it. It thins towards the inner corner.
   */
  line: 2.3,
  /** How much deeper they root in a shut lid, millimetres: on its very edge, skin shows between the two as pale dots. */
  root: 0.3,
} as const

export function lashes(head: HeadField, rings: FaceRings, shapes: FaceShapes): HeadPart {
  const build = (pose: LidPose) => {
    const sheets = new Sheets()
    for (const side of [1, -1])
      for (let i = 0; i < LASHES.count; i++) lash(sheets, head.shape.eye, rings, pose, i, side)
    return sheets
  }
  const { mesh, colours } = build({})
  return { mesh, colours, shapes: shapes.withLids((pose) => Float64Array.from(build(pose).points)) }
}

/** The lashes with each drawn in to its root: all of it goes with the lid that it grows on. */
export function lashRoots(mesh: Mesh): Mesh {
  const rows = LASHES.taper.length
  const rootOf = (i: number) => 3 * rows * Math.floor(i / (3 * rows)) + (i % 3)
  return { ...mesh, positions: mesh.positions.map((_, i) => mesh.positions[rootOf(i)]!) }
}

function lash(
  sheets: Sheets,
  eye: EyeShape,
  rings: FaceRings,
  pose: LidPose,
  index: number,
  side: number,
): void {
  const closed = pose.closed ?? 0
  const deeper = LASHES.root * closed
  const along = (index + 0.5) / LASHES.count
  const size = curveThrough(LASHES.lengths, along) * (0.85 + 0.3 * hash(index, 1, 7))
  const line = LASHES.line * closed * smoothstep(0, 0.35, along)
  const { rise, hang } = index % 2 ? LASHES.early : LASHES.late
  const ahead = mix(LASHES.ahead.open, LASHES.ahead.shut, closed)
  for (const edge of [-0.5, 0.5])
    for (const { at, wide, cover } of LASHES.taper) {
      const isRoot = at <= LASHES.taper[1].at
      const broad = isRoot ? mix(wide, LASHES.taper[0].wide, closed) : wide
      const share = mix(LASHES.from, 1, clamp(along + (edge * broad) / LASHES.count))
      const [u, v] = rings.margin(share, true, pose)
      const ball = rings.lidBall(share, true, closed) - 0.15 - deeper
      const z = Math.sqrt(Math.max(4, ball * ball - u * u - v * v))
      const out = normalize([u, v, z])
      const up = normalize([-out[0] * out[1], 1 - out[1] * out[1], -out[2] * out[1]])
      const across = cross(up, out)
      const lean = mix(-0.3, mix(0.95, 0.6, closed), share)
      const root = add([eye.centre[0] + u, eye.centre[1] + v, eye.centre[2] + z], up, deeper)
      const way = add(scale(out, (at - 0.28 * at * at) * ahead), up, mix(rise, -hang, closed) * at ** 1.4)
      const [x, y, depth] = add(root, add(way, across, lean * at ** 1.4), size)
      sheets.points.push(side * x, y + (at && edge * LASHES.twist - line), depth)
      sheets.colours.push(1, 1, 1, cover)
    }
  sheets.sheet(2, LASHES.taper.length, { flip: side < 0 })
}

export interface EyePaint {
  readonly white: Vec3
  /** Iris from its dark rim over the body to the bright ring round the pupil; sRGB, 0..1. */
  readonly rim: Vec3
  readonly body: Vec3
  readonly bright: Vec3
}

/** The eyeball's picture, as seen from the front. */
export function irisPicture(eye: EyeShape, paint: EyePaint, size: number): Picture {
  const pixels = new Uint8Array(size * size * 4)
  const edge = (0.5 * Math.asin(eye.iris / eye.radius)) / BALL_END
  for (let row = 0; row < size; row++)
    for (let column = 0; column < size; column++) {
      const [x, y] = [(column + 0.5) / size - 0.5, 0.5 - (row + 0.5) / size]
      const colour = eyeColour(Math.hypot(x, y) / edge, Math.atan2(y, x), y / edge, paint)
      // In steps of two, which nobody sees: it packs a tenth smaller.
      pixels.set([...colour.map((v) => 2 * Math.floor(127.5 * clamp(v))), 255], (row * size + column) * 4)
    }
  return { width: size, height: size, pixels }
}

function eyeColour(reach: number, turn: number, height: number, paint: EyePaint): Vec3 {
  let colour = mix3(paint.white, [0.74, 0.56, 0.54], 0.55 * smoothstep(1.15, 2.3, reach))
  colour = mix3(colour, [0.8, 0.78, 0.8], 0.3 * smoothstep(1.35, 1, reach))
  if (reach > 1.1) return colour
  const strand = fibre(turn * 14, reach) * 0.5 + fibre(turn * 38, reach * 2) * 0.5
  const depth = clamp(reach + strand * 0.12)
  let iris = mix3(paint.body, paint.bright, 0.8 * smoothstep(0.8, 0.42, depth))
  iris = mix3(iris, paint.rim, 0.9 * smoothstep(0.5, 0.9, depth))
  // Light that enters above gathers below.
  iris = scale(iris, (0.66 + 0.75 * smoothstep(0.35, -0.8, height)) * (1 + strand * 0.35))
  iris = mix3(iris, [0.12, 0.06, 0.045], 0.85 * smoothstep(0.74, 0.97, reach))
  iris = mix3(iris, [0.025, 0.016, 0.016], smoothstep(0.45, 0.38, reach + strand * 0.015))
  return mix3(colour, iris, smoothstep(1.07, 0.95, reach))
}

/** Streaks that run outwards from the pupil, -1..1. */
function fibre(turn: number, reach: number): number {
  return Math.sin(turn + 2.1 * Math.sin(turn * 0.37 + reach * 3)) * Math.sin(turn * 0.61 + 1.7)
}
