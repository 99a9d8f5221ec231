import type { Random } from '../../src/looks/seeded'

/** Rows of a layer, and how much of each comes in. */
export interface Inputs {
  readonly rows: Int32Array
  readonly amounts: Float32Array
}

/** Weighs what comes in for each of `width` sums. The more often a weight was corrected, the less it still changes. */
export class Layer {
  private readonly slopes: Float32Array
  private readonly corrected: Float32Array
  private readonly touched = new Set<number>()

  /** Begins with small weights of all kinds: equal ones would all learn the same. */
  constructor(
    private readonly weights: Float32Array,
    private readonly width: number,
    size: number,
    random: Random,
  ) {
    this.slopes = new Float32Array(weights.length)
    this.corrected = new Float32Array(weights.length).fill(1e-8)
    for (let i = 0; i < weights.length; i++) weights[i] = size * (2 * random() - 1)
  }

  /** Notes by how much the sums were wrong. */
  correct({ rows, amounts }: Inputs, wrong: Float32Array): void {
    const { slopes, width, touched } = this
    for (let i = 0; i < rows.length; i++) {
      const [amount, row] = [amounts[i], rows[i] * width]
      if (amount === 0) continue
      touched.add(rows[i])
      for (let j = 0; j < width; j++) slopes[row + j] += amount * wrong[j]
    }
  }

  /** Each input's part in what was wrong, as far as it came in. */
  partsIn({ rows, amounts }: Inputs, wrong: Float32Array, parts: Float32Array): void {
    const { weights, width } = this
    for (let i = 0; i < rows.length; i++) {
      let part = 0
      for (let j = 0; amounts[i] > 0 && j < width; j++) part += weights[rows[i] * width + j] * wrong[j]
      parts[i] = part
    }
  }

  /** Learns from all that was wrong since the last time. */
  step(rate: number): void {
    const { weights, slopes, corrected, width, touched } = this
    for (const row of touched) {
      const end = (row + 1) * width
      for (let i = row * width; i < end; i++) {
        const slope = slopes[i]
        corrected[i] += slope * slope
        weights[i] -= (rate * slope) / Math.sqrt(corrected[i])
        slopes[i] = 0
      }
    }
    touched.clear()
  }
}

/** What inputs come to, for each of the sums. */
export function sumUp(weights: Float32Array, { rows, amounts }: Inputs, sums: Float32Array): void {
  const width = sums.length
  sums.fill(0)
  for (let i = 0; i < rows.length; i++) {
    const [amount, row] = [amounts[i], rows[i] * width]
    if (amount === 0) continue
    for (let j = 0; j < width; j++) sums[j] += amount * weights[row + j]
  }
}
