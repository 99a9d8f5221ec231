import type { Values } from '../../motion/pose'
import { reader } from '../../motion/readings'

/** A hand as numbers that can be blended: degrees of each joint, or of the whole hand. */
export type Fingers = Readonly<Record<string, number | readonly number[]>>

/** How late fingers follow the upper arm, and each one the finger before it, seconds. */
const LATE = { first: 0.09, next: 0.012 }

/** A hand's shape as channels: its difference from the hand at ease. `null` is the hand at ease itself. */
export function fingerChannels(relaxed: Fingers, shape: Fingers | null): Record<string, number> {
  const channels: Record<string, number> = {}
  for (const [name, at] of Object.entries(relaxed)) {
    const to = shape ? shape[name] : at
    if (typeof at === 'number') channels[name] = (typeof to === 'number' ? to : 0) - at
    else
      at.forEach((from, i) => {
        channels[`${name}${i}`] = (typeof to === 'object' ? to[i]! : 0) - from
      })
  }
  return channels
}

/** The hand's shape at a time. */
export function fingersAt(
  relaxed: Fingers,
  part: string,
  values: (time: number) => Values,
  time: number,
): Fingers {
  return Object.fromEntries(
    Object.entries(relaxed).map(([name, at], i) => {
      const value = reader(values(time - LATE.first - LATE.next * i))
      if (typeof at === 'number') return [name, at + value(part, name)]
      return [name, at.map((bends, joint) => bends + value(part, `${name}${joint}`))]
    }),
  )
}
