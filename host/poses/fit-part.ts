import type { WrittenSide } from '../../src/poses/written/written-pose'
import type { PosePart } from './read-poses'

export const SIDES = ['left', 'right'] as const

/** The joints of an arm; the others are her leg's. */
export const ARM: readonly string[] = ['shoulder', 'elbow', 'forearm', 'hand']
/** What of a touch belongs to an arm. */
export const OF_ARM = /hand|finger|elbow/

interface Folded {
  readonly flexion: number
  readonly knee: number
}

/** Her hips and knees where she doesn't stand, at least (degrees): legs apart or crossed stay folded there. */
const FOLDED: Readonly<Partial<Record<string, Folded>>> = {
  sit_chair: { flexion: 92, knee: 92 },
  sit_floor: { flexion: 84, knee: 0 },
  kneel: { flexion: 0, knee: 92 },
}

/** A leg that is closer in than this crosses the other one (degrees). */
const CROSSED = -15
const OVER_THE_OTHER: WrittenSide = {
  hip: { flexion: 104, abduction: -18 },
  knee: 76,
  ankle: { flex: -15 },
  foot: 'off',
}

/** Bent forwards by more she lies or stands on her hands (degrees). */
const UPRIGHT = 60
/** A lower arm hangs (degrees). */
const RAISED = 30

/** A part as it goes with what is told of her already: a bent knee with a lifted leg, palms up with arms out to the sides. */
export function fitted(under: PosePart, over: PosePart): PosePart {
  if (over.only === 'bends' && under.only !== 'bends') return fitted(under, bending(under, over))
  if (over.only === 'turns hands') return fitted(under, turning(under, over))
  const folded = over.support ? undefined : FOLDED[under.support ?? 'stand']
  if (!folded) return over
  const { left, right } = over.sides
  const sides = { left: legFolded(left, folded), right: legFolded(right, folded) }
  // On a chair one leg goes over the other: beside it its foot would be in the other one's way.
  const isOver = under.support === 'sit_chair' && (right.hip?.abduction ?? 0) < CROSSED
  return { ...over, sides: isOver ? { ...sides, right: { ...sides.right, ...OVER_THE_OTHER } } : sides }
}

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

function legFolded(side: WrittenSide, folded: Folded): WrittenSide {
  const { hip, knee = 0, foot } = side
  if (!hip) return side
  const flexion = Math.max(hip.flexion ?? 0, folded.flexion)
  return { ...side, hip: { ...hip, flexion }, knee: foot === 'off' ? knee : Math.max(knee, folded.knee) }
}

/** Palms turn and shoulders rise where her arms are, if those were told. */
function turning(under: PosePart, over: PosePart): PosePart {
  if (!SIDES.some((side) => under.sides[side].shoulder)) return { ...over, only: undefined }
  const { sides } = under
  const turned = (side: (typeof SIDES)[number]): WrittenSide => {
    const { shoulder, forearm, hand } = over.sides[side]
    const arm = armIn(sides[side])
    if (!arm.shoulder) return {}
    if (hangs(arm) && over.sides[side].shoulder) return over.sides[side]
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

/** An arm that nobody put anywhere. */
const hangs = ({ shoulder, elbow = 0 }: WrittenSide): boolean =>
  (shoulder?.raise ?? 0) < RAISED && elbow < RAISED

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

/** A side's arm by itself. */
export const armIn = (side: WrittenSide): WrittenSide =>
  Object.fromEntries(Object.entries(side).filter(([joint]) => ARM.includes(joint)))
