import type { WrittenPoseSpec, WrittenSide } from '../../src/poses/written/written-pose'
import { ARM, fitted, OF_ARM, SIDES } from './fit-part'
import { armsFor } from './point-arms'
import type { PosePart } from './read-poses'

/** A leg that is bent by more is part of the pose (degrees). */
const BENT = 28

/** A leg that is folded or raised by more is up (degrees). */
const UP = 40
const BESIDE = 5 // degrees

/** Where a hand only gets on a seat or on the floor. */
const LOW = /thigh|knee|shin|foot|toes|floor/

/** How a pose of hers looks as a whole. */
type Whole = Pick<WrittenPoseSpec, 'support'> & Pick<PosePart, 'sides'>

/** Her legs have a part in it. A sign of her hands can be given in any pose. */
export function isWhole({ support = 'stand', sides }: Whole): boolean {
  const isBent = ({ knee = 0, hip }: WrittenSide) => Math.max(knee, hip?.flexion ?? 0) > BENT
  return support !== 'stand' || SIDES.some((side) => isBent(sides[side]))
}

export const movesArms = ({ sides }: PosePart): boolean => SIDES.some((side) => sides[side].shoulder)
export const shapesHands = ({ sides }: PosePart): boolean => SIDES.some((side) => sides[side].hand)
export const movesLegs = ({ sides }: PosePart): boolean => SIDES.some((side) => sides[side].hip)

/** It says more than how she holds her head. */
export const tellsBody = (part: PosePart): boolean =>
  movesArms(part) || movesLegs(part) || Boolean(part.support ?? part.body ?? part.spine)

/** Bent by more, or with her hands as low, she isn't upright (degrees). */
const DOWN = 40
const isDown = ({ body, spine, contacts = [] }: PosePart): boolean =>
  (body?.lean ?? 0) + (spine?.bend ?? 0) > DOWN ||
  contacts.some(({ part, on }) => OF_ARM.test(part) && LOW.test(on))

/** One part laid over another. An arm or a leg that it tells of is all its own, and lets go of what it touched. */
export function laidOver(under: PosePart, told: PosePart): PosePart {
  const over = fitted(under, told)
  // Whoever sits down or gets up doesn't keep the legs or the lean of the pose before.
  const { support = 'stand' } = under
  const isElsewhere =
    over.support !== undefined && (over.support !== support || (support === 'stand' && isDown(under)))
  const isUp = isElsewhere && !/^(?:crouch|kneel|sit)/.test(over.support ?? '')
  const { body, spine, head, airborne_cm: _, contacts = [], ...rest } = under
  const base: PosePart = gazing(isElsewhere ? rest : under, over)
  const letsGo = ({ part, on }: { readonly part: string; readonly on: string }) => {
    const side = SIDES.find((one) => part.startsWith(one))
    if (!side) return isElsewhere
    const { shoulder, hip } = over.sides[side]
    const isGone = isUp && LOW.test(on)
    return OF_ARM.test(part) ? isGone || shoulder !== undefined : isElsewhere || hip !== undefined
  }
  // An arm that lay on her lap hangs once she is up.
  const stayed = (side: (typeof SIDES)[number]): WrittenSide => {
    const lies = contacts.some(
      ({ part, on }) => part.startsWith(side) && /hand|finger/.test(part) && LOW.test(on),
    )
    return isUp && lies ? {} : under.sides[side]
  }
  const laid: PosePart = {
    ...base,
    ...over,
    only: under.only === over.only ? over.only : undefined,
    body: { ...base.body, ...over.body },
    spine: { ...base.spine, ...over.spine },
    head: { ...base.head, ...over.head },
    contacts: [...contacts.filter((touch) => !letsGo(touch)), ...(over.contacts ?? [])],
    sides: {
      left: limbs(stayed('left'), over.sides.left, isElsewhere),
      right: limbs(stayed('right'), over.sides.right, isElsewhere),
    },
  }
  return isElsewhere ? laid : onSameLegs(laid, under, movesLegs(over))
}

/** What is left of where she looked: told to look elsewhere she forgets it, and so she does when the hand that she looks at drops. */
function gazing(under: PosePart, over: PosePart): PosePart {
  const { looksAt, looksHere, looksAside, ...blind } = under
  const isElsewhere = over.looksAt ?? over.looksHere ?? over.looksAside
  if (isElsewhere || (over.head && (looksAt || looksHere)))
    return { ...blind, head: { ...blind.head, turn: 0 } }
  const { shoulder, elbow = 0 } = (looksAt && over.sides[looksAt]) || {}
  const drops = shoulder && (shoulder.raise ?? 0) < HANGS && elbow < HANGS
  return drops ? { ...blind, head: {} } : under
}

/** How far a hip folds (degrees). */
const FURTHEST = 120
/** Where her legs hang from her, or lie with her. */
const FREE = /^(?:air|lie_)/
/** An arm that is raised by less hangs (degrees). */
const HANGS = 30

/**
 * As she leans by more or less than before, her hips fold for her legs to stay where they are, and her arms hang still.
 * @param areTold Her legs go where they were told to.
 */
export function onSameLegs(pose: PosePart, before: PosePart, areTold = false): PosePart {
  const by = (pose.body?.lean ?? 0) - (before.body?.lean ?? 0)
  if (by === 0 || FREE.test(pose.support ?? '')) return pose
  const bentOf = ({ body, spine }: PosePart) => (body?.lean ?? 0) + (spine?.bend ?? 0)
  const inSpace = armsFor(before.sides, -bentOf(before))
  const hanging = armsFor(inSpace, bentOf(pose))
  const upright = (side: (typeof SIDES)[number]): WrittenSide => {
    const { hip, ...own } = pose.sides[side]
    const isFree = !pose.contacts?.some(({ part }) => part.startsWith(side) && OF_ARM.test(part))
    const stays = isFree && own.shoulder && own.shoulder === before.sides[side].shoulder
    const hangs = stays && (inSpace[side].shoulder?.raise ?? 0) < HANGS
    const flexion = Math.min(FURTHEST, (hip?.flexion ?? 0) + (areTold || own.foot === 'off' ? 0 : by))
    return {
      ...own,
      ...(hip && { hip: { ...hip, flexion } }),
      ...(hangs && { shoulder: hanging[side].shoulder }),
    }
  }
  return { ...pose, sides: { left: upright('left'), right: upright('right') } }
}

function limbs(under: WrittenSide, over: WrittenSide, isElsewhere: boolean): WrittenSide {
  const stays = Object.entries(under).filter(([joint]) =>
    ARM.includes(joint) ? !over.shoulder : !over.hip && !isElsewhere,
  )
  const { hip, knee = 0, foot } = under
  // "Spread your legs" tells nothing of how high they are; one foot beside the other is down.
  const isDown = foot === 'off' && (over.hip?.abduction ?? 0) < BESIDE
  const isUp = !isDown && (foot === 'off' || Math.max(knee, hip?.flexion ?? 0) > UP)
  const keepsHeight = isUp && !isElsewhere && over.hip && over.hip.flexion === undefined
  const height = keepsHeight && { knee, ...(foot && { foot }), hip: { ...hip, ...over.hip } }
  return { ...Object.fromEntries(stays), ...over, ...height }
}
