import type { WrittenSide } from '../../src/poses/written/written-pose'
import { likeliest } from '../mind/mind'
import { grouped, TALK, wantsOf } from '../mind/wants'
import { pointing } from './aim'
import { isBeyondHer } from './beyond'
import { inFull } from './follow-on'
import { type Known, namedIn, partIn, toldIn } from './known'
import { laidOver } from './lay-over'
import { both, isWhole, movesArms, movesLegs, NAMED_SIDES, NOTHING, tellsBody } from './limbs'
import { areAlike, isOne, onSide, withSide } from './on-side'
import type { KnownPose, PosePart } from './read-poses'

/** What a line tells of a pose. */
export interface HeardPose {
  /** The name that it goes by; none when it is only described. */
  readonly name: string | null
  readonly part: PosePart
  /** What was told of it one by one, in the order in which each goes over the others. */
  readonly pieces: readonly ToldPart[]
  /** What else was said of her that nobody knows how to do. */
  readonly missed: readonly string[]
}

export interface ToldPart {
  readonly part: PosePart
  /** A whole pose by its name. */
  readonly isNamed: boolean
}

/** From these chances on something is taken for meant. */
const CHANCE = Object.freeze({
  /** One name among all, and where something is told of her limbs as well: "bend your knees more" is no pose with her head on them. */
  name: 0.56,
  nameOfLimbs: 0.7,
  /** How she holds a part of her. */
  part: 0.6,
  /** A name for what is told limb by limb as well. */
  sure: 0.9,
  /** That it is about something else. */
  other: 0.8,
})

/** Clothes, talk, and ways to go. What people ask her to do in vain, or to do for them, can at least be posed. */
const NO_POSE = /^(?:look|restyle|show|back)\b|^motion (?:closer|away|aside|stop|rest|wake|drop|again)$/
/** Some of what she is asked and can't do as an agent, she can mime. */
const MIMED = /^(?:unable|task)\b/

/** How likely it is that a line is only said to her and asks for nothing: "I love you". */
export const talkIn = async (line: string): Promise<number> =>
  grouped(await wantsOf(line), (want) => (isTalk(want) ? 'talk' : 'wish')).get('talk') ?? 0

const isTalk = (want: string): boolean => TALK.has(want) && !MIMED.test(want)

/** An arm that is up or bent by more gives a sign, where the other one hangs (degrees). */
const SIGNS = 60
/** A hand that lies there gives none. */
const TRUNK = /belly|chest|heart|hip|waist|back$/

const SIDE = /\b(?:left|right)\b/i
/** Of the arm that was spoken of before. */
const SAME = /\bthe (?:hand|arm|elbow|forearm|palm|fist)\b/
const MANNER = /\b(?:like|as if|as though)\b/
const LIMBS = /\b(?:hand|arm|fist|finger|elbow|leg|foot|feet|knee|head|chin|back)s?\b/

/** Something told of her, in its words. */
interface Piece extends KnownPose {
  readonly words: string
  readonly isNamed: boolean
  /** How many of its words tell something else as well. */
  readonly strangers?: number
}

/** A line up to its next comma or "and". */
interface Clause {
  readonly words: string
  readonly pieces: readonly Piece[]
  /** How many of its words tell what no phrase does. */
  readonly strangers: number
}

interface Heard extends Omit<Clause, 'strangers'> {
  readonly name: (Piece & Known) | null
  readonly isHeard: boolean
}

/**
 * The pose that a line tells, by its name, limb by limb, or both. Null when it tells of something else.
 * @param isHeld She is in a pose: "one fist in the air" is that fist then, and no singer's pose.
 */
export async function poseIn(words: string, isHeld = false): Promise<HeardPose | null> {
  const line = inFull(words)
    // The second one is the other one.
    .replace(/\b(one (arm|hand|leg|foot)\b.*\b)one \2\b/, '$1other $2')
  const nearest = await namedIn(line)
  const isMeant = nearest && (nearest.chance > CHANCE.sure || !isBeyondHer(line))
  const whole = isMeant ? nearest : null
  const clauses = clausesIn(line)
  const heard = await Promise.all(
    clauses.map((clause) => heardIn(clause, clause.words === line ? whole : undefined)),
  )
  const pieces = heard.flatMap((clause) => clause.pieces)
  if (heard.every(({ isHeard, name }) => isHeard && !name)) {
    const isSure = whole && whole.chance > CHANCE.sure && isToldBy(pieces, whole)
    // "Arms up" is how a letter Y is made, and no letter yet.
    const isMore = isSure && (pieces.length > 1 || whole.chance > ((await partIn(line))?.chance ?? 0))
    const isOfLimbs = isHeld && pieces.length === 1 && !pieces[0].part.support
    const isIt = whole?.isCalled || (!isOfLimbs && (isMore || whole?.chance === 1))
    return pieces.length > 0 || isIt ? joined(isIt ? [named(whole, line)] : [], pieces) : null
  }
  const names = heard.flatMap(({ name }) => name ?? [])
  const isWholeName =
    whole && whole.chance > leastFor(pieces) && names.every(({ chance }) => chance <= whole.chance)
  const isOther = (want: string) => NO_POSE.test(want) || isTalk(want)
  const wants = await wantsOf(line)
  const others = grouped(wants, (want) => (isOther(want) ? 'other' : 'pose')).get('other') ?? 0
  // "Thinking" is a little of many things that people say, and the name of one pose.
  const isClear = !whole?.isCalled || likeliest(wants)[1] > CHANCE.other
  if (isClear && !whole?.isByHeart && others > Math.max(CHANCE.other, whole?.chance ?? 0)) return null
  if (isWholeName) return joined([named(whole, line)], beside(pieces))
  const missed = heard.filter(({ isHeard }) => !isHeard)
  const isKnown =
    names.length > 0 || missed.every(({ words }) => LIMBS.test(words) || words.length < line.length / 2)
  if (!isKnown || (pieces.every(({ name }) => name === 'standing') && names.length === 0)) return null
  return {
    ...joined(names, pieces),
    missed: missed.flatMap(({ words }) =>
      LIMBS.test(words) ? words.replace(/^(?:and|with|while) /, '') : [],
    ),
  }
}

const leastFor = (pieces: readonly Piece[]): number => (pieces.length > 0 ? CHANCE.nameOfLimbs : CHANCE.name)

const named = (known: Known, words: string) => ({ ...known, words, isNamed: true })

/** What is told beside a name. "Reach for the top shelf with your right arm" is all one thing, and no arm held out. */
const beside = (pieces: readonly Piece[]) => pieces.filter(({ strangers = 0 }) => strangers === 0)

function clausesIn(line: string): readonly Clause[] {
  const clauses: Clause[] = []
  for (const { words, of, strangers, goesOn } of toldIn(line)) {
    const pieces = of ? [{ ...of, words, isNamed: false, strangers }] : []
    const before = goesOn ? clauses.pop() : undefined
    clauses.push({
      words: before ? `${before.words} ${words}` : words,
      pieces: [...(before?.pieces ?? []), ...pieces],
      strangers: (before?.strangers ?? 0) + strangers,
    })
  }
  return clauses
}

/** What a clause tells in which no phrase is known for some of the words, or too many: the mind hears it as a whole. */
async function heardIn({ words, pieces, strangers }: Clause, whole?: Known | null): Promise<Heard> {
  if (!whole && isBeyondHer(words)) return { words, pieces: [], name: null, isHeard: false }
  if (strangers === 0 && pieces.length === 1) return { words, pieces, name: null, isHeard: true }
  const name = whole ?? (await namedIn(words.replace(/ (?:but|and|while|then)$/, '')))
  if (isOnlySeen(words, pieces, name)) return { words, pieces, name: null, isHeard: true }
  const part = await partIn(words)
  if (strangers > 0 && name && name.chance > Math.max(leastFor(pieces), part?.chance ?? 0))
    return { words, pieces: beside(pieces), name: named(name, words), isHeard: true }
  // Two things without as much as an "and" between them are two only if each is one by itself.
  const own = await Promise.all(
    pieces.map(async (piece) => ((await partIn(piece.words))?.name === piece.name ? piece : [])),
  )
  const sure = own.flat()
  // One arm can't do two things: "hands folded behind your back" are on her back.
  const arms = sure.filter(({ part }) => movesArms(part))
  const isOneArm = arms.length > new Set(arms.map(({ words }) => SIDE.exec(words)?.[0])).size
  if (strangers === 0 && sure.length > 0 && !isOneArm)
    return { words, pieces: sure, name: null, isHeard: true }
  if (!part || part.chance < CHANCE.part) {
    // What her limbs are like doesn't matter once it is told where they are.
    const limbs = MANNER.test(words) ? sure.filter(({ part }) => !part.support && tellsBody(part)) : []
    return { words, pieces: limbs, name: null, isHeard: limbs.length > 0 }
  }
  const others = sure.filter((one) => one.name !== part.name && !(isOneArm && movesArms(one.part)))
  return { words, pieces: [...others, { ...part, words, isNamed: false }], name: null, isHeard: true }
}

const GAZE = /\b(?:look|gaze|stare|peer|glance) (?:\w+ )?(?:at|for|towards|into) |\bwatch/

/** "Look at a beetle on the ground": what she looks at is no pose that she takes. "Look at your watch" is one. */
const isOnlySeen = (words: string, pieces: readonly Piece[], name: Known | null): boolean =>
  GAZE.test(words) &&
  pieces.some(({ part }) => part.head ?? part.looksAside) &&
  !(name && name.chance > CHANCE.name && name.said.some((line) => GAZE.test(line)))

const told = new Map<string, ReadonlySet<string>>()

/** What people say of her limbs who want a pose. */
function partsOf({ name, said }: KnownPose): ReadonlySet<string> {
  const parts =
    told.get(name) ?? new Set(said.flatMap((words) => toldIn(words).flatMap(({ of }) => of?.name ?? [])))
  told.set(name, parts)
  return parts
}

/** Whether most of what is told of her limbs is what people say who want that pose. */
function isToldBy(pieces: readonly Piece[], pose: KnownPose): boolean {
  // One arm is spoken of, and both do it there.
  if (areAlike(pose.part.sides) && pieces.some(({ words }) => SIDE.test(words))) return false
  const own = pieces.filter(({ name }) => partsOf(pose).has(name))
  return own.length > pieces.length / 2
}

/** Whether a pose does already what is told beside its name: "a heart with your arms over your head". */
function isIn(pose: KnownPose, { name, part }: Piece): boolean {
  const { support } = part
  // What only bends a knee or turns a palm goes into any pose.
  if (partsOf(pose).has(name)) return part.only === undefined
  return (
    support !== undefined &&
    !movesLegs(part) &&
    (pose.part.support ?? 'stand').startsWith(support.split('_')[0])
  )
}

/** What both hands do is done by one alone while the other gives a sign: "hands on your hips, and blow me a kiss". */
function besideSign(part: PosePart, { sides, contacts: touches = [] }: PosePart): PosePart {
  const signs = NAMED_SIDES.filter(
    (side) =>
      Math.max(sides[side].elbow ?? 0, sides[side].shoulder?.raise ?? 0) > SIGNS &&
      !touches.some(({ part, on }) => part.startsWith(side) && TRUNK.test(on)),
  )
  const isOfBoth = NAMED_SIDES.every((side) => part.sides[side].shoulder)
  if (signs.length !== 1 || !isOfBoth || !NAMED_SIDES.every((side) => sides[side].shoulder)) return part
  const [sign] = signs
  const contacts = part.contacts?.filter((touch) => !touch.part.startsWith(sign))
  return { ...part, contacts, sides: { ...part.sides, [sign]: {} } }
}

/** One pose of all that was told, each thing on the side that its words name. */
function joined(names: readonly Piece[], parts: readonly Piece[]): HeardPose {
  // Of two poses for all of her the first one is meant.
  const poses = names.filter(
    ({ part }, i) => !isWhole(part) || !names.slice(0, i).some((one) => isWhole(one.part)),
  )
  const others = parts.filter((piece) => !poses.some((pose) => isIn(pose, piece)))
  const pieces = [...poses, ...others]
  let side: string | undefined
  const told = pieces.map((piece) => {
    const { isNamed, name, part } = piece
    const own = isNamed
      ? others.reduce((words, other) => words.replace(other.words, ''), piece.words)
      : piece.words
    const said = own.replace(/\bother\b/, side === 'left' ? 'right' : 'left')
    // "Point up with your left hand and look at it", whichever way that is said, or "and bend the elbow".
    const isSame = part.looksAt ?? (movesArms(part) && SAME.test(said))
    const words = isSame && side && !SIDE.test(said) ? `${said} ${side} hand` : said
    side = SIDE.exec(words)?.[0] ?? (isOne(words) ? (part.named ?? 'right') : side)
    // "Arms crossed, angry" is the face of it alone.
    const isFace =
      part.isFeeling && !LIMBS.test(words) && pieces.some((one) => one !== piece && tellsBody(one.part))
    if (isFace) return { isNamed, name: null, part: { face: part.face, sides: NOTHING } }
    return {
      isNamed,
      name: isNamed ? name : null,
      part: isNamed ? withSide(part, words) : onSide(asFar(part, words), words),
    }
  })
  // What is described goes over what is named, in whichever order they are said, and arms point by how she bends.
  const rank = ({ isNamed, part }: (typeof told)[number]) =>
    part.only === 'lets go' ? 0 : isNamed ? 1 : part.support ? 2 : part.only ? 5 : movesArms(part) ? 4 : 3
  const [first, ...over] = told.toSorted((a, b) => rank(a) - rank(b))
  return {
    name: told.find(({ name }) => name)?.name ?? null,
    part: together(first.part, over),
    pieces: [first, ...over],
    missed: [],
  }
}

/**
 * A pose with more told of it, one after the other.
 * @param said What was told before in the same breath: a sign that she gave in her last pose is over.
 */
export function together(pose: PosePart, pieces: readonly ToldPart[], said: PosePart = pose): PosePart {
  const [first, ...others] = pieces
  if (!first) return pose
  const part = first.isNamed ? first.part : pointing(besideSign(first.part, said), pose)
  return together(laidOver(pose, part), others, laidOver(said, part))
}

/** How far a bend, a lean or a turn of her head goes. */
const HOW_FAR: readonly (readonly [said: RegExp, times: number])[] = [
  [/\b(?:slightly|little|bit|halfway|a touch)\b/, 0.5],
  [/\b(?:far|way|deep|deeply|lot|all the way|as far as)\b/, 1.5],
]

function asFar(part: PosePart, words: string): PosePart {
  const [, times = 1] = HOW_FAR.find(([said]) => said.test(words)) ?? []
  // Legs that only fold with her do so as far.
  const isFree = ({ hip }: WrittenSide) => !hip || hip.abduction === undefined
  if (
    times === 1 ||
    part.support ||
    part.contacts?.length ||
    !NAMED_SIDES.every((side) => isFree(part.sides[side]))
  )
    return part
  const scaled = <Angles extends object>(angles: Angles | undefined): Angles | undefined =>
    angles &&
    (Object.fromEntries(Object.entries(angles).map(([name, angle]) => [name, times * angle])) as Angles)
  const sides = both((side) => {
    const { hip, ...own } = part.sides[side]
    return hip ? { ...own, hip: scaled(hip) } : own
  })
  return { ...part, sides, body: scaled(part.body), spine: scaled(part.spine), head: scaled(part.head) }
}
