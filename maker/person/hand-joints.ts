import { add, cross, dot, normalize, type Vec3 } from '../forms/vec3'

/**
 * One finger in the hand's own frame, millimetres from the wrist: towards the fingertips, out of the back of
 * the hand, towards the thumb.
 */
export interface Finger {
  readonly name: string
  readonly knuckle: Vec3
  readonly lengths: readonly [number, number, number]
  /** Degrees towards the thumb. */
  readonly spread: number
  /** Degrees that each joint bends towards the palm at rest. */
  readonly curl: readonly [number, number, number]
  /** Radius at each joint and at the tip. */
  readonly radii: readonly [number, number, number, number]
  /** Roll of its bones about their length, degrees. */
  readonly roll: number
}

export interface HandFrame {
  readonly wrist: Vec3
  /** Unit axes in model space: towards the fingertips, out of the back of the hand, towards the thumb. */
  readonly along: Vec3
  readonly back: Vec3
  readonly thumb: Vec3
}

/** The frame of a hand that goes on straight from its forearm, with the thumb turned towards `thumb`. */
export function handFrame(wrist: Vec3, along: Vec3, thumb: Vec3): HandFrame {
  const x = normalize(along)
  const z = normalize(add(thumb, x, -dot(thumb, x)))
  return { wrist, along: x, back: cross(z, x), thumb: z }
}

/** A point in the hand's frame (millimetres) as a point in model space (metres). */
export function fromHand(hand: HandFrame, point: Vec3): Vec3 {
  const part = (i: 0 | 1 | 2) =>
    hand.wrist[i] + (point[0] * hand.along[i] + point[1] * hand.back[i] + point[2] * hand.thumb[i]) / 1000
  return [part(0), part(1), part(2)]
}

/** A finger's three joints and its tip, in the hand's frame. */
export function fingerPoints(finger: Finger): Vec3[] {
  const points = [finger.knuckle]
  const spread = (finger.spread * Math.PI) / 180
  let bend = 0
  for (let i = 0; i < 3; i++) {
    bend += (finger.curl[i]! * Math.PI) / 180
    const [x, y, z] = points[i]!
    const length = finger.lengths[i]!
    points.push([
      x + length * Math.cos(bend) * Math.cos(spread),
      y - length * Math.sin(bend),
      z + length * Math.cos(bend) * Math.sin(spread),
    ])
  }
  return points
}

/** A point of the model (metres) in the hand's frame (millimetres). */
export function toHand({ wrist, along, back, thumb }: HandFrame, x: number, y: number, z: number): Vec3 {
  const [a, b, c] = [(x - wrist[0]) * 1000, (y - wrist[1]) * 1000, (z - wrist[2]) * 1000]
  return [
    a * along[0] + b * along[1] + c * along[2],
    a * back[0] + b * back[1] + c * back[2],
    a * thumb[0] + b * thumb[1] + c * thumb[2],
  ]
}
