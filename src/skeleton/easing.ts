/**
 * Moves `value` towards `target` as far as it gets in `elapsed` ms with the time constant `tau` (ms),
 * so that the result is the same at any frame rate. Without a positive `tau` it arrives at once.
 */
export function approach(value: number, target: number, elapsed: number, tau: number): number {
  return tau > 0 ? value + (target - value) * (1 - Math.exp(-elapsed / tau)) : target
}

/** The nearest value between two ends. */
export const clamp = (value: number, least: number, most: number): number =>
  Math.min(most, Math.max(least, value))

/** So much of the way from one value to another. */
export const lerp = (from: number, to: number, share: number): number => from + (to - from) * share

/** Clamps to 0..1; anything that is no number counts as 0. */
export const unit = (value = 0): number => Math.min(1, Math.max(0, value || 0))

/** Eases 0..1 in and out; anything outside counts as the nearer end. */
export function smoothstep(x: number): number {
  const u = unit(x)
  return u * u * (3 - 2 * u)
}

/** 0 at the first end, 1 at the second, and smooth between them. Unpacked, the ends would leave a list behind at each call. */
export const ramp = (x: number, ends: readonly number[]): number =>
  smoothstep((x - ends[0]) / (ends[1] - ends[0]))

/** When a smooth step has got so far, 0 to 1. */
export const easedAt = (e: number): number => 0.5 - Math.sin(Math.asin(1 - 2 * e) / 3)
