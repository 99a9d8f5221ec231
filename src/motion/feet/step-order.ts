import { otherSide, type Side, type Sides } from '../../skeleton/sides'
import { flat, type Spot, spotBetween } from './foot-reading'

/** A step over the floor. */
interface Step {
  readonly side: Side
  readonly to: Spot
}

/** Metres, scaled. */
const SOLE = Object.freeze({
  /** From the ankle along the foot: where heel, arch, ball and toes are. */
  points: [-0.04, 0.03, 0.1, 0.16],
  /** The middles of two feet that touch are this far apart. */
  width: 0.09,
  /** Nearer than this one has stepped on the other. */
  past: 0.045,
})
/** Where a foot is looked at on its way, as shares. */
const ON_THE_WAY = [0.25, 0.5, 0.75, 1]

/**
 * The order in which her feet take their steps: by turns, the foot with farther to go first unless another is told to
 * lead. Where they would run into each other the other one leads, or one foot goes all its way before the other follows.
 */
export function inOrder<S extends Step>(
  { l, r }: Sides<readonly S[]>,
  from: Sides<Spot>,
  unit: number,
  leads: Side | null = null,
): readonly S[] {
  if (!l.length || !r.length) return l.length ? l : r
  const way = (side: Side, steps: readonly S[]) => flat(from[side], steps.at(-1)?.to ?? from[side])
  const [first, second] = (leads ?? (way('r', r) > way('l', l) ? 'r' : 'l')) === 'r' ? [r, l] : [l, r]
  const orders = [
    alternate(first, second),
    alternate(second, first),
    [...first, ...second],
    [...second, ...first],
  ]
  let best = orders[0]!
  let most = 0
  for (const order of orders) {
    const room = Math.min(roomIn(order, from, unit), SOLE.width * unit)
    if (room > most) [best, most] = [order, room]
  }
  return best
}

/** One foot's steps between the other's, as long as both have some. */
function alternate<S>(a: readonly S[], b: readonly S[]): S[] {
  return Array.from({ length: Math.max(a.length, b.length) }, (_, i) => [a[i], b[i]])
    .flat()
    .filter((step) => step !== undefined)
}

/** How near her feet come to each other in an order of steps, metres. */
export function roomIn(steps: readonly Step[], from: Sides<Spot>, unit: number): number {
  const at = { ...from }
  let least = Number.POSITIVE_INFINITY
  for (const { side, to } of steps) {
    least = Math.min(least, roomOf(at[side], to, at[otherSide(side)], unit))
    at[side] = to
  }
  return least
}

/** Whether a foot gets past one that stands without its leg going through the other. */
export const passes = (from: Spot, to: Spot, standing: Spot, unit: number): boolean =>
  roomOf(from, to, standing, unit) > SOLE.past * unit

/** Whether a place for one foot lies beyond the other one, where her legs would cross. */
export function isBeyond(side: Side, { x, z }: Spot, standing: Spot): boolean {
  const left = (x - standing.x) * Math.cos(standing.yaw) - (z - standing.z) * Math.sin(standing.yaw)
  return side === 'l' ? left < 0 : left > 0
}

/** How near a foot comes on its way to one that stands, metres. */
function roomOf(from: Spot, to: Spot, standing: Spot, unit: number): number {
  const { x, z, yaw } = standing
  const [ahead, across] = [Math.cos(yaw) * unit, Math.sin(yaw) * unit]
  let least = Number.POSITIVE_INFINITY
  for (const share of ON_THE_WAY) {
    const at = spotBetween(from, to, share)
    const [forth, aside] = [Math.cos(at.yaw) * unit, Math.sin(at.yaw) * unit]
    for (const along of SOLE.points) {
      for (const other of SOLE.points) {
        const dx = at.x + along * aside - x - other * across
        const dz = at.z + along * forth - z - other * ahead
        least = Math.min(least, dx * dx + dz * dz)
      }
    }
  }
  return Math.sqrt(least)
}
