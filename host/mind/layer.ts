import type { Random } from '../../src/looks/seeded'

/** Weights between inputs and sums, all sums of an input in a row. The more often one was corrected, the less it still changes. */
export class Layer {
  readonly weights: Float32Array
  /** How far each was wrong since the last step. */
  readonly slopes: Float32Array
  private readonly corrected: Float32Array

  /** Begins with small weights of all kinds: equal ones would all learn the same. */
  constructor(length: number, size: number, random: Random) {
    this.weights = Float32Array.from({ length }, () => size * (2 * random() - 1))
    this.slopes = new Float32Array(length)
    this.corrected = new Float32Array(length).fill(1e-8)
  }

  /** Learns from what was wrong with some of them. */
  step(rate: number, from = 0, to = this.weights.length): void {
    const { weights, slopes, corrected } = this
    for (let i = from; i < to; i++) {
      const slope = slopes[i]
      corrected[i] += slope * slope
      weights[i] -= (rate * slope) / Math.sqrt(corrected[i])
      slopes[i] = 0
    }
  }
}
