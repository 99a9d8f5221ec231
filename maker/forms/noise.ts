import { mix } from './curve'

/** A number in 0..1 that depends on nothing but three whole numbers: the same on every machine. */
export function hash(x: number, y: number, z: number): number {
  let h = Math.imul(x, 0x27d4eb2d) ^ Math.imul(y, 0x165667b1) ^ Math.imul(z, 0x9e3779b1)
  h = Math.imul(h ^ (h >>> 15), 0x85ebca6b)
  h = Math.imul(h ^ (h >>> 13), 0xc2b2ae35)
  return ((h ^ (h >>> 16)) >>> 0) / 0x100000000
}

/** Soft value noise in 0..1, one bump per unit of length. */
export function noise(x: number, y: number, z: number): number {
  const i = Math.floor(x)
  const j = Math.floor(y)
  const k = Math.floor(z)
  const u = ease(x - i)
  const v = ease(y - j)
  const w = ease(z - k)
  const near = mix(row(i, j, k, u), row(i, j + 1, k, u), v)
  const far = mix(row(i, j, k + 1, u), row(i, j + 1, k + 1, u), v)
  return mix(near, far, w)
}

const row = (i: number, j: number, k: number, u: number) => mix(hash(i, j, k), hash(i + 1, j, k), u)
const ease = (t: number) => t * t * (3 - 2 * t)
