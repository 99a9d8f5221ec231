/** One measured figure and what it is measured against, both from the same run. */
export interface Measurement {
  label: string
  value: number
  against: number
  unit: string
}

/** The middle one of several tries, which one slow try doesn't move. */
export function median(values: readonly number[]): number {
  return [...values].sort((a, b) => a - b)[values.length >> 1]
}
