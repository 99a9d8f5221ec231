/** A point or direction: x to her left, y up, z ahead. */
export type Vec3 = readonly [number, number, number]

export const add = (a: Vec3, b: Vec3, scale = 1): Vec3 => [
  a[0] + b[0] * scale,
  a[1] + b[1] * scale,
  a[2] + b[2] * scale,
]
export const sub = (a: Vec3, b: Vec3): Vec3 => [a[0] - b[0], a[1] - b[1], a[2] - b[2]]
export const scale = (a: Vec3, s: number): Vec3 => [a[0] * s, a[1] * s, a[2] * s]
export const dot = (a: Vec3, b: Vec3): number => a[0] * b[0] + a[1] * b[1] + a[2] * b[2]
export const cross = (a: Vec3, b: Vec3): Vec3 => [
  a[1] * b[2] - a[2] * b[1],
  a[2] * b[0] - a[0] * b[2],
  a[0] * b[1] - a[1] * b[0],
]
export const length = (a: Vec3): number => Math.hypot(a[0], a[1], a[2])
export const distance = (a: Vec3, b: Vec3): number => Math.hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2])
/** The direction of `a`; the zero vector stays as it is. */
export const normalize = (a: Vec3): Vec3 => scale(a, 1 / (length(a) || 1))
export const mix3 = (a: Vec3, b: Vec3, t: number): Vec3 => [
  a[0] + (b[0] - a[0]) * t,
  a[1] + (b[1] - a[1]) * t,
  a[2] + (b[2] - a[2]) * t,
]
/** What is left of `a` once its part along the unit vector `normal` is taken away. */
export const along = (a: Vec3, normal: Vec3): Vec3 => add(a, normal, -dot(a, normal))
/** The `index`th point of a flat list of coordinates. */
export const pointAt = (list: ArrayLike<number>, index: number): Vec3 => [
  list[index * 3],
  list[index * 3 + 1],
  list[index * 3 + 2],
]
