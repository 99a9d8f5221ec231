import type { Finger } from './hand-joints'

/** What lies in a hand: how far a point of the hand's frame is from it, millimetres. */
export type HeldThing = (along: number, back: number, thumb: number) => number

export interface Bar {
  /** Its middle in the hand's frame. */
  readonly at: readonly [along: number, back: number, thumb: number]
  /** Half its breadth along the fingers and out of the palm. */
  readonly half: readonly [along: number, back: number]
  readonly round: number
  /** How much farther along the fingers it lies for every millimetre towards the thumb. */
  readonly slant: number
}

/** A bar with rounded edges that lies across the palm. */
export const bar =
  ({ at, half, round, slant }: Bar): HeldThing =>
  (along, back, thumb) => {
    const x = Math.abs(along - at[0] - slant * (thumb - at[2])) - half[0] + round
    const y = Math.abs(back - at[1]) - half[1] + round
    return Math.hypot(Math.max(x, 0), Math.max(y, 0)) + Math.min(Math.max(x, y), 0) - round
  }

/** Degrees that the joints of a finger bend at most. */
const FARTHEST = [92, 105, 62] as const
/** Flesh gives way under a grip, millimetres. */
const GIVE = 1
/** A finger begins to touch this far along each of its bones: nearer the joint there is the fold. */
const TOUCHES = [0.5, 0.75, 1]

/** The finger's bends from rest, in degrees, that lay it round a thing, bone by bone from the knuckle. */
export function closedRound(finger: Finger, held: HeldThing): [number, number, number] {
  const thumb = finger.knuckle[2]
  let [x, y] = finger.knuckle
  let direction = 0
  const bends = finger.lengths.map((length, i) => {
    const thick = finger.radii[i + 1]! - GIVE
    const end = (bend: number, share: number) => {
      const turn = ((direction + bend) * Math.PI) / 180
      return [x + share * length * Math.cos(turn), y - share * length * Math.sin(turn)] as const
    }
    let bend = 0
    while (bend < FARTHEST[i]! && TOUCHES.every((share) => held(...end(bend, share), thumb) > thick)) bend++
    ;[x, y] = end(bend, 1)
    direction += bend
    return bend - finger.curl[i]!
  })
  return bends as [number, number, number]
}
