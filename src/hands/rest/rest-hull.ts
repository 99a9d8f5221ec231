import type { Vector3 } from 'three'

/** Where a hull's rings lie: stacked bands of one height about an upright axis. Metres. */
export interface RestGrid {
  /** The bottom of the lowest band. */
  readonly y0: number
  /** The height of a band. */
  readonly dy: number
  readonly bands: number
  /** Directions in each ring. */
  readonly sectors: number
  readonly cx: number
  readonly cz: number
}

/** The bone that the hull goes with: her pelvis. */
export const CARRIER = 'root.x'

/** Runs of at most this many sectors without surface are closed: a mesh has gaps between its vertices. */
const GAP = 3
/** How many sectors to either side of a point its nearest surface is looked for in. */
const AROUND = 20
/** Farther away than this needs no answer, metres. */
const CAP = 0.08

/** Many times quicker than the built-in one. */
const length = (x: number, y: number): number => Math.sqrt(x * x + y * y)

/**
 * Her hips and thighs with what she wears on them, as the outermost surface in each direction at each height.
 * It lies in the model's space with her pelvis at rest: whoever asks brings the point there first.
 */
export class RestHull {
  /** The surface points themselves, x and z. Made when first asked for. */
  private ring: Float32Array | null = null
  private readonly step: number

  /** @param radii The distance of the surface from the axis, ring by ring (metres); 0 where there is none. */
  constructor(
    readonly grid: RestGrid,
    readonly radii = new Float32Array(grid.bands * grid.sectors),
  ) {
    this.step = (2 * Math.PI) / grid.sectors
  }

  /** Widens the rings to take in a point. Above and below them nothing counts. */
  add({ x, y, z }: Vector3): void {
    const { cx, cz, sectors } = this.grid
    const band = this.bandOf(y)
    if (!this.has(band)) return
    const cell = band * sectors + this.sectorOf(Math.atan2(z - cz, x - cx))
    this.radii[cell] = Math.max(this.radii[cell], length(x - cx, z - cz))
    this.ring = null
  }

  /** Whether its rings reach a height. */
  readonly covers = (y: number): boolean => this.has(this.bandOf(y))

  /** Closes short gaps in each ring by a straight line between their ends. */
  fill(gap = GAP): this {
    const { bands, sectors } = this.grid
    for (let band = 0; band < bands; band++) {
      const ring = this.radii.subarray(band * sectors, (band + 1) * sectors)
      if (!ring.some(Boolean)) continue
      const known = ring.slice()
      const seek = (from: number, way: 1 | -1) => {
        let steps = 1
        while (steps <= gap && !known[(from + way * steps + sectors) % sectors]) steps++
        return steps
      }
      for (let k = 0; k < sectors; k++) {
        if (known[k]) continue
        const [back, on] = [seek(k, -1), seek(k, 1)]
        if (back + on > gap + 1) continue
        const [from, to] = [known[(k - back + sectors) % sectors], known[(k + on) % sectors]]
        ring[k] = from + ((to - from) * back) / (back + on)
      }
    }
    this.ring = null
    return this
  }

  /** Takes every ring in by so many metres. */
  narrow(by: number): this {
    this.radii.forEach((radius, cell) => {
      this.radii[cell] = Math.max(0, radius - by)
    })
    this.ring = null
    return this
  }

  /** The outermost of several hulls on the same grid. */
  static union(grid: RestGrid, hulls: readonly RestHull[]): RestHull {
    const whole = new RestHull(grid)
    for (const { radii } of hulls) {
      radii.forEach((radius, cell) => {
        whole.radii[cell] = Math.max(whole.radii[cell], radius)
      })
    }
    return whole
  }

  /** How far the surface is from the axis at a height and in a direction (radians from +x towards +z); 0 for none. */
  radiusAt(y: number, angle: number): number {
    const { bands } = this.grid
    return this.radius(Math.min(bands - 1, Math.max(0, this.bandOf(y))), angle)
  }

  /** The surface's greatest x, and the greatest -x: how wide she is to her left and to her right, metres. */
  widest(): { l: number; r: number } {
    const ring = this.points()
    const wide = { l: Number.NEGATIVE_INFINITY, r: Number.NEGATIVE_INFINITY }
    this.radii.forEach((radius, cell) => {
      if (!radius) return
      wide.l = Math.max(wide.l, ring[2 * cell])
      wide.r = Math.max(wide.r, -ring[2 * cell])
    })
    return wide
  }

  /** How far a point is from the surface, metres; negative inside. Never more than `cap`. */
  distance(x: number, y: number, z: number, cap = CAP): number {
    const { cx, cz } = this.grid
    const off = length(x - cx, z - cz)
    const angle = Math.atan2(z - cz, x - cx)
    const own = this.bandOf(y)
    const reach = this.has(own) ? this.radius(own, angle) : 0
    if (off < reach) return off - reach

    let nearest = cap
    for (let away = 0; (away - 1) * this.grid.dy < nearest; away++) {
      nearest = Math.min(nearest, this.toBand(own + away, angle, x, y, z, nearest))
      nearest = Math.min(nearest, this.toBand(own - away, angle, x, y, z, nearest))
    }
    return nearest
  }

  /** The distance from a point outside to one band of the surface; `cap` when it can't be less. */
  private toBand(band: number, angle: number, x: number, y: number, z: number, cap: number): number {
    const { y0, dy, cx, cz } = this.grid
    if (!this.has(band)) return cap
    const above = Math.max(0, Math.abs(y - (y0 + (band + 0.5) * dy)) - dy / 2)
    if (above >= cap) return cap
    const off = length(x - cx, z - cz)
    if (off < this.radius(band, angle)) return above
    // What lies nearer than the cap lies in few directions.
    const within = cap < off ? Math.ceil(Math.asin(cap / off) / this.step) + 1 : AROUND
    return length(this.aside(band, angle, x, z, Math.min(within, AROUND)), above)
  }

  /** The level distance from a point outside a ring to its outline within so many sectors to either side, metres. */
  private aside(band: number, angle: number, x: number, z: number, around: number): number {
    const { sectors } = this.grid
    const ring = this.points()
    const middle = this.sectorOf(angle) + sectors
    let nearest = Number.POSITIVE_INFINITY
    for (let k = middle - around; k < middle + around; k++) {
      const a = band * sectors + (k % sectors)
      if (!this.radii[a]) continue
      const b = band * sectors + ((k + 1) % sectors)
      const ax = ring[2 * a]
      const az = ring[2 * a + 1]
      const dx = this.radii[b] ? ring[2 * b] - ax : 0
      const dz = this.radii[b] ? ring[2 * b + 1] - az : 0
      const squared = dx * dx + dz * dz
      const t = squared > 1e-12 ? Math.min(1, Math.max(0, ((x - ax) * dx + (z - az) * dz) / squared)) : 0
      nearest = Math.min(nearest, length(x - ax - t * dx, z - az - t * dz))
    }
    return nearest
  }

  /** Between the middles of two sectors on a straight line; beside a gap the measured one whole. */
  private radius(band: number, angle: number): number {
    const { sectors } = this.grid
    const turns = angle / this.step - 0.5
    const at = turns - Math.floor(turns / sectors) * sectors
    const k = Math.floor(at) % sectors
    const a = this.radii[band * sectors + k]
    const b = this.radii[band * sectors + ((k + 1) % sectors)]
    if (!a || !b) return a || b
    return a + (b - a) * (at - Math.floor(at))
  }

  private points(): Float32Array {
    if (this.ring) return this.ring
    const { cx, cz, sectors } = this.grid
    const ring = new Float32Array(2 * this.radii.length)
    this.radii.forEach((radius, cell) => {
      const angle = ((cell % sectors) + 0.5) * this.step
      ring[2 * cell] = cx + radius * Math.cos(angle)
      ring[2 * cell + 1] = cz + radius * Math.sin(angle)
    })
    this.ring = ring
    return ring
  }

  private readonly bandOf = (y: number): number => Math.floor((y - this.grid.y0) / this.grid.dy)
  private readonly has = (band: number): boolean => band >= 0 && band < this.grid.bands

  private sectorOf(angle: number): number {
    const { sectors } = this.grid
    const turns = angle / (2 * Math.PI)
    return Math.min(sectors - 1, Math.floor((turns - Math.floor(turns)) * sectors))
  }
}
