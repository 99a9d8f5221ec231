import type { WrittenSide } from '../../src/poses/written/written-pose'
import type { PosePart } from './read-poses'

type Side = 'left' | 'right'
type Touch = NonNullable<PosePart['contacts']>[number]
const OTHER = { left: 'right', right: 'left' } as const

/** Nothing said of her limbs. */
export const NOTHING: PosePart['sides'] = { left: {}, right: {} }

/** Whether words speak of one of a pair, whichever: then it is her right one. */
export const isOne = (words: string): boolean =>
  /\b(?:one|a|an|your) (?:arm|hand|leg|foot|knee|fist|finger|palm|thumb)\b/.test(words)

const STOOD = /\b(?:stand|balance|hop)\w* on (?:your )?(left|right) (?:leg|foot)\b/
const LIMB = /\b(left|right) (?:hand|arm|fist|palm|finger|thumb|one)\b/
const PLACE = /\b(left|right) (?!hand|arm\b|fist|palm|finger|thumb|one)\w/
/** Words for which she needs both hands. "Hold your chin" takes one. */
const PAIR =
  /\b(?:both|hug|hugging|wrap|hands|arms|fists|palms|fingers|fingertips|eyes|ears|cheeks|face|knees|thighs|shoulders|toes|feet|ankles|heels|shins|legs|hips|lap)\b/
/** "Two thumbs up", but not the two of a pose that is the second of its name. */
const BOTH = /\b(?:both|two (?:hands|arms|fists|thumbs))\b/
const ARM = /_(?:hand|elbow|finger)$/
const ALIKE = 15 // degrees

/** A pose by its name, done with the arm or the leg that is named, or with both hands. */
export function withSide(part: PosePart, words: string): PosePart {
  const { sides, contacts = [] } = part
  if (BOTH.test(words) && sides.right.hand) {
    const own = contacts.filter(({ part }) => part.startsWith('right') && ARM.test(part))
    const others = contacts.filter(({ part }) => !ARM.test(part))
    const left = { ...sides.left, ...sides.right, ...legOf(sides.left) }
    return {
      ...part,
      contacts: [...others, ...own, ...own.map(onOtherSide)],
      sides: { left, right: sides.right },
    }
  }
  const [, stood] = STOOD.exec(words) ?? []
  const [, limb] = /\b(left|right) (?:hand|arm|leg|foot|knee|fist|side|elbow)\b/.exec(words) ?? []
  const told = limb ?? /\b(?:left|right)\b/.exec(words)?.[0]
  // The leg that she stands on isn't the one that does it.
  const side = (stood ? OTHER[stood as Side] : told) as Side | undefined
  const arm = LIMB.exec(words)?.[1] as Side | undefined
  // Of two arms that do the same, the one that is named does it.
  if (arm && areAlike(sides)) {
    const free = OTHER[arm]
    const contacts = part.contacts?.filter((touch) => !(touch.part.startsWith(free) && ARM.test(touch.part)))
    return { ...part, contacts, sides: { ...sides, [free]: legOf(sides[free]) } }
  }
  return side && side !== (part.named ?? 'right') ? mirrored(part) : part
}

/** A part as it is told of her left or her right, or of one of both. */
export function onSide(part: PosePart, words: string): PosePart {
  const { named = 'right', sides, contacts = [] } = part
  const isOfBoth = sides.left.shoulder !== undefined && sides.right.shoulder !== undefined
  const [limb, place] = [LIMB, PLACE].map((said) => said.exec(words)?.[1] as Side | undefined)
  const isEven = JSON.stringify(legOf(sides.left)) === JSON.stringify(legOf(sides.right))
  if (isOfBoth && isEven && contacts.length > 0)
    return touching(part, limb, place, !part.support && !PAIR.test(words))
  const side = /\b(?:left|right)\b/.exec(words)?.[0] as Side | undefined
  const isSame = JSON.stringify(sides.left) === JSON.stringify(sides.right)
  const one = side ?? (isOne(words) ? 'right' : undefined)
  // What is written for both goes to the side that is named.
  if (isSame && one && Object.keys(sides.left).length > 0)
    return { ...part, sides: { left: {}, right: {}, [one]: sides.left } }
  if (/\bboth\b/.test(words) && Object.keys(sides.left).length === 0)
    return { ...part, sides: { left: sides.right, right: sides.right } }
  return side && side !== named ? mirrored(part) : part
}

/** Hands that lie somewhere on her: one of them, when one or its place is named. */
function touching(part: PosePart, hand: Side | undefined, place: Side | undefined, isOne: boolean): PosePart {
  const { sides, contacts = [] } = part
  // By itself a hand goes where it is written to: to its own ear, and to the other shoulder.
  const nearest = (['left', 'right'] as const).find((side) =>
    contacts.some((touch) => touch.part === `${side}_hand` && touch.on.startsWith(`${place}_`)),
  )
  const one = hand ?? (isOne ? (nearest ?? 'right') : undefined)
  const free = one && OTHER[one]
  return {
    ...part,
    sides: free ? { ...sides, [free]: legOf(sides[free]) } : sides,
    contacts: contacts
      .filter((touch) => !one || touch.part.startsWith(one) || !ARM.test(touch.part))
      .map((touch) => (place ? { ...touch, on: touch.on.replace(/^(?:left|right)/, place) } : touch)),
  }
}

/** A side without its arm. */
export const legOf = ({ hip, knee, ankle, foot }: WrittenSide): WrittenSide =>
  hip ? { hip, knee, ankle, foot } : {}

/** Whether both arms do the same, within a few degrees. */
export function areAlike({ left, right }: PosePart['sides']): boolean {
  const [a, b] = [left, right].map(({ shoulder = {}, elbow = 0 }) => [
    shoulder.raise ?? 0,
    shoulder.dir ?? 0,
    elbow,
  ])
  return a.every((angle, i) => Math.abs(angle - b[i]) < ALIKE) && left.hand === right.hand
}

const otherSide = (place: string): string => place.replace(/^(left|right)/, (side) => OTHER[side as Side])

const onOtherSide = (touch: Touch): Touch => ({
  ...touch,
  part: otherSide(touch.part),
  on: otherSide(touch.on),
})

/** The same with her left and right exchanged. */
export function mirrored({
  body,
  spine,
  head,
  sides,
  support,
  looksAt,
  looksAside,
  contacts = [],
  ...part
}: PosePart): PosePart {
  const turned = <Angles extends object>(angles: Angles | undefined, names: readonly string[]) =>
    angles &&
    (Object.fromEntries(
      Object.entries(angles).map(([name, angle]) => [name, names.includes(name) ? -angle : angle]),
    ) as Angles)
  return {
    ...part,
    isMirrored: !part.isMirrored,
    ...(support && { support: support.replace(/left|right/, (side) => OTHER[side as Side]) }),
    ...(looksAt && { looksAt: OTHER[looksAt] }),
    ...(looksAside && { looksAside: -looksAside }),
    body: turned(body, ['turn', 'tilt']),
    spine: turned(spine, ['side', 'twist']),
    head: turned(head, ['tilt', 'turn']),
    sides: { left: sides.right as WrittenSide, right: sides.left as WrittenSide },
    contacts: contacts.map(onOtherSide),
  }
}
