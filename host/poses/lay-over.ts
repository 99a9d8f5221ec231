import type { WrittenPoseSpec, WrittenSide } from '../../src/poses/written/written-pose'
import type { PosePart } from './read-poses'

/** A leg that is bent by more is part of the pose (degrees). */
const BENT = 28

const ARM: readonly string[] = ['shoulder', 'elbow', 'forearm', 'hand']
const OF_ARM = /hand|finger|elbow/

const SIDES = ['left', 'right'] as const

/** How a pose of hers looks as a whole. */
type Whole = Pick<WrittenPoseSpec, 'support'> & Pick<PosePart, 'sides'>

/** Her legs have a part in it. A sign of her hands can be given in any pose. */
export function isWhole({ support = 'stand', sides }: Whole): boolean {
  const isBent = ({ knee = 0, hip }: WrittenSide) => Math.max(knee, hip?.flexion ?? 0) > BENT
  return support !== 'stand' || SIDES.some((side) => isBent(sides[side]))
}

export const movesArms = ({ sides }: PosePart): boolean => SIDES.some((side) => sides[side].shoulder)
export const movesLegs = ({ sides }: PosePart): boolean => SIDES.some((side) => sides[side].hip)

/** It says more than how she holds her head. */
export const tellsBody = (part: PosePart): boolean =>
  movesArms(part) || movesLegs(part) || Boolean(part.support ?? part.body ?? part.spine)

/** One part laid over another. An arm or a leg that it tells of is all its own, and lets go of what it touched. */
export function laidOver(under: PosePart, over: PosePart): PosePart {
  if (over.isBend && !under.isBend) return laidOver(under, bending(under, over))
  // Whoever sits down or gets up doesn't keep the legs or the lean of the pose before.
  const isElsewhere = over.support !== undefined && over.support !== (under.support ?? 'stand')
  const { body, spine, airborne_cm: _, contacts = [], ...rest } = under
  const base: PosePart = isElsewhere ? rest : under
  const letsGo = ({ part }: { readonly part: string }) => {
    const side = SIDES.find((one) => part.startsWith(one))
    if (!side) return isElsewhere
    const { shoulder, hip } = over.sides[side]
    return OF_ARM.test(part) ? shoulder !== undefined : isElsewhere || hip !== undefined
  }
  return {
    ...base,
    ...over,
    isBend: under.isBend === true && over.isBend === true,
    body: { ...base.body, ...over.body },
    spine: { ...base.spine, ...over.spine },
    head: { ...base.head, ...over.head },
    contacts: [...contacts.filter((touch) => !letsGo(touch)), ...(over.contacts ?? [])],
    sides: {
      left: limbs(under.sides.left, over.sides.left, isElsewhere),
      right: limbs(under.sides.right, over.sides.right, isElsewhere),
    },
  }
}

/** Bent elbows and knees as they are for limbs whose hand or foot is put somewhere already: there it stays. */
function bending({ sides, contacts = [] }: PosePart, over: PosePart): PosePart {
  const kept = contacts.filter(({ part }) => {
    const side = SIDES.find((one) => part.startsWith(one))
    return side && (OF_ARM.test(part) ? over.sides[side].shoulder : over.sides[side].hip)
  })
  const bent = (side: (typeof SIDES)[number]): WrittenSide => {
    const [own, { shoulder, hip, ...joints }] = [sides[side], over.sides[side]]
    const isHeld = kept.some(({ part }) => part.startsWith(side) && OF_ARM.test(part))
    const { dir = 0 } = own.shoulder ?? {}
    if (shoulder && isHeld) {
      const arm = Object.entries(own).filter(([joint]) => ARM.includes(joint))
      return {
        ...Object.fromEntries(arm),
        shoulder: { ...own.shoulder, dir: Math.max(dir, shoulder.dir ?? 0) },
      }
    }
    if (!hip || !own.hip) return over.sides[side]
    const { flexion = 0 } = own.hip
    const leg = Object.entries(own).filter(([joint]) => !ARM.includes(joint))
    return {
      ...Object.fromEntries(leg),
      // On the floor a knee bends only along with her hip.
      hip: { ...own.hip, flexion: own.foot === 'off' ? flexion : Math.max(flexion, hip.flexion ?? 0) },
      knee: Math.max(own.knee ?? 0, joints.knee ?? 0),
    }
  }
  return { ...over, isBend: false, contacts: kept, sides: { left: bent('left'), right: bent('right') } }
}

function limbs(under: WrittenSide, over: WrittenSide, isElsewhere: boolean): WrittenSide {
  const stays = Object.entries(under).filter(([joint]) =>
    ARM.includes(joint) ? !over.shoulder : !over.hip && !isElsewhere,
  )
  return { ...Object.fromEntries(stays), ...over }
}
