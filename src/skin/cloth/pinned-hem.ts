import { clamp } from '../../skeleton/easing'
import type { ClothSheet } from './cloth-sheet'
import type { Threads } from './cloth-threads'

const PINS = Object.freeze({
  /** In a step a column comes up by so much of its length for each metre that its hem hangs lower than the others. */
  share: 0.25,
  /** By where it will be so soon, as it swings now, seconds: else it goes too far. */
  soon: 0.05,
  /** No column is shorter or longer than between these, as shares of its cut. */
  least: 0.8,
  most: 1.2,
  /** A hem hangs free from so far over the floor on, metres. */
  off: 0.04,
  /** What comes to lie on the floor goes back to its cut by so much in a step. */
  back: 0.1,
  /** Once she moves it all goes back by so much in a second. */
  loosens: 1,
})

/**
 * A hem as she smooths it when she has sat down: even all round, where it hangs. Cut straight for her standing, it comes up
 * over each knee and hangs in a point beside it.
 */
export class PinnedHem {
  /** How long each column is now, as a share of its cut. */
  private readonly lengths: Float32Array
  /** How far apart the joints lie on their way down as cut, metres. */
  private readonly cut: Float32Array
  private isPinned = false

  /** @param down What ties each joint to the one below it. Their lengths are written. */
  constructor(
    private readonly sheet: ClothSheet,
    private readonly down: Threads,
  ) {
    this.lengths = new Float32Array(sheet.columns).fill(1)
    this.cut = down.lengths.slice()
  }

  /** A step towards one height of all that hangs free, as its joints lie now. */
  level(joints: Float32Array, speeds: Float32Array, floor: number): void {
    const { lengths, sheet } = this
    const hem = joints.length - 4 * sheet.columns + 1
    let sum = 0
    let hanging = 1e-9
    for (let at = hem; at < joints.length; at += 4) {
      const hangs = clamp((joints[at] - floor) / PINS.off, 0, 1)
      sum += hangs * joints[at]
      hanging += hangs
    }
    for (let column = 0, at = hem; at < joints.length; column++, at += 4) {
      const hangs = clamp((joints[at] - floor) / PINS.off, 0, 1)
      const off =
        lengths[column] - 1 + hangs * PINS.share * (joints[at] + PINS.soon * speeds[at] - sum / hanging)
      lengths[column] = clamp(1 + off * (1 - PINS.back * (1 - hangs)), PINS.least, PINS.most)
    }
    this.isPinned = true
    this.tie()
  }

  /** Lets it back to its cut over so many seconds. */
  loosen(seconds: number): void {
    if (!this.isPinned) return
    const { lengths } = this
    const most = PINS.loosens * seconds
    this.isPinned = false
    for (let column = 0; column < lengths.length; column++) {
      const off = lengths[column] - 1
      lengths[column] -= clamp(off, -most, most)
      if (Math.abs(off) > most) this.isPinned = true
    }
    this.tie()
  }

  private tie(): void {
    const { lengths, cut, down, sheet } = this
    for (let i = 0; i < cut.length; i++) down.lengths[i] = cut[i] * lengths[down.ends[2 * i] % sheet.columns]
  }
}
