import type { WrittenPoseSpec, WrittenSide } from '../../src/poses/written/written-pose'
import { ARM, fitted, OF_ARM, SIDES } from './fit-part'
import type { PosePart } from './read-poses'

/** A leg that is bent by more is part of the pose (degrees). */
const BENT = 28

/** Where a hand only gets on a seat or on the floor. */
const LOW = /thigh|knee|shin|foot|floor/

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

/** One part laid over another. An arm or a leg that it tells of is all its own, and lets go of what it touched. */
export function laidOver(under: PosePart, told: PosePart): PosePart {
  const over = fitted(under, told)
  // Whoever sits down or gets up doesn't keep the legs or the lean of the pose before.
  const isElsewhere = over.support !== undefined && over.support !== (under.support ?? 'stand')
  const { body, spine, head, airborne_cm: _, contacts = [], ...rest } = under
  const base: PosePart = isElsewhere ? rest : under
  const letsGo = ({ part, on }: { readonly part: string; readonly on: string }) => {
    const side = SIDES.find((one) => part.startsWith(one))
    if (!side) return isElsewhere
    const { shoulder, hip } = over.sides[side]
    const isGone = isElsewhere && LOW.test(on)
    return OF_ARM.test(part) ? isGone || shoulder !== undefined : isElsewhere || hip !== undefined
  }
  // An arm that lay on her lap hangs once she is up.
  const stayed = (side: (typeof SIDES)[number]): WrittenSide => {
    const lies = contacts.some(({ part, on }) => part === `${side}_hand` && LOW.test(on))
    return isElsewhere && lies ? {} : under.sides[side]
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
  return isElsewhere || movesLegs(over) ? laid : onSameLegs(laid, under)
}

/** How far a hip folds (degrees). */
const FURTHEST = 120
/** Where her legs hang from her, or lie with her. */
const FREE = /^(?:air|lie_)/

/** Her legs stay where they are as she leans by more or less than before: her hips fold by as much. */
export function onSameLegs(pose: PosePart, before: PosePart): PosePart {
  const by = (pose.body?.lean ?? 0) - (before.body?.lean ?? 0)
  if (by === 0 || FREE.test(pose.support ?? '')) return pose
  const folded = (side: WrittenSide): WrittenSide =>
    side.hip && side.foot !== 'off'
      ? { ...side, hip: { ...side.hip, flexion: Math.min(FURTHEST, (side.hip.flexion ?? 0) + by) } }
      : side
  return { ...pose, sides: { left: folded(pose.sides.left), right: folded(pose.sides.right) } }
}

function limbs(under: WrittenSide, over: WrittenSide, isElsewhere: boolean): WrittenSide {
  const stays = Object.entries(under).filter(([joint]) =>
    ARM.includes(joint) ? !over.shoulder : !over.hip && !isElsewhere,
  )
  return { ...Object.fromEntries(stays), ...over }
}
