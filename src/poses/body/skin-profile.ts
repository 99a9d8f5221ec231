import { MathUtils, type Quaternion, type Vector3 } from 'three'

/** Bins along the segment and around it. */
const BINS = Object.freeze({ heights: 28, angles: 36 })
/** Keeps a flat segment from dividing by nothing (metres). */
const THIN = 1e-6
/** Rounds in which bins without skin take their neighbours' mean. */
const FILLS = 3

/** A point that lies inside her. */
export interface InsideHit {
  /** Metres. */
  readonly depth: number
  /** The shortest way out, a unit vector. */
  readonly out: Vector3
}

/**
 * How far her skin or clothes are from a segment's own axis, by height and angle. Points come relative to the
 * segment's joint, as it rests (metres).
 */
export class SkinProfile {
  private readonly third: Vector3
  private readonly lo: number
  private readonly hi: number
  private readonly radius = new Float32Array(BINS.heights * BINS.angles)

  /** `axis` and `side` are unit vectors square to each other. */
  constructor(
    private readonly axis: Vector3,
    private readonly side: Vector3,
    points: readonly Vector3[],
  ) {
    this.third = axis.clone().cross(side)
    const heights = points.map((point) => point.dot(axis))
    this.lo = heights.reduce((least, height) => Math.min(least, height), Number.POSITIVE_INFINITY)
    this.hi = heights.reduce((most, height) => Math.max(most, height), Number.NEGATIVE_INFINITY)
    for (const point of points) {
      const { height, angle, r } = this.place(point)
      const bin =
        Math.min(BINS.heights - 1, Math.floor(height)) * BINS.angles + (Math.floor(angle) % BINS.angles)
      this.radius[bin] = Math.max(this.radius[bin], r)
    }
    for (let round = 0; round < FILLS; round++) this.fill()
  }

  /** How deep a ball of radius `pad` about a point is inside, with the segment turned by `turn`; null outside. */
  inside(point: Vector3, pad: number, turn: Quaternion): InsideHit | null {
    const along = point.dot(this.axis)
    if (along < this.lo - pad || along > this.hi + pad) return null
    const { height, angle, r, x, y } = this.place(point)
    const at = MathUtils.clamp(height - 0.5, 0, BINS.heights - 1)
    const round = (angle - 0.5 + BINS.angles) % BINS.angles
    let surface = 0
    // Between bins the larger radius counts.
    for (const row of [Math.floor(at), Math.ceil(at)])
      for (const column of [Math.floor(round), Math.ceil(round)])
        surface = Math.max(surface, this.radius[row * BINS.angles + (column % BINS.angles)])
    const depth = surface + pad - r
    if (depth <= 0) return null
    const out = this.side.clone()
    if (r > 0) out.multiplyScalar(x / r).addScaledVector(this.third, y / r)
    return { depth, out: out.applyQuaternion(turn) }
  }

  /** The height along the axis so far up her skin, from 0 at its lower end to 1 at its upper one. */
  heightAt(share: number): number {
    return this.lo + share * (this.hi - this.lo)
  }

  /** Where a point is in bins, and across the axis (metres). */
  private place(point: Vector3) {
    const x = point.dot(this.side)
    const y = point.dot(this.third)
    return {
      height: ((point.dot(this.axis) - this.lo) / (this.hi - this.lo + THIN)) * BINS.heights,
      angle: ((Math.atan2(y, x) + Math.PI) / (2 * Math.PI)) * BINS.angles,
      r: Math.hypot(x, y),
      x,
      y,
    }
  }

  private fill(): void {
    const { heights, angles } = BINS
    const at = (row: number, column: number) =>
      row < 0 || row >= heights ? 0 : this.radius[row * angles + ((column + angles) % angles)]
    for (let row = 0; row < heights; row++)
      for (let column = 0; column < angles; column++) {
        if (at(row, column) > 0) continue
        const near = [at(row, column + 1), at(row, column - 1), at(row + 1, column), at(row - 1, column)]
        const known = near.filter((radius) => radius > 0)
        if (known.length)
          this.radius[row * angles + column] = known.reduce((sum, radius) => sum + radius) / known.length
      }
  }
}
