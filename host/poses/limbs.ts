import type { WrittenSide } from '../../src/poses/written/written-pose'
import type { PosePart } from './read-poses'

export const NAMED_SIDES = ['left', 'right'] as const
export type NamedSide = (typeof NAMED_SIDES)[number]
export const OTHER = { left: 'right', right: 'left' } as const
export type Touch = NonNullable<PosePart['contacts']>[number]

const ARM: readonly string[] = ['shoulder', 'elbow', 'forearm', 'hand']
/** What of a touch belongs to an arm. */
export const OF_ARM = /hand|finger|elbow/

/** Both her sides, each as it is told. */
export const both = (of: (side: NamedSide) => WrittenSide): PosePart['sides'] => ({
  left: of('left'),
  right: of('right'),
})
/** Nothing said of her limbs. */
export const NOTHING = both(() => ({}))

/** A side's arm by itself, and its leg. */
export const armIn = limbOf(true)
export const legIn = limbOf(false)

function limbOf(isArm: boolean): (side: WrittenSide) => WrittenSide {
  return (side) => Object.fromEntries(Object.entries(side).filter(([joint]) => ARM.includes(joint) === isArm))
}

const tells =
  (joint: keyof WrittenSide) =>
  ({ sides }: Pick<PosePart, 'sides'>): boolean =>
    NAMED_SIDES.some((side) => sides[side][joint] !== undefined)
export const movesArms = tells('shoulder')
export const movesLegs = tells('hip')
export const shapesHands = tells('hand')
export const setsFeet = tells('foot')

/** It says more than how she holds her head. */
export const tellsBody = (part: PosePart): boolean =>
  movesArms(part) || movesLegs(part) || Boolean(part.support ?? part.body ?? part.spine)

/** A leg that is bent by more is part of the pose (degrees). */
const BENT = 28

/** Her legs have a part in it. A sign of her hands can be given in any pose. */
export const isWhole = ({ support = 'stand', sides }: PosePart): boolean =>
  support !== 'stand' ||
  NAMED_SIDES.some((side) => Math.max(sides[side].knee ?? 0, sides[side].hip?.flexion ?? 0) > BENT)

const otherSide = (place: string): string =>
  place.replace(/^(?:left|right)/, (side) => OTHER[side as NamedSide])

/** A touch by her other hand, or by her other foot. */
export const onOtherSide = (touch: Touch): Touch => ({
  ...touch,
  part: otherSide(touch.part),
  on: otherSide(touch.on),
})

/** The same with her left and right exchanged. */
export function mirrored(pose: PosePart): PosePart {
  const { body, spine, head, sides, support, looksAt, looksAside, contacts = [], ...part } = pose
  const turned = <Angles extends object>(angles: Angles | undefined, ...names: readonly string[]) =>
    angles &&
    (Object.fromEntries(
      Object.entries(angles).map(([name, angle]) => [name, names.includes(name) ? -angle : angle]),
    ) as Angles)
  return {
    ...part,
    isMirrored: !part.isMirrored,
    ...(support && { support: support.replace(/left|right/, (side) => OTHER[side as NamedSide]) }),
    ...(looksAt && { looksAt: OTHER[looksAt] }),
    ...(looksAside && { looksAside: -looksAside }),
    body: turned(body, 'turn', 'tilt'),
    spine: turned(spine, 'side', 'twist'),
    head: turned(head, 'tilt', 'turn'),
    sides: { left: sides.right, right: sides.left },
    contacts: contacts.map(onOtherSide),
  }
}

/** Her leg that is in front, and the one behind it. */
export const legsInOrder = ({ sides }: Pick<PosePart, 'sides'>): readonly NamedSide[] =>
  NAMED_SIDES.toSorted((a, b) => (sides[b].hip?.flexion ?? 0) - (sides[a].hip?.flexion ?? 0))

/** Of legs crossed over each other, how the upper one lies on the lower one. */
export const legsOver = (contacts: readonly Touch[] = []): Touch | undefined =>
  contacts.find(({ part, on }) => part.endsWith('knee') && on.endsWith('knee'))
