import { Vector3 } from 'three'
import { SIDES } from '../../skeleton/sides'
import { isFresh } from './floor'
import { flat } from './foot-reading'
import type { Footing, FootingGoal, FootingOptions } from './footing'
import { footFloor, isLow, type PoseReading } from './measures'
import { ankleAt } from './pins'
import { flies } from './step-feet'
import { FOOTING } from './tuning'

/** A handed-back pelvis may still be lowered by this, metres, scaled. */
const LEVEL = 0.001

/** Whether something else moves her from here on, and starts from what was drawn, with her weight where it was. */
export function takesOver(footing: Footing, goal: FootingGoal | null): boolean {
  if (footing.keyChanged) return startsAsDrawn(footing)
  return isFresh(footing, goal) && goal?.drawn === true && goal.id !== footing.passedId
}

/** Whether the source has her hips where they were drawn, not where the one before had them: a talking clip keeps those of her stance. */
function startsAsDrawn({ balance, lowering, rise, shown, hips }: Footing): boolean {
  const given = shown.clone().sub(balance.off)
  given.y += lowering.x - rise.x
  const at = new Vector3().setFromMatrixPosition(hips)
  return at.distanceToSquared(shown) <= at.distanceToSquared(given)
}

/** Whether the source gets her legs back. Sitting, kneeling or lying she has no use for planted feet, except on the way there or back. */
export function releases(footing: Footing, { release, goal }: FootingOptions): boolean {
  const { change } = footing
  const changes = goal !== null && change?.id === goal.id && change.floor !== null
  return release || (!changes && isLowered(footing, FOOTING.CROUCH))
}

/** Whether the source is shown as it is: a walk, a jump, or a source that has got her legs back. */
export function showsAsItIs(footing: Footing, { mode, goal }: FootingOptions): boolean {
  if (mode !== 'stand' || (goal?.drawn && needsNoFeet(footing, goal))) return true
  // A change that began without her feet ends without them: its steps would begin where it did.
  if (goal && goal.id === footing.passedId) return true
  const aloft = flies(footing) && !isLowered(footing)
  if (footing.free) return footing.release || aloft
  return (footing.release && handedBack(footing)) || (aloft && joined(footing))
}

/** From here on the source is shown as it is. */
export function letPass(footing: Footing): void {
  footing.free = true
  footing.balance.off.y -= footing.lowering.x
  Object.assign(footing.lowering, { x: 0, v: 0, want: 0 })
  footing.plan = null
  footing.planId = null
  for (const side of SIDES) {
    const foot = footing.feet[side]
    foot.hold = { mode: 'free' }
    foot.creep = null
    foot.drawn = foot.src
  }
}

const isLowered = ({ natural, hips }: Footing, share?: number): boolean =>
  isLow(natural, hips.elements[13], share)

/** Whether a change goes by without a step: through the air, or from her knees to her heels. */
function needsNoFeet(footing: Footing, goal: FootingGoal): boolean {
  const { natural, unit } = footing
  const { first, last } = footing.ends(goal)
  if (!first) return false
  const [fromLow, toLow] = [first, last].map(({ pelvis }) => isLow(natural, pelvis, FOOTING.CROUCH))
  // A lifted foot would press its knee into the floor.
  if (fromLow && toLow) return !goal.ground && !goal.lifts
  const aloft = ({ feet }: PoseReading) =>
    SIDES.every((side) => footFloor(natural, side, feet[side]) > FOOTING.CONTACT * unit)
  return !fromLow && !toLow && (aloft(first) || aloft(last))
}

function handedBack({ feet, plan, lowering, unit }: Footing): boolean {
  const settled = SIDES.every((side) => {
    const { hold } = feet[side]
    return hold.mode === 'carried' && hold.settled === 1
  })
  return settled && !plan && lowering.x <= LEVEL * unit
}

/** Whether both feet are where the source has them, or so near that nobody sees them get there in the air. */
function joined({ feet, unit }: Footing): boolean {
  return SIDES.every((side) => {
    const foot = feet[side]
    const { hold, src } = foot
    if (hold.mode === 'follow' && hold.k === 1) return true
    return hold.mode !== 'step' && flat(ankleAt(foot), src) < FOOTING.SETTLE * unit
  })
}
