import type { WrittenPoseSpec, WrittenSide } from '../../src/poses/written/written-pose'
import type { PosePart } from './read-poses'

/** A leg that is bent by more is part of the pose (degrees). */
const BENT = 28

const ARM: readonly string[] = ['shoulder', 'elbow', 'forearm', 'hand']
const OF_ARM = /hand|finger|elbow/
/** Where a hand only gets on a seat or on the floor. */
const LOW = /thigh|knee|shin|foot|floor/

const SIDES = ['left', 'right'] as const

/** Her hips and knees where she doesn't stand, at least (degrees): legs apart or crossed stay folded there. */
const FOLDED: Readonly<Partial<Record<string, { readonly flexion: number; readonly knee: number }>>> = {
  sit_chair: { flexion: 92, knee: 92 },
  sit_floor: { flexion: 84, knee: 0 },
  kneel: { flexion: 0, knee: 92 },
}

/** Bent forwards by more she lies or stands on her hands (degrees). */
const UPRIGHT = 60
/** A lower arm hangs (degrees). */
const RAISED = 30

const armIn = (side: WrittenSide): WrittenSide =>
  Object.fromEntries(Object.entries(side).filter(([joint]) => ARM.includes(joint)))

/** How a pose of hers looks as a whole. */
type Whole = Pick<WrittenPoseSpec, 'support'> & Pick<PosePart, 'sides'>

/** Her legs have a part in it. A sign of her hands can be given in any pose. */
export function isWhole({ support = 'stand', sides }: Whole): boolean {
  const isBent = ({ knee = 0, hip }: WrittenSide) => Math.max(knee, hip?.flexion ?? 0) > BENT
  return support !== 'stand' || SIDES.some((side) => isBent(sides[side]))
}

export const movesArms = ({ sides }: PosePart): boolean => SIDES.some((side) => sides[side].shoulder)
export const movesBothArms = ({ sides }: PosePart): boolean => SIDES.every((side) => sides[side].shoulder)
export const shapesHands = ({ sides }: PosePart): boolean => SIDES.some((side) => sides[side].hand)
export const movesLegs = ({ sides }: PosePart): boolean => SIDES.some((side) => sides[side].hip)

/** It says more than how she holds her head. */
export const tellsBody = (part: PosePart): boolean =>
  movesArms(part) || movesLegs(part) || Boolean(part.support ?? part.body ?? part.spine)

/** An arm that is told by itself points where it is told to, however she bends forwards in the pose that it is laid over. */
export function pointing(over: PosePart, { body, spine }: PosePart): PosePart {
  const bent = (body?.lean ?? 0) + (spine?.bend ?? 0)
  if (over.contacts?.length || Math.abs(bent) > UPRIGHT) return over
  const inSpace = (side: WrittenSide): WrittenSide => {
    const { raise = 0, dir = 0 } = side.shoulder ?? {}
    if (raise < RAISED) return side
    const ahead = Math.cos((dir * Math.PI) / 180)
    return { ...side, shoulder: { ...side.shoulder, raise: Math.min(180, raise + bent * ahead) } }
  }
  return { ...over, sides: { left: inSpace(over.sides.left), right: inSpace(over.sides.right) } }
}

/** One part laid over another. An arm or a leg that it tells of is all its own, and lets go of what it touched. */
export function laidOver(under: PosePart, over: PosePart): PosePart {
  if (over.only === 'bends' && under.only !== 'bends') return laidOver(under, bending(under, over))
  if (over.only === 'turns hands') return laidOver(under, turning(under, over))
  // Whoever sits down or gets up doesn't keep the legs or the lean of the pose before.
  const isElsewhere = over.support !== undefined && over.support !== (under.support ?? 'stand')
  const { body, spine, airborne_cm: _, contacts = [], ...rest } = under
  const base: PosePart = isElsewhere ? rest : under
  const folded = over.support ? undefined : FOLDED[under.support ?? 'stand']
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
  return {
    ...base,
    ...over,
    only: under.only === over.only ? over.only : undefined,
    body: { ...base.body, ...over.body },
    spine: { ...base.spine, ...over.spine },
    head: { ...base.head, ...over.head },
    contacts: [...contacts.filter((touch) => !letsGo(touch)), ...(over.contacts ?? [])],
    sides: {
      left: limbs(stayed('left'), legFolded(over.sides.left, folded), isElsewhere),
      right: limbs(stayed('right'), legFolded(over.sides.right, folded), isElsewhere),
    },
  }
}

/** Palms turn and shoulders rise where her arms are, if those were told. */
function turning(under: PosePart, over: PosePart): PosePart {
  if (!movesArms(under)) return { ...over, only: undefined }
  const { sides } = under
  const turned = (side: (typeof SIDES)[number]): WrittenSide => {
    const { shoulder, forearm, hand } = over.sides[side]
    const arm = armIn(sides[side])
    if (!arm.shoulder) return {}
    const { shrug = 0 } = shoulder ?? {}
    return {
      ...arm,
      ...(forearm && { forearm }),
      ...(hand && { hand }),
      shoulder: { shrug, ...arm.shoulder },
    }
  }
  const kept = under.contacts?.filter(({ part }) => OF_ARM.test(part))
  return { ...over, contacts: kept, only: undefined, sides: { left: turned('left'), right: turned('right') } }
}

function legFolded(side: WrittenSide, folded: (typeof FOLDED)[string]): WrittenSide {
  const { hip, knee = 0, foot } = side
  if (!hip || !folded) return side
  const flexion = Math.max(hip.flexion ?? 0, folded.flexion)
  return { ...side, hip: { ...hip, flexion }, knee: foot === 'off' ? knee : Math.max(knee, folded.knee) }
}

/** Bent elbows and knees for limbs of which some may be put somewhere already: only those bend then, and stay there. */
function bending({ sides, contacts = [] }: PosePart, over: PosePart): PosePart {
  const held = SIDES.filter((side) => contacts.some(({ part }) => part.startsWith(side) && OF_ARM.test(part)))
  const lifted = SIDES.filter((side) => sides[side].foot === 'off')
  const bent = (side: (typeof SIDES)[number]): WrittenSide => {
    const own = Object.entries(sides[side])
    const { shoulder, hip, knee = 0 } = sides[side]
    const { shoulder: out, hip: forwards, knee: bend = 0 } = over.sides[side]
    if (out && held.length > 0) {
      const arm = armIn(sides[side])
      const dir = Math.max(shoulder?.dir ?? 0, out.dir ?? 0)
      return held.includes(side) ? { ...arm, shoulder: { ...shoulder, dir } } : {}
    }
    if (!forwards || !hip) return over.sides[side]
    const leg = Object.fromEntries(own.filter(([joint]) => !ARM.includes(joint)))
    if (lifted.length > 0) return lifted.includes(side) ? { ...leg, knee: Math.max(knee, bend) } : {}
    // On the floor a knee bends only along with her hip.
    const flexion = Math.max(hip.flexion ?? 0, forwards.flexion ?? 0)
    return { ...leg, hip: { ...hip, flexion }, knee: Math.max(knee, bend) }
  }
  const all = { left: bent('left'), right: bent('right') }
  const kept = contacts.filter(({ part }) => {
    const side = SIDES.find((one) => part.startsWith(one))
    return side && (OF_ARM.test(part) ? all[side].shoulder : all[side].hip)
  })
  return { ...over, only: undefined, contacts: kept, sides: all }
}

function limbs(under: WrittenSide, over: WrittenSide, isElsewhere: boolean): WrittenSide {
  const stays = Object.entries(under).filter(([joint]) =>
    ARM.includes(joint) ? !over.shoulder : !over.hip && !isElsewhere,
  )
  return { ...Object.fromEntries(stays), ...over }
}
