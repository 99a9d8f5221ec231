import type { PoseChange } from './change'
import { laidOver, onSameLegs } from './lay-over'
import { both, legsInOrder, mirrored, NAMED_SIDES, type NamedSide, OTHER } from './limbs'
import { type PosePart, readPoses } from './read-poses'

const STEPS: ReadonlyMap<string, PosePart> = new Map(
  readPoses('small-steps.txt').map(({ name, part }) => [name, part]),
)
const TIMES = { little: 0.5, some: 1, lot: 2 }
/** Knees of a lunge (degrees). */
const STRAIGHT = 12
const BENT = 50
/** A leg that is farther out is stretched to the side and not back (degrees). */
const ASIDE = 25

/** Whether a change is a step from a written pose to the next. A hand is carried where it is, others are about all of her. */
export const isStep = ({ what }: PoseChange): boolean => STEPS.has(what)

/** The pose that she is in after a small change. Only what it names is another one; what she rests on bears her still. */
export function stepped(pose: PosePart, { what, side, amount }: PoseChange): PosePart {
  const lifted = NAMED_SIDES.find((one) => pose.sides[one].foot === 'off')
  const one = what.startsWith('foot') && lifted ? lifted : 'right'
  const [ahead, behind] = legsInOrder(pose)
  const named = {
    front: ahead,
    back: behind,
    one,
    other: OTHER[one],
    left: 'left',
    right: 'right',
    both: null,
  }[side]
  // On one leg she lifts the one that she stands on by changing legs.
  if (what === 'foot up' && lifted && named === OTHER[lifted] && (pose.support ?? 'stand') === 'stand')
    return mirrored(pose)
  // With the foot that was up she stands on both, the other one no longer on its toes.
  const isMeant = (own: NamedSide) => named === null || own === named || what === 'foot flat'
  const { only, contacts: _, aside, ...step } = stepIn(pose, what)
  const told = { ...step, sides: both((own) => (isMeant(own) ? step.sides[own] : {})) }
  if (only !== 'adds') return laidOver(pose, told)
  return { ...onSameLegs(added(pose, told, TIMES[amount]), pose), aside: pose.aside ?? aside }
}

/** A step as it is taken on her legs: one that is stretched out in a lunge stays straight. */
function stepIn({ sides }: PosePart, what: string): PosePart {
  const [left, right] = NAMED_SIDES.map((side) => sides[side].knee ?? 0)
  const isLunge = Math.min(left, right) < STRAIGHT && Math.max(left, right) > BENT
  const { hip } = sides[left > right ? 'right' : 'left']
  const way = (hip?.abduction ?? 0) > ASIDE ? 'one leg aside' : 'one knee bent'
  const step = (isLunge && STEPS.get(`${what}, ${way}`)) || STEPS.get(what)!
  return isLunge && step.named === 'left' && right > left ? mirrored(step) : step
}

/** One on top of the other, angle by angle; words such as "toes" replace each other. */
function added<Part extends object>(under: Part, over: object, times: number): Part {
  const entries = Object.entries(over).map(([name, value]) => {
    const own = under[name as keyof Part]
    if (typeof value === 'number') return [name, (Number(own) || 0) + times * value]
    return [name, typeof value === 'object' ? added(own ?? {}, value, times) : value]
  })
  return { ...under, ...Object.fromEntries(entries) }
}
