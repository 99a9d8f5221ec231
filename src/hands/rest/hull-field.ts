import type { Side } from '../../skeleton/sides'
import type { RestHull } from './rest-hull'

/** Metres between samples, and how far away they are told apart. */
const STEP = 0.015
const CAP = 0.06
/** The sampled box: to either side of the hull's axis, before and behind it, and past its ends. Metres. */
const BOX = Object.freeze({ wide: 0.45, deep: 0.4, past: 0.05 })

/**
 * A hull's distances on a lattice, each worked out when it is first needed: for the many questions of a frame.
 * In the hull's space, metres.
 */
export class HullField {
  private readonly widest: Readonly<Record<Side, number>>
  private readonly x0: number
  private readonly y0: number
  private readonly z0: number
  private readonly nx: number
  private readonly ny: number
  private readonly nz: number
  private readonly cells: Float32Array

  constructor(private readonly hull: RestHull) {
    const { y0, dy, bands, cx, cz } = hull.grid
    const samples = (length: number) => Math.ceil(length / STEP) + 1
    this.widest = hull.widest()
    this.x0 = cx - BOX.wide
    this.y0 = y0 - BOX.past
    this.z0 = cz - BOX.deep
    this.nx = samples(2 * BOX.wide)
    this.ny = samples(bands * dy + 2 * BOX.past)
    this.nz = samples(2 * BOX.deep)
    this.cells = new Float32Array(this.nx * this.ny * this.nz).fill(Number.NaN)
  }

  /** How far a point is from the hull, negative inside; at most 6 cm. */
  distance(x: number, y: number, z: number): number {
    const u = (x - this.x0) / STEP
    const v = (y - this.y0) / STEP
    const w = (z - this.z0) / STEP
    const i = Math.floor(u)
    const j = Math.floor(v)
    const k = Math.floor(w)
    if (i < 0 || j < 0 || k < 0 || i + 1 >= this.nx || j + 1 >= this.ny || k + 1 >= this.nz) return CAP
    const near = this.onLayer(i, j, k, u - i, v - j)
    return near + (this.onLayer(i, j, k + 1, u - i, v - j) - near) * (w - k)
  }

  /** How far outside her outline a place lies, seen from the front; negative within her width. */
  front(x: number, side: Side): number {
    return (side === 'l' ? x : -x) - this.widest[side]
  }

  private onLayer(i: number, j: number, k: number, s: number, t: number): number {
    const low = this.cell(i, j, k) * (1 - s) + this.cell(i + 1, j, k) * s
    const high = this.cell(i, j + 1, k) * (1 - s) + this.cell(i + 1, j + 1, k) * s
    return low + (high - low) * t
  }

  private cell(i: number, j: number, k: number): number {
    const at = (k * this.ny + j) * this.nx + i
    if (Number.isNaN(this.cells[at])) {
      this.cells[at] = this.hull.distance(this.x0 + i * STEP, this.y0 + j * STEP, this.z0 + k * STEP, CAP)
    }
    return this.cells[at]
  }
}

const fields = new WeakMap<RestHull, HullField>()

/** The one field of a hull. */
export function fieldOf(hull: RestHull): HullField {
  const field = fields.get(hull) ?? new HullField(hull)
  fields.set(hull, field)
  return field
}
