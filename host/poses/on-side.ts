import {
  armIn,
  both,
  legIn,
  mirrored,
  movesArms,
  NAMED_SIDES,
  type NamedSide,
  OF_ARM,
  OTHER,
  onOtherSide,
} from './limbs'
import type { PosePart } from './read-poses'

/** Whether words speak of one of a pair, whichever: then it is her right one. */
export const isOne = (words: string): boolean =>
  /\b(?:one|a|an|your|top) (?:arm|hand|leg|foot|knee|fist|finger|palm|thumb)\b/.test(words)

const STOOD = /\b(?:stand|balance|hop)\w* on (?:your )?(left|right) (?:leg|foot)\b/
const LIMB = /\b(left|right) (?:hand|arm|fist|palm|finger|thumb|one)\b/
const PLACE = /\b(left|right) (?!hand|arm\b|fist|palm|finger|thumb|one)\w/
/** "Both hands on one knee". */
const ONE_PLACE = /\bon one (?:knee|thigh|hip|shoulder|foot)\b/
const DOES = /\b(left|right) (?:hand|arm|leg|foot|knee|fist|side|elbow)\b/
const ANY = /\b(left|right)\b/
/** Words for which she needs both hands. "Hold your chin" takes one. */
const PAIR =
  /\b(?:both|hug|hugging|wrap|hands|arms|fists|palms|fingers|fingertips|eyes|ears|cheeks|face|knees|thighs|shoulders|toes|feet|ankles|heels|shins|legs|hips|lap)\b/
/** "Two thumbs up", but not the two of a pose that is the second of its name. */
const BOTH = /\b(?:both|two (?:hands|arms|fists|thumbs))\b/
const ALIKE = 15 // degrees

const sideIn = (said: RegExp, words: string) => said.exec(words)?.[1] as NamedSide | undefined

/** A part without what one of her arms does. */
function withoutArm(part: PosePart, arm: NamedSide): PosePart {
  const contacts = part.contacts?.filter((touch) => !(touch.part.startsWith(arm) && OF_ARM.test(touch.part)))
  return { ...part, contacts, sides: { ...part.sides, [arm]: legIn(part.sides[arm]) } }
}

/** A pose by its name, done with the arm or the leg that is named, or with both hands. */
export function withSide(part: PosePart, words: string): PosePart {
  const { sides, contacts = [] } = part
  if (BOTH.test(words) && sides.right.hand) {
    const isArm = (touch: { readonly part: string }) => OF_ARM.test(touch.part)
    const own = contacts.filter((touch) => isArm(touch) && touch.part.startsWith('right'))
    return {
      ...part,
      contacts: [...contacts.filter((touch) => !isArm(touch)), ...own, ...own.map(onOtherSide)],
      sides: both((side) => ({ ...armIn(sides.right), ...legIn(sides[side]) })),
    }
  }
  // Of two arms that do the same, the one that is named does it.
  const arm = sideIn(LIMB, words)
  if (arm && areAlike(sides)) return withoutArm(part, OTHER[arm])
  // The leg that she stands on isn't the one that does it.
  const stood = sideIn(STOOD, words)
  const side = stood ? OTHER[stood] : (sideIn(DOES, words) ?? sideIn(ANY, words))
  return side && side !== (part.named ?? 'right') ? mirrored(part) : part
}

/** A part as it is told of her left or her right, or of one of both. */
export function onSide(part: PosePart, words: string): PosePart {
  const { named = 'right', sides, contacts = [] } = part
  const isSame = (of: typeof legIn) => JSON.stringify(of(sides.left)) === JSON.stringify(of(sides.right))
  // Arms that do different things do them together.
  if (
    NAMED_SIDES.every((side) => sides[side].shoulder) &&
    isSame(legIn) &&
    isSame(armIn) &&
    contacts.length > 0
  )
    return touching(part, words)
  const side = sideIn(ANY, words)
  const one = side ?? (isOne(words) ? 'right' : undefined)
  const isTold = Object.keys(sides.left).length > 0
  // What is written for both goes to the side that is named.
  if (isSame((own) => own) && one && isTold)
    return { ...part, sides: both((own) => (own === one ? sides.left : {})) }
  if (/\bboth\b/.test(words) && !isTold) return { ...part, sides: both(() => sides.right) }
  return side && side !== named ? mirrored(part) : part
}

/** Hands that lie somewhere on her: one of them, when one or its place is named. */
function touching(part: PosePart, words: string): PosePart {
  const place = sideIn(PLACE, words) ?? (ONE_PLACE.test(words) ? 'right' : undefined)
  // By itself a hand goes where it is written to: to its own ear, and to the other shoulder.
  const nearest = NAMED_SIDES.find((side) =>
    part.contacts!.some((touch) => touch.part === `${side}_hand` && touch.on.startsWith(`${place}_`)),
  )
  const isOne = !part.support && !PAIR.test(words)
  const one = sideIn(LIMB, words) ?? (isOne ? (nearest ?? 'right') : undefined)
  const { contacts, ...told } = one ? withoutArm(part, OTHER[one]) : part
  const there = (on: string) => (place ? on.replace(/^(?:left|right)/, place) : on)
  return { ...told, contacts: contacts?.map((touch) => ({ ...touch, on: there(touch.on) })) }
}

/** Whether both arms do the same, within a few degrees. */
export function areAlike(sides: PosePart['sides']): boolean {
  const [a, b] = NAMED_SIDES.map((side) => sides[side])
  const isNear = (one = 0, other = 0) => Math.abs(one - other) < ALIKE
  return (
    movesArms({ sides }) &&
    isNear(a.shoulder?.raise, b.shoulder?.raise) &&
    isNear(a.shoulder?.dir, b.shoulder?.dir) &&
    isNear(a.elbow, b.elbow) &&
    a.hand === b.hand
  )
}
