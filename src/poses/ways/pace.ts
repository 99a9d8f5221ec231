import { easedAt, smoothstep } from '../../skeleton/easing'
import { PACES } from '../../skeleton/paces'

/** How far she has come on a way at a part of its time, and when she has come so far: all 0 to 1. */
export interface Pace {
  readonly at: (time: number) => number
  readonly when: (share: number) => number
}

/** From one pose straight to the next she speeds up until the middle. */
export const STRAIGHT: Pace = Object.freeze({ at: smoothstep, when: easedAt })

/**
 * Evenly on, but for its beginning and its end: eased like a short way, one of seconds would hardly begin, and hurry in
 * its middle.
 * @param duration ms
 */
export function steadyPace(duration: number): Pace {
  const ramp = Math.min(0.5, PACES.way.ramp / duration)
  const speed = 1 / (1 - ramp)
  const ramped = (speed * ramp) / 2
  return {
    at(time) {
      if (time < ramp) return (speed * time ** 2) / (2 * ramp)
      return time > 1 - ramp ? 1 - (speed * (1 - time) ** 2) / (2 * ramp) : speed * (time - ramp / 2)
    },
    when(share) {
      if (share < ramped) return Math.sqrt((2 * ramp * share) / speed)
      return share > 1 - ramped ? 1 - Math.sqrt((2 * ramp * (1 - share)) / speed) : share / speed + ramp / 2
    },
  }
}

/** How many places to either side of one where she would hurry she is slower as well: she brakes, and gets going again. */
const BRAKES = 2

/**
 * The same way, slower wherever she would hurry.
 * @param duration ms
 * @param least How long she takes at least from each of so many even places of the way to the next one (ms)
 */
export function unhurried(
  pace: Pace,
  duration: number,
  least: readonly number[],
): { readonly pace: Pace; readonly duration: number } {
  const places = least.length
  /** When she would be at each place (ms). */
  const early = Array.from({ length: places + 1 }, (_, i) => duration * pace.when(i / places))
  const slower = least.map((ms, i) => Math.max(1, ms / (early[i + 1] - early[i])))
  const near = (values: readonly number[], i: number) => values.slice(Math.max(0, i - BRAKES), i + BRAKES + 1)
  const highest = slower.map((_, i) => Math.max(...near(slower, i)))
  const factors = highest.map((_, i) => {
    const around = near(highest, i)
    return around.reduce((sum, factor) => sum + factor, 0) / around.length
  })
  const late = [0]
  for (const [i, factor] of factors.entries()) late.push(late[i] + factor * (early[i + 1] - early[i]))
  const lasts = late[places]
  return {
    duration: lasts,
    pace: {
      at: (time) => pace.at(between(late, early, time * lasts) / duration),
      when: (share) => between(early, late, duration * pace.when(share)) / lasts,
    },
  }
}

/** What one rising row of numbers has where the other one has `value`. */
function between(from: readonly number[], to: readonly number[], value: number): number {
  let i = 0
  while (i < from.length - 2 && from[i + 1] < value) i++
  return to[i] + ((to[i + 1] - to[i]) * (value - from[i])) / (from[i + 1] - from[i])
}
