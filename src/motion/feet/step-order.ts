import { between, type FloorPoint, flat, type Spot } from './foot-reading'

/** A foot's way over the floor. */
export interface Way {
  readonly from: Spot
  readonly to: Spot
  /** Metres. */
  readonly length: number
}

/** Metres, scaled. */
const SOLE = Object.freeze({
  /** From the ankle along the foot: where heel, arch, ball and toes are. */
  points: [-0.04, 0.03, 0.1, 0.16],
  /** The middles of two feet that touch are this far apart. */
  width: 0.09,
})
/** Where a foot is looked at on its way, as shares. */
const ON_THE_WAY = [0.25, 0.5, 0.75, 1]

/**
 * Which of two feet steps first: the one with farther to go, unless it would run into the other. To her
 * right she goes with her right foot, and when she turns the foot on the inside makes room.
 */
export function inOrder<W extends Way>(ways: readonly W[], unit: number): readonly W[] {
  const [first, second] = [...ways].sort((a, b) => b.length - a.length)
  if (!first || !second) return ways
  const room = roomOf(first, second.from, unit)
  const collides = room < SOLE.width * unit && room < roomOf(second, first.from, unit)
  return collides ? [second, first] : [first, second]
}

/** How near a foot comes on its way to one that stands, metres. */
function roomOf({ from, to }: Way, standing: Spot, unit: number): number {
  const still = soleOf(standing, unit)
  const passed = ON_THE_WAY.flatMap((share) => soleOf(between(from, to, share), unit))
  return Math.min(...passed.flatMap((point) => still.map((other) => flat(point, other))))
}

function soleOf({ x, z, yaw }: Spot, unit: number): FloorPoint[] {
  return SOLE.points.map((along) => ({
    x: x + along * unit * Math.sin(yaw),
    z: z + along * unit * Math.cos(yaw),
  }))
}
