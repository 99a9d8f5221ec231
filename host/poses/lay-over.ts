import type { WrittenSide } from '../../src/poses/written/written-pose'
import { armsFor } from './aim'
import {
  armIn,
  both,
  legIn,
  legsOver,
  mirrored,
  movesArms,
  movesLegs,
  NAMED_SIDES,
  type NamedSide,
  OF_ARM,
  type Touch,
} from './limbs'
import { type PosePart, readPoses } from './read-poses'

const PARTS: ReadonlyMap<string, PosePart> = new Map(
  readPoses('parts.txt').map(({ name, part }) => [name, part]),
)

/** Where a hand only gets on a seat or on the floor. */
const LOW = /thigh|knee|shin|foot|toes|floor/
/** Where a hand or an elbow rests on her legs. */
const LAP = /thigh|knee/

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
  const leans = ({ contacts = [] }: PosePart) =>
    contacts.some(({ part, on }) => part.endsWith('elbow') && LAP.test(on))
  // Crossed legs leave no room for her elbows.
  const armsGo = leans(under) && legsOver(over.contacts) !== undefined
  // With neither elbow on her knees any more she sits up.
  const sitsUp =
    armsGo || (leans(under) && !leans(over) && NAMED_SIDES.every((side) => over.sides[side].shoulder))
  const { body, spine, head, airborne_cm: _, contacts = [], ...rest } = under
  const base: PosePart = gazing(isElsewhere || sitsUp ? rest : under, over)
  const stays = ({ part, on }: Touch) => {
    const side = NAMED_SIDES.find((one) => part.startsWith(one))
    const { shoulder, hip } = side ? over.sides[side] : {}
    return OF_ARM.test(part) ? !shoulder && !armsGo && !(isUp && LOW.test(on)) : !hip && !isElsewhere
  }
  const laid: PosePart = {
    ...base,
    ...over,
    only: under.only === over.only ? over.only : undefined,
    body: { ...base.body, ...over.body },
    spine: { ...base.spine, ...over.spine },
    head: { ...base.head, ...over.head },
    contacts: [...contacts.filter(stays), ...(over.contacts ?? [])],
    sides: both((side) => ({
      ...(!over.sides[side].shoulder && !armsGo && armIn(under.sides[side])),
      ...(!over.sides[side].hip && !isElsewhere && legIn(under.sides[side])),
      ...(isElsewhere ? over.sides[side] : onItsPlace(under.sides[side], over.sides[side])),
    })),
  }
  return isElsewhere ? laid : onSameLegs(laid, under, movesLegs(over))
}

/** A leg that only folds or straightens stays as far apart from the other one as it was, and one that goes out as folded. */
function onItsPlace(under: WrittenSide, over: WrittenSide): WrittenSide {
  const { hip: before = {}, knee, foot } = under
  const { hip } = over
  if (!hip || foot === 'off' || over.foot === 'off') return over
  const { abduction, rotation, flexion = 0 } = before
  if (hip.abduction === undefined) return { ...over, hip: { ...hip, abduction, rotation } }
  return hip.flexion === undefined && flexion > FOLDED_HIP
    ? { ...over, hip: { ...hip, flexion }, knee }
    : over
}

/** What is left of where she looked: told to look elsewhere she forgets it, and so she does when the hand that she looks at drops. */
function gazing(under: PosePart, over: PosePart): PosePart {
  const { looksAt, looksHere, looksAside, ...blind } = under
  const isElsewhere = over.looksAt ?? over.looksHere ?? over.looksAside
  if (isElsewhere || (over.head && (looksAt || looksHere)))
    return { ...blind, head: { ...blind.head, turn: 0 } }
  const hand = looksAt && over.sides[looksAt]
  return hand?.shoulder && hangs(hand) ? { ...blind, head: {} } : under
}

/** From here on her hips are bent on purpose (degrees). */
const FOLDED_HIP = 40
/** How far a hip folds (degrees). */
const FURTHEST = 120
/** Where her legs hang from her, or lie with her. */
const FREE = /^(?:air|lie_)/
/** An arm that is raised or bent by less hangs (degrees). */
const HANGS = 30
export const hangs = ({ shoulder, elbow = 0 }: WrittenSide): boolean =>
  (shoulder?.raise ?? 0) < HANGS && elbow < HANGS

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
  const sides = both((side) => {
    const { hip, ...own } = pose.sides[side]
    const isFree = !pose.contacts?.some(({ part }) => part.startsWith(side) && OF_ARM.test(part))
    const isSame = isFree && own.shoulder && own.shoulder === before.sides[side].shoulder
    const flexion = Math.min(FURTHEST, (hip?.flexion ?? 0) + (areTold || own.foot === 'off' ? 0 : by))
    return {
      ...own,
      ...(hip && { hip: { ...hip, flexion } }),
      ...(isSame && hangs({ ...inSpace[side], elbow: 0 }) && { shoulder: hanging[side].shoulder }),
    }
  })
  return { ...pose, sides }
}

const ON_FEET: readonly string[] = ['stand', 'crouch', 'lean_wall']
/** Her hips and knees where she doesn't stand, at least, and a leg that is lifted there (degrees). */
const FOLDED: Readonly<Partial<Record<string, readonly [hip: number, knee: number, lifted: number]>>> = {
  sit_chair: [92, 92, 92],
  sit_floor: [92, 0, 120],
  kneel: [0, 92, 0],
}

/** Hips that are opened by more have her feet wide apart (degrees). */
const APART = 18
/** An arm that is raised by more has its hand above her head (degrees). */
const OVERHEAD = 140

/** A part as it goes with what is told of her already: a bent knee with a lifted leg, palms up with arms out to the sides. */
function fitted(under: PosePart, part: PosePart): PosePart {
  const { support = 'stand', body, contacts = [] } = under
  const { instead = {} } = part
  const rests = (limb: RegExp) => contacts.some(({ part, on }) => limb.test(part) && LAP.test(on))
  const isUp = NAMED_SIDES.every((side) => (under.sides[side].shoulder?.raise ?? 0) > OVERHEAD)
  const resting =
    (rests(/hand$/) && instead.lap) || (rests(/elbow$/) && instead.elbows) || (isUp && instead.up)
  const bends = NAMED_SIDES.filter((side) => part.sides[side].hip)
  const isApart = NAMED_SIDES.every((side) => (under.sides[side].hip?.abduction ?? 0) > APART)
  // With her feet apart she bends one knee to its side.
  const aside = isApart && bends.length === 1 && PARTS.get(instead.apart ?? '')
  if (aside) return bends[0] === 'left' ? mirrored(aside) : aside
  // What reaches for a foot that is up behind her holds it there.
  const lifted = NAMED_SIDES.find((side) => under.sides[side].foot === 'off')
  const held = lifted && PARTS.get(instead.lifted ?? '')
  if (held) return lifted === 'left' ? mirrored(held) : held
  const other = PARTS.get(resting || instead[support] || '')
  if (other && (resting || part.support)) return fitted(under, other)
  const isOnly = /^(?:bends|turns hands|folds)$/.test(part.only ?? '')
  if (!other && isOnly && under.only !== part.only) return fitted(under, into(under, part))
  const over = onItsToes(under, other ? inPlace(part, other) : part)
  if (over.support || ON_FEET.includes(support)) return over
  const isLifted = (side: NamedSide) => over.sides[side].foot === 'off'
  const sides = both((side) => {
    const { hip, knee = 0 } = over.sides[side]
    // Written for where she sits.
    if (other) return over.sides[side]
    // To lift one leg she stands on the other; where something else bears her, that one stays as it is.
    if (!isLifted(side) && NAMED_SIDES.some(isLifted)) return armIn(over.sides[side])
    const [folded, bent, lifted] = FOLDED[support] ?? []
    if (!hip || folded === undefined) return over.sides[side]
    const least = (isLifted(side) ? lifted! : folded) + (body?.lean ?? 0)
    const flexion = Math.max(hip.flexion ?? 0, least)
    return {
      ...over.sides[side],
      hip: { ...hip, flexion },
      knee: isLifted(side) ? knee : Math.max(knee, bent!),
    }
  })
  const { lean = 0, ...own } = over.body ?? {}
  const isFolded = support === 'sit_floor' || legsOver(contacts)
  if (!isFolded || lean <= 0) return { ...over, sides }
  // With her legs on the floor or crossed her hips go no farther: her back bends.
  const { bend = under.spine?.bend ?? 0 } = over.spine ?? {}
  return { ...over, sides, body: own, spine: { ...over.spine, bend: bend + lean } }
}

/** On one leg she goes up on its toes alone: the other one stays lifted. */
function onItsToes({ sides }: PosePart, over: PosePart): PosePart {
  const isUp = (side: NamedSide) => sides[side].foot === 'off' && !over.sides[side].hip
  if (!NAMED_SIDES.some(isUp) || !NAMED_SIDES.every((side) => over.sides[side].foot === 'toes')) return over
  return { ...over, sides: both((side) => (isUp(side) ? armIn(over.sides[side]) : over.sides[side])) }
}

/** What another part tells in place of one: of her legs alone, or of arms with all that goes with them. */
function inPlace({ instead: _, ...over }: PosePart, there: PosePart): PosePart {
  const { body: { turn: __, ...body } = {}, ...other } = over.isMirrored ? mirrored(there) : there
  const hasArms = movesArms(over)
  // Arms round one knee leave the other leg where it is.
  const isLegMeant = (side: NamedSide) =>
    over.contacts?.length
      ? over.contacts.some(({ on }) => on.startsWith(side))
      : hasArms || Object.keys(over.sides[side]).length > 0
  const sides = both((side) => ({
    ...(over.sides[side].shoulder && armIn(other.sides[side])),
    ...(isLegMeant(side) && legIn(other.sides[side])),
  }))
  // How she leans on her feet to lift a leg is nothing for where she rests on her hands.
  const { body: _body, spine: _spine, head: _head, aside: _aside, ...limbs } = over
  const own = movesLegs(over) ? limbs : over
  const told = { ...(other.spine ? { ...over, body, spine: other.spine } : own), sides }
  const isTold = ({ part }: Touch) =>
    over.contacts?.some((touch) => touch.part.split('_')[0] === part.split('_')[0])
  return { ...told, contacts: other.contacts?.filter(hasArms ? isTold : ({ part }) => !OF_ARM.test(part)) }
}

/** What only bends a knee or turns a palm, as it changes limbs that are put somewhere already: they stay there. */
function into({ sides, contacts = [] }: PosePart, over: PosePart): PosePart {
  const isLifted = (side: NamedSide) => sides[side].foot === 'off'
  const isHeld = (side: NamedSide) => contacts.some(({ part }) => part.startsWith(side) && OF_ARM.test(part))
  const changed = both((side) => {
    const [own, told] = [sides[side], over.sides[side]]
    const { shoulder, hip, knee = 0 } = own
    if (told.hip) {
      if (!hip) return told
      if (NAMED_SIDES.some(isLifted))
        return isLifted(side) ? { ...legIn(own), knee: Math.max(knee, told.knee ?? 0) } : {}
      // On the floor a knee bends only along with her hip.
      const flexion = Math.max(hip.flexion ?? 0, told.hip.flexion ?? 0)
      return { ...legIn(own), hip: { ...hip, flexion }, knee: Math.max(knee, told.knee ?? 0) }
    }
    if (over.only === 'folds' && told.shoulder && shoulder && !hangs(own))
      return { ...armIn(own), elbow: told.elbow }
    if (over.only === 'bends') {
      if (!NAMED_SIDES.some(isHeld)) return told
      const dir = Math.max(shoulder?.dir ?? 0, told.shoulder?.dir ?? 0)
      return isHeld(side) ? { ...armIn(own), shoulder: { ...shoulder, dir } } : {}
    }
    if (!movesArms({ sides }) || (shoulder && told.shoulder && hangs(own))) return told
    if (!shoulder) return {}
    const { forearm = own.forearm, hand = own.hand } = told
    return { ...armIn(own), forearm, hand, shoulder: { shrug: told.shoulder?.shrug ?? 0, ...shoulder } }
  })
  const kept = contacts.filter(({ part }) => {
    const side = NAMED_SIDES.find((one) => part.startsWith(one))
    return side && (OF_ARM.test(part) ? changed[side].shoulder : changed[side].hip)
  })
  return { ...over, only: undefined, contacts: kept, sides: changed }
}
