import { hangs } from './lay-over'
import {
  armIn,
  both,
  isWhole,
  movesArms,
  movesLegs,
  NAMED_SIDES,
  type NamedSide,
  OF_ARM,
  tellsBody,
} from './limbs'
import type { PosePart } from './read-poses'
import type { HeardPose, ToldPart } from './told-pose'

const SEATED = /^sit_|^kneel/
/** Where hands are that bear her, or that she is bent down for. */
const LOW = /floor|foot|toes|shin/

/** Leaning and bending by less she is upright (degrees). */
const UPRIGHT = 10

/**
 * Whether a line changes the pose that she is in. Else it tells another one, on legs of its own.
 * @param isNamed She was asked for that pose by its name, and not limb by limb.
 */
export function staysIn(before: PosePart, { name, part, pieces }: HeardPose, isNamed: boolean): boolean {
  const { support = 'stand' } = before
  const isMeantThere = part.instead?.[support] !== undefined
  // On her heels "hands in your lap" needs no chair.
  if ((part.support ?? support) !== support && !isMeantThere) return false
  // A character or a scene is all of her.
  if (name && !part.isSign) return false
  // "Stand up straight" ends a kick.
  if (part.support === 'stand' && !movesLegs(part) && isWhole(before)) return false
  // Another face is none of that grief: with her head still hanging, an angry one is wicked.
  if (before.isFeeling && support === 'stand' && part.face && !tellsBody(part)) return false
  if (part.only || !tellsBody(part)) return true
  if (support === 'air' || letsGo(before, part)) return false
  // A sign of her hands ends a kick or a lunge.
  if (name) return !isNamed || givesSigns(before)
  // Of a zombie nothing but a tilted head would be left.
  const isOver = isNamed && !before.isFeeling && !isWhole(before)
  if (isOver && NAMED_SIDES.every((side) => part.sides[side].shoulder)) return false
  const isAllOfHer = pieces.some(({ part }) => part.body && movesArms(part) && movesLegs(part))
  if (SEATED.test(support) && !isAllOfHer) return true
  return isMeantThere || !(movesArms(part) && movesLegs(part))
}

/** Whether she can as well give a sign there: on a stool, at a wall, or upright on one leg. In the splits she can't. */
function givesSigns({ support = 'stand', body, spine, sides }: PosePart): boolean {
  if (support !== 'stand') return /^(?:sit_chair|lean_wall)$/.test(support)
  const isUpright = [body?.lean, body?.tilt, spine?.bend].every((angle = 0) => Math.abs(angle) < UPRIGHT)
  const feet = NAMED_SIDES.map((side) => sides[side].foot)
  return isUpright && feet.includes('off') && feet.includes(undefined)
}

/** Whether a part takes away all the hands that bear her, or that she is bent down for. */
function letsGo({ support = 'stand', contacts = [] }: PosePart, { sides }: PosePart): boolean {
  const held = contacts.filter(({ part, on }) => OF_ARM.test(part) && LOW.test(on))
  const goes = (part: string) => NAMED_SIDES.some((side) => part.startsWith(side) && sides[side].shoulder)
  return /^(?:stand|hands)$/.test(support) && held.length > 0 && held.every(({ part }) => goes(part))
}

/** What is told of the pose that she is in. However she is turned there, she stays; told to stand she straightens up. */
export function onHer({ isNamed, part }: ToldPart, before: PosePart): ToldPart {
  const { aside: _, ...told } = isNamed ? signOf(part, before) : part
  if (told.support !== 'stand') return { isNamed, part: told }
  const body = { lean: 0, tilt: 0, ...told.body }
  return { isNamed, part: { ...told, body, spine: { bend: 0, side: 0, twist: 0, ...told.spine } } }
}

/** What a pose by its name adds to the one that she is in: her legs and her back stay as they are, and so does an arm that rests. */
function signOf({ reply, face, head, contacts, sides }: PosePart, before: PosePart): PosePart {
  const isResting = (side: NamedSide) =>
    !before.sides[side].shoulder ||
    before.contacts?.some(({ part, on }) => part.startsWith(side) && OF_ARM.test(part) && LOW.test(on))
  const isIdle = (side: NamedSide) => hangs(sides[side]) && isResting(side)
  return { reply, face, head, contacts, sides: both((side) => (isIdle(side) ? {} : armIn(sides[side]))) }
}
