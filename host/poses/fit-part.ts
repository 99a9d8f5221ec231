import type { WrittenSide } from '../../src/poses/written/written-pose'
import { legOf, mirrored } from './on-side'
import { type PosePart, readPoses } from './read-poses'

export const SIDES = ['left', 'right'] as const

/** The joints of an arm; the others are her leg's. */
export const ARM: readonly string[] = ['shoulder', 'elbow', 'forearm', 'hand']
/** What of a touch belongs to an arm. */
export const OF_ARM = /hand|finger|elbow/

const PARTS: ReadonlyMap<string, PosePart> = new Map(
  readPoses('parts.txt').map(({ name, part }) => [name, part]),
)

/** How far she leans at most who sits on the floor (degrees). */
const SITS_UP = 0
/** A leg that is lifted off the floor where she sits (degrees). */
const LIFTED = 28
const ON_FEET: readonly string[] = ['stand', 'crouch', 'lean_wall']

interface Folded {
  readonly flexion: number
  readonly knee: number
}

/** Her hips and knees where she doesn't stand, at least (degrees): legs apart or crossed stay folded there. */
const FOLDED: Readonly<Partial<Record<string, Folded>>> = {
  sit_chair: { flexion: 92, knee: 92 },
  sit_floor: { flexion: 92, knee: 0 },
  kneel: { flexion: 0, knee: 92 },
}

/** Where a hand or an elbow rests on her legs. */
const LAP = /thigh|knee/

/** A lower arm hangs (degrees). */
const RAISED = 30

/** A part as it goes with what is told of her already: a bent knee with a lifted leg, palms up with arms out to the sides. */
export function fitted(under: PosePart, part: PosePart): PosePart {
  const { support = 'stand', body, contacts = [] } = under
  const { instead = {}, only } = part
  const rests = (limb: RegExp) => contacts.some(({ part, on }) => limb.test(part) && LAP.test(on))
  const resting = (rests(/hand$/) && instead.lap) || (rests(/elbow$/) && instead.elbows)
  const other = PARTS.get(resting || instead[support] || '')
  if (other && (resting || part.support)) return fitted(under, other)
  if (!other && only === 'bends' && under.only !== 'bends') return fitted(under, bending(under, part))
  if (!other && only === 'turns hands') return fitted(under, turning(under, part))
  const over = other ? inPlace(part, other) : part
  if (over.support || ON_FEET.includes(support)) return over
  const folded = FOLDED[support]
  const lifted = SIDES.filter((side) => over.sides[side].foot === 'off')
  const own = (side: (typeof SIDES)[number]): WrittenSide => {
    // Written for where she sits.
    if (other) return over.sides[side]
    // To lift one leg she stands on the other; where something else bears her, that one stays as it is.
    const told = lifted.length === 1 && lifted[0] !== side ? armIn(over.sides[side]) : over.sides[side]
    return folded ? legFolded(told, folded, body?.lean) : told
  }
  const told = { ...over, sides: { left: own('left'), right: own('right') } }
  // With her legs straight on the floor her hips go no farther: her back bends.
  const rest = support === 'sit_floor' ? (over.body?.lean ?? 0) - SITS_UP : 0
  if (rest <= 0) return told
  return {
    ...told,
    body: { ...over.body, lean: SITS_UP },
    spine: { bend: (under.spine?.bend ?? 0) + rest, ...over.spine },
  }
}

/** What another part tells in place of one: of her legs alone, or of arms with all that goes with them. */
function inPlace({ instead: _, ...over }: PosePart, there: PosePart): PosePart {
  const { body: { turn: __, ...body } = {}, ...other } = over.isMirrored ? mirrored(there) : there
  const hasArms = SIDES.some((side) => over.sides[side].shoulder)
  // Arms round one knee leave the other leg where it is.
  const isLegMeant = (side: (typeof SIDES)[number]) =>
    !over.contacts?.length || over.contacts.some(({ on }) => on.startsWith(side))
  const [left, right] = SIDES.map((side): WrittenSide => {
    const { shoulder } = over.sides[side]
    const leg = isLegMeant(side) ? legOf(other.sides[side]) : {}
    if (shoulder) return { ...armIn(other.sides[side]), ...leg }
    return hasArms || Object.keys(over.sides[side]).length > 0 ? leg : {}
  })
  const told = { ...over, sides: { left, right }, ...(other.spine && { body, spine: other.spine }) }
  if (!hasArms) return { ...told, contacts: other.contacts?.filter(({ part }) => !OF_ARM.test(part)) }
  const isTold = ({ part }: { readonly part: string }) =>
    over.contacts?.some((touch) => touch.part.split('_')[0] === part.split('_')[0])
  return { ...told, contacts: other.contacts?.filter(isTold) }
}

function legFolded(side: WrittenSide, folded: Folded, lean = 0): WrittenSide {
  const { hip, knee = 0, foot } = side
  if (!hip) return side
  const flexion = Math.max(
    hip.flexion ?? 0,
    folded.flexion + lean + (foot === 'off' && folded.knee === 0 ? LIFTED : 0),
  )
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
