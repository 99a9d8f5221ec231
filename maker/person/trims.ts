import type { Field } from '../forms/field'
import { gradient } from '../forms/field'
import { add, cross, dot, mix3, normalize, scale, sub, type Vec3 } from '../forms/vec3'
import { evenly, onSurface } from '../mesh/cut'
import { loft } from '../mesh/loft'
import { joinMeshes, type Mesh } from '../mesh/mesh'

export interface CordOptions {
  /** Half its thickness along its length, by share of the length; metres. */
  readonly radius: (t: number) => number
  /** Points round it. */
  readonly sides?: number
  /** Its end is its start again. */
  readonly closed?: boolean
  /** How much flatter than wide it is, 1 for round; the broad side lies along `flat`'s surface. */
  readonly flat?: { readonly field: Field; readonly share: number }
}

/** A cord, strap or tube along a path. An open one is closed at its ends. */
export function cord(path: readonly Vec3[], { radius, sides = 6, closed = false, flat }: CordOptions): Mesh {
  const frames = cordFrames(path, closed, flat?.field)
  const last = closed ? path.length : path.length - 1
  const ring = (at: number, turn: number): Vec3 => {
    const { point, out, side } = frames[at % path.length]!
    const r = radius(at / last)
    return add(add(point, side, r * Math.cos(turn)), out, r * Math.sin(turn) * (flat?.share ?? 1))
  }
  const rows = closed ? last : last + 2
  const positions = Array.from({ length: closed ? last : rows + 1 }, (_, row) =>
    Array.from({ length: sides }, (_, k): Vec3 => {
      if (closed) return ring(row, (k / sides) * 2 * Math.PI)
      // The first and the last row close the ends.
      if (row === 0 || row === rows) return path[row ? last : 0]!
      return ring(row - 1, (k / sides) * 2 * Math.PI)
    }),
  ).flat()
  const triangles: number[] = []
  for (let row = 0; row < rows; row++)
    for (let k = 0; k < sides; k++) {
      const next = (row + 1) % (closed ? last : rows + 1)
      const [a, b] = [row * sides + k, row * sides + ((k + 1) % sides)]
      const [c, d] = [next * sides + k, next * sides + ((k + 1) % sides)]
      if (closed || row > 0) triangles.push(a, b, c)
      if (closed || row < rows - 1) triangles.push(b, d, c)
    }
  return { positions: Float64Array.from(positions.flat()), triangles: Uint32Array.from(triangles) }
}

interface CordFrame {
  readonly point: Vec3
  readonly out: Vec3
  readonly side: Vec3
}

function cordFrames(path: readonly Vec3[], closed: boolean, field?: Field): CordFrame[] {
  let out: Vec3 = [0.31, 0.22, 0.92]
  return path.map((point, i) => {
    const before = closed ? path.at(i - 1)! : path[Math.max(0, i - 1)]!
    const after = closed ? path[(i + 1) % path.length]! : path[Math.min(path.length - 1, i + 1)]!
    const ahead = normalize(sub(after, before))
    if (field) out = gradient(field, ...point, 1e-3)
    out = normalize(add(out, ahead, -dot(out, ahead)))
    return { point, out, side: cross(out, ahead) }
  })
}

/** The nearest point of a surface, from up to a hand's breadth away. */
export function laid(field: Field, point: Vec3): Vec3 {
  let at = point
  // One call takes it only a little way.
  for (let round = 0; round < 12 && Math.abs(field(...at)) > 1e-5; round++) at = onSurface(field, at)
  return at
}

/** A path laid on a surface, `lift` above it, in steps of about `step`. */
export function traced(field: Field, corners: readonly Vec3[], step: number, lift = 0): Vec3[] {
  return evenly(corners, step).map((corner) => {
    const point = laid(field, corner)
    return add(point, normalize(gradient(field, ...point, 1e-3)), lift)
  })
}

const LINK_CORNERS = 8

/** How far links that lie on a surface are tilted out of it, each the other way than the last: their tangent. */
const LINK_TILT = 0.2

/**
 * A chain of oval links, each turned a quarter against the last. On a surface they lie nearly flat: every other one would
 * be half sunk in it, and the chain lie there in bits.
 */
export function chain(path: readonly Vec3[], link: number, thick: number, surface?: Field): Mesh {
  const places = evenly(path, link * 0.72)
  return joinMeshes(
    places.slice(0, -1).map((from, i) => {
      const to = places[i + 1]!
      const along = normalize(sub(to, from))
      const [up, across] = [normalize(cross(along, [0.2, 0.35, 0.91])), [0, 0, 0] as Vec3]
      const middle = mix3(from, to, 0.5)
      const side = surface
        ? lying(normalize(gradient(surface, ...middle, 1e-3)), along, i % 2 ? LINK_TILT : -LINK_TILT)
        : i % 2
          ? up
          : normalize(cross(along, up))
      const oval = Array.from({ length: LINK_CORNERS }, (_, k): Vec3 => {
        const turn = (k / LINK_CORNERS) * 2 * Math.PI
        const on = add(across, along, Math.cos(turn) * link * 0.5)
        return add(middle, add(on, side, Math.sin(turn) * link * 0.3))
      })
      return cord(oval, { radius: () => thick, sides: 3, closed: true })
    }),
  )
}

/** Which way a link is wide that lies on a surface facing `out`. */
const lying = (out: Vec3, along: Vec3, tilt: number): Vec3 =>
  normalize(add(normalize(cross(along, out)), out, tilt))

/** A round button on a surface, a little hollow. */
export function button(field: Field, near: Vec3, radius: number): Mesh {
  const point = laid(field, near)
  const out = normalize(gradient(field, ...point, 1e-3))
  const side = normalize(cross([0, 1, 0], out))
  const up = cross(out, side)
  const profile: readonly (readonly [number, number])[] = [
    [0.04, 0.2],
    [0.66, 0.2],
    [0.82, 0.32],
    [1, 0.24],
    [1, -0.08],
  ]
  return loft(
    (u, v) => {
      const [wide, high] = profile[Math.round(v * (profile.length - 1))]!
      const turn = u * 2 * Math.PI
      const rim = add(scale(side, Math.cos(turn)), up, Math.sin(turn))
      return add(add(point, rim, wide * radius), out, high * radius)
    },
    { around: 10, along: profile.length - 1, closed: true, behind: add(point, out, -radius) },
  ).mesh
}

/** A block with rounded edges: half its size along three axes that stand square on each other. */
export function block(centre: Vec3, axes: readonly [Vec3, Vec3, Vec3], half: Vec3, round: number): Mesh {
  const [a, b, c] = half
  const rows: readonly (readonly [number, number])[] = [
    [0, -c],
    [1 - round / Math.min(a, b), -c],
    [1, -c + round],
    [1, c - round],
    [1 - round / Math.min(a, b), c],
    [0, c],
  ]
  return loft(
    (u, v) => {
      const [wide, high] = rows[Math.round(v * (rows.length - 1))]!
      const turn = (u + 1 / 24) * 2 * Math.PI
      const square = (value: number) => Math.sign(value) * Math.abs(value) ** 0.35
      const across = add(centre, axes[0], a * wide * square(Math.cos(turn)))
      return add(add(across, axes[1], b * wide * square(Math.sin(turn))), axes[2], high)
    },
    { around: 12, along: rows.length - 1, closed: true, behind: centre },
  ).mesh
}
