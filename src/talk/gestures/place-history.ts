/** Seconds of history kept, which at any frame rate fit into the ring. */
const KEPT = 0.3
const MOST = 64

/** Remembers a place that moves, so that what follows it may come a little late. */
export class PlaceHistory {
  /** Time, then the three numbers; the oldest is written over. */
  private readonly ring = new Float64Array(MOST * 4)
  private newest = -1
  private count = 0

  clear(): void {
    this.count = 0
  }

  /** Notes the place at `t` seconds. */
  push(t: number, place: { readonly x: number; readonly y: number; readonly z: number }): void {
    this.newest = (this.newest + 1) % MOST
    this.count = Math.min(MOST, this.count + 1)
    const at = this.newest * 4
    this.ring[at] = t
    this.ring[at + 1] = place.x
    this.ring[at + 2] = place.y
    this.ring[at + 3] = place.z
    while (this.count > 2 && this.timeOf(this.count - 1) < t - KEPT) this.count--
  }

  /** Writes the place as it was at `t` into `out`; the oldest or newest known beyond them. */
  at<T extends { set(x: number, y: number, z: number): unknown }>(t: number, out: T): T {
    const { ring } = this
    let age = 0
    while (age < this.count - 1 && this.timeOf(age) > t) age++
    const before = this.slot(age)
    const after = this.slot(Math.max(0, age - 1))
    const span = Math.max(1e-6, ring[after] - ring[before])
    const u = Math.min(1, Math.max(0, (t - ring[before]) / span))
    const mix = (k: number) => ring[before + k] + (ring[after + k] - ring[before + k]) * u
    out.set(mix(1), mix(2), mix(3))
    return out
  }

  /** The newest has age 0. */
  private slot(age: number): number {
    return ((this.newest - age + MOST) % MOST) * 4
  }

  private timeOf(age: number): number {
    return this.ring[this.slot(age)]
  }
}
