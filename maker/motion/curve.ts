import { smoothstep } from '../forms/curve'

/**
 * A key of a curve: time in seconds, value, and, where the motion must not ease, the speed (units per second)
 * at which it arrives and at which it leaves (the arriving speed, unless told). A throw leaves the ground at
 * speed v and lands at -v: between two such keys the curve is an exact parabola.
 */
export type Key = readonly [time: number, value: number, arrive?: number, leave?: number]

export type Curve = (time: number) => number

/**
 * A smooth curve through the keys that never overshoots them: it rests at every high and low and flows through
 * the keys between. With `lap` it repeats after that many seconds; without, it holds its first and last value.
 */
export function curve(keys: readonly Key[], lap?: number): Curve {
  const sorted = [...keys].sort((a, b) => a[0] - b[0])
  const first = sorted[0]
  if (!first) return () => 0
  if (sorted.length === 1) return () => first[1]
  const all = lap ? wrapped(sorted, lap) : sorted
  const speeds = all.map((key, i) => key[2] ?? easedSpeed(all[i - 1], key, all[i + 1]))
  const start = lap ? first[0] : Number.NEGATIVE_INFINITY
  return (time) => {
    const t = lap ? start + mod(time - start, lap) : time
    let i = 0
    while (i < all.length - 1 && all[i + 1][0] <= t) i++
    const a = all[i]
    const b = all[i + 1]
    if (!b || t <= a[0]) return a[1]
    return hermite(a[1], a[3] ?? speeds[i], b[1], speeds[i + 1], b[0] - a[0], (t - a[0]) / (b[0] - a[0]))
  }
}

/** The keys with their neighbours from the laps before and after, so that speeds match across the seam. */
function wrapped(keys: readonly Key[], lap: number): Key[] {
  const moved = (key: Key, by: number): Key => [key[0] + by, key[1], key[2], key[3]]
  return [moved(keys.at(-1)!, -lap), ...keys, moved(keys[0], lap), moved(keys[1], lap)]
}

/** Zero at highs, lows and ends; elsewhere the harmonic mean of the slopes on both sides. */
function easedSpeed(before: Key | undefined, key: Key, after: Key | undefined): number {
  if (!before || !after) return 0
  const back = key[0] - before[0]
  const ahead = after[0] - key[0]
  const rise = (key[1] - before[1]) / back
  const next = (after[1] - key[1]) / ahead
  if (rise * next <= 0) return 0
  const near = 2 * ahead + back
  const far = ahead + 2 * back
  return (near + far) / (near / rise + far / next)
}

function hermite(a: number, leave: number, b: number, arrive: number, span: number, t: number): number {
  const t2 = t * t
  const t3 = t2 * t
  return (
    (2 * t3 - 3 * t2 + 1) * a +
    (t3 - 2 * t2 + t) * span * leave +
    (3 * t2 - 2 * t3) * b +
    (t3 - t2) * span * arrive
  )
}

/** 0 before `from`, 1 after `to`, eased between. */
export const ramp = (time: number, from: number, to: number): number => smoothstep(from, to, time)

/** The remainder with the sign of the divisor: a place in a lap, also for times before it. */
export function mod(value: number, by: number): number {
  return ((value % by) + by) % by
}
