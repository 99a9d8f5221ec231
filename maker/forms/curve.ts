import type { Vec3 } from './vec3'

export const clamp = (v: number, low = 0, high = 1): number => Math.min(high, Math.max(low, v))
export const mix = (a: number, b: number, t: number): number => a + (b - a) * t

/** 0 up to `from`, 1 from `to` on, an even S between them; `from` may lie above `to`. */
export function smoothstep(from: number, to: number, x: number): number {
  const t = clamp((x - from) / (to - from))
  return t * t * (3 - 2 * t)
}

/** 1 at a distance of 0, falling to 1/e at `reach`. */
export const bell = (distance: number, reach: number): number => Math.exp(-((distance / reach) ** 2))

/** A smooth curve through evenly spaced values; `t` runs from 0 to 1. */
export function curveThrough(values: readonly number[], t: number): number {
  const last = values.length - 1
  const at = clamp(t) * last
  const i = Math.min(last - 1, Math.floor(at))
  const value = (k: number) =>
    k < 0 ? 2 * values[0] - values[1] : k > last ? 2 * values[last] - values[last - 1] : values[k]
  return catmullRom(value(i - 1), value(i), value(i + 1), value(i + 2), at - i)
}

/** A smooth path through evenly timed points; `t` runs from 0 to 1. */
export function pathThrough(points: readonly Vec3[], t: number): Vec3 {
  return [0, 1, 2].map((axis) =>
    curveThrough(
      points.map((point) => point[axis]),
      t,
    ),
  ) as unknown as Vec3
}

function catmullRom(a: number, b: number, c: number, d: number, t: number): number {
  return (
    0.5 * (2 * b + (c - a) * t + (2 * a - 5 * b + 4 * c - d) * t * t + (3 * b - a - 3 * c + d) * t * t * t)
  )
}

/** A smooth curve through [x, value] knots in rising x; flat before the first and after the last. */
export function knots(points: readonly (readonly [number, number])[]): (x: number) => number {
  const last = points.length - 1
  const slope = (i: number) => (points[i + 1][1] - points[i][1]) / (points[i + 1][0] - points[i][0])
  const tangents = points.map(([x], i) => {
    if (i === 0) return slope(0)
    if (i === last) return slope(last - 1)
    const before = x - points[i - 1][0]
    const after = points[i + 1][0] - x
    return (slope(i - 1) * after + slope(i) * before) / (before + after)
  })
  return (x) => {
    if (x <= points[0][0]) return points[0][1]
    if (x >= points[last][0]) return points[last][1]
    let i = 0
    while (x > points[i + 1][0]) i++
    const [x0, a] = points[i]
    const [x1, b] = points[i + 1]
    const width = x1 - x0
    const t = (x - x0) / width
    const u = 1 - t
    return (
      u * u * (1 + 2 * t) * a +
      t * t * (3 - 2 * t) * b +
      t * u * (u * tangents[i] - t * tangents[i + 1]) * width
    )
  }
}

/** The same function read off a table between `from` and `to`: many times as fast, and as smooth as `step` is small. */
export function tabled(
  f: (x: number) => number,
  from: number,
  to: number,
  step: number,
): (x: number) => number {
  const last = Math.ceil((to - from) / step)
  const table = Float64Array.from({ length: last + 1 }, (_, i) => f(from + i * step))
  return (x) => {
    const at = Math.min(last, Math.max(0, (x - from) / step))
    const i = Math.min(last - 1, Math.floor(at))
    return table[i] + (table[i + 1] - table[i]) * (at - i)
  }
}
