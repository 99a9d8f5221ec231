/**
 * Holds a value between two ends that it only ever comes near: unchanged in the middle, and slowing down
 * within `knee` of each end, so that a joint never stops dead.
 */
export function softLimit(x: number, least: number, most: number, knee = 10): number {
  const k = Math.max(1e-6, Math.min(knee, (most - least) / 2))
  if (x > most - k) return most - k * Math.exp(-(x - (most - k)) / k)
  if (x < least + k) return least + k * Math.exp((x - (least + k)) / k)
  return x
}
