import { easedAt, smoothstep } from '../../options/easing'

/** How far she has come on a way at a part of its time, and when she has come so far: all 0 to 1. */
export interface Pace {
  readonly at: (time: number) => number
  readonly when: (share: number) => number
}

/** How long she takes to set out on a way over other poses, and to come to rest (ms). */
const RAMP = 650

/** From one pose straight to the next she speeds up until the middle. */
export const STRAIGHT: Pace = Object.freeze({ at: smoothstep, when: easedAt })

/**
 * Evenly on, but for its beginning and its end: eased like a short way, one of seconds would hardly begin, and hurry in
 * its middle.
 * @param duration ms
 */
export function steadyPace(duration: number): Pace {
  const ramp = Math.min(0.5, RAMP / duration)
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
