import { likeliest } from '../mind/mind'
import { wantsOf } from '../mind/wants'
import { SIDES } from './fit-part'
import { inFull } from './follow-on'
import { type Known, knownBy, toldIn } from './known'
import { isWhole, laidOver, movesLegs, tellsBody } from './lay-over'
import { isOne, NOTHING, onSide, withSide } from './on-side'
import { pointing } from './point-arms'
import type { PosePart } from './read-poses'

/** What a line tells of a pose. */
export interface ToldPose {
  /** The name that it goes by; none when it is only described. */
  readonly name: string | null
  readonly part: PosePart
  /** How many things were told of it. */
  readonly pieces: number
  /** What else was said of her that nobody knows how to do. */
  readonly missed: readonly string[]
}

/** From these chances on something is taken for meant. */
const CHANCE = Object.freeze({
  line: 0.33,
  piece: 0.3,
  /** A whole line against its pieces. */
  whole: 0.9,
  /** That it is about something else. */
  other: 0.8,
})
/** How much of a line has to mean something, by its letters. */
const UNDERSTOOD = 0.5

/** Clothes, talk, and ways to go. What people ask her to do in vain, or to do for them, can at least be posed. */
const NO_POSE = /^(?:look|restyle|show|back)\b|^chat (?!unable|task)|^motion \w/

/** How a pose is to look, or why, after the words that name it: "bow like a butler", "be shy, as if you were caught". */
const MANNER = /^(?:like|as if|as though|because|from|without)\b/

const LINKED = /^(?:for|from|like|in|of|at|on|as|to|with|\w+ing)\b/

/** "Your arms crossed on your chest, like a mummy": it tells better how than what was said before it. */
const LIKENESS = /^like (?:an?|the) /

/** Arms that are this high are up the same way (degrees). */
const RAISED = 110
/** An arm that is up or bent by more gives a sign, where the other one hangs (degrees). */
const SIGNS = 60

const SIDE = /\b(?:left|right)\b/i
const LIMBS = /\b(?:hand|arm|fist|finger|elbow|leg|foot|feet|knee|head|chin|back)s?\b/

interface Piece extends Known {
  readonly words: string
}

/** "With your right hand" told of what was said before it. */
const ONLY_LIMB = /^(?:(?:and|with|your|the|one|both|left|right|other) )*\w+$/

/** Words that mean nothing by themselves. */
const UNKNOWN = { kind: 'part', name: '', part: { sides: NOTHING }, chance: 0, isSaid: false } as const

/** The pose that a line tells, by its name, part by part, or both. Null when it tells of something else. */
export async function poseIn(words: string): Promise<ToldPose | null> {
  const line = inFull(words)
    .replace(/\bone (arm|hand|leg|foot)\b(?=.*\b(?:each|either) side)/, 'both $1s')
    // The second one is the other one.
    .replace(/\b(one (arm|hand|leg|foot)\b.*\b)one \2\b/, '$1other $2')
  const whole = await knownBy(line)
  if (whole?.isSaid) return joined([{ ...whole, words: line }])
  const pieces = await piecesIn(line)
  const known = pieces.filter(({ chance }) => chance > CHANCE.piece)
  const isClear = known.length === pieces.length
  if (!isClear || pieces.some(({ kind }) => kind === 'pose')) {
    const [want, chance] = likeliest(await wantsOf(line))
    if (chance > CHANCE.other && NO_POSE.test(want)) return null
  }
  if (!isClear && whole && whole.chance > CHANCE.whole) return joined([{ ...whole, words: line }])
  const isNamed = known.some(({ kind, isSaid }) => kind === 'pose' && isSaid)
  if (isNamed || (known.length > 0 && lettersOf(known) > UNDERSTOOD * lettersOf(pieces))) {
    const missed = pieces.filter(
      (piece) => !known.includes(piece) && LIMBS.test(piece.words) && !ONLY_LIMB.test(piece.words),
    )
    return { ...joined(known), missed: missed.map(({ words }) => words.replace(/^(?:and|with|while) /, '')) }
  }
  return whole && whole.chance > CHANCE.line ? joined([{ ...whole, words: line }]) : null
}

const lettersOf = (pieces: readonly Piece[]): number =>
  pieces.reduce((sum, { words }) => sum + words.length, 0)

/** What a line says one after the other. The mind hears what no phrase is known for. */
async function piecesIn(line: string): Promise<readonly Piece[]> {
  let isNamed = false
  let isManner = false
  const told = toldIn(line)
  const pieces = told
    .flatMap((one, i) => {
      const [before, next] = [told[i - 1], told[i + 1]]
      // "A ballet plié" is a plié.
      if ([one, next].every((each) => each?.of?.kind === 'pose') && next.goesOn && !LINKED.test(next.words))
        return []
      // "Act as if you took a selfie"
      if (!one.of && next?.goesOn && next.of?.kind === 'pose' && !LIMBS.test(one.words)) return []
      // "Sit" by itself says less than "sit like Buddha".
      if (isVague(one) && next && !next.of && next.goesOn) return []
      return isVague(before) && !one.of && one.goesOn
        ? { ...one, words: `${before.words} ${one.words}` }
        : one
    })
    .filter(({ words, of, goesOn }, i) => {
      // Of what has its name, or is described already, the rest only tells how, or why.
      isManner = (isManner && goesOn) || (MANNER.test(words) && (isNamed || i > 1))
      const adds = !of && goesOn && i > 0 && !LIMBS.test(words)
      if (isManner || adds || (isNamed && of?.kind !== 'part' && goesOn)) return false
      isNamed ||= of?.kind === 'pose'
      return true
    })
    .map(async ({ words, of }): Promise<Piece> => {
      const known = of ? { ...of, chance: 1, isSaid: true } : await knownBy(words)
      return { ...(known ?? UNKNOWN), words }
    })
  return Promise.all(pieces)
}

const isVague = (told?: ReturnType<typeof toldIn>[number]): boolean =>
  told?.of?.part.support !== undefined && !told.words.includes(' ')

/** Whether it only says again what another one names: "warrior two, the yoga one", "a heart with your arms over your head". */
function explains({ kind, part, words }: Piece, other: Piece, isLater: boolean): boolean {
  const { support = 'stand' } = part
  const isAlike = part.support !== undefined && part.support === other.part.support
  if (other.kind !== 'pose' || part === other.part || other.part.isFeeling) return false
  // Of two poses for all of her the first one is meant; but kneeling, to beg is more than to kneel.
  if (kind === 'pose')
    return isWhole(part) && isWhole(other.part) && isLater !== (isAlike && support !== 'stand')
  if (isAlike && movesLegs(other.part) && !SIDE.test(words)) return true
  const [places, there] = [placesIn(part), placesIn(other.part)]
  if (places.length > 0) return places.every((place) => there.includes(place))
  const told = SIDES.filter((side) => part.sides[side].shoulder)
  const isRaised = ({ sides }: PosePart) => told.every((side) => (sides[side].shoulder?.raise ?? 0) > RAISED)
  return told.length > 0 && isRaised(part) && isRaised(other.part)
}

/** About where her hands lie on her. */
const placesIn = ({ contacts = [] }: PosePart): readonly string[] =>
  contacts
    .filter(({ part }) => /_(?:hand|finger)$/.test(part))
    .map(({ on }) => {
      const place = on.replace(/^(?:left|right)_/, '')
      if (/head|chin|cheek|ear$|face|mouth|brow/.test(place)) return 'head'
      return /shin|foot|toes/.test(place) ? 'foot' : place
    })

/** What both hands do is done by one alone while the other gives a sign: "hands on your hips, and blow me a kiss". */
function besideSign(part: PosePart, { sides }: PosePart): PosePart {
  const signs = SIDES.filter(
    (side) => (sides[side].elbow ?? 0) > SIGNS || (sides[side].shoulder?.raise ?? 0) > SIGNS,
  )
  const isOfBoth = SIDES.every((side) => part.sides[side].shoulder)
  if (signs.length !== 1 || !isOfBoth || !SIDES.every((side) => sides[side].shoulder)) return part
  const [sign] = signs
  const contacts = part.contacts?.filter((touch) => !touch.part.startsWith(sign))
  return { ...part, contacts, sides: { ...part.sides, [sign]: {} } }
}

/** One pose of all that was told, each thing on the side that its words name. */
function joined(all: readonly Piece[]): ToldPose {
  const pieces = all.filter((piece, i) => !all.some((other, j) => explains(piece, other, j < i)))
  const isSeated = pieces.some(({ part: { support = 'stand' } }) => support !== 'stand')
  let side: string | undefined
  const told = pieces.map((piece) => {
    const { kind, part } = piece
    const told = piece.words.replace(/\bother\b/, side === 'left' ? 'right' : 'left')
    // "Point up with your left hand and look at it", whichever way that is said.
    const words = part.looksAt && side && !SIDE.test(told) ? `${told} ${side} hand` : told
    side = SIDE.exec(words)?.[0] ?? (isOne(words) ? (part.named ?? 'right') : side)
    // "Arms crossed, angry" is the face of it alone.
    const isFace =
      part.isFeeling && !LIMBS.test(words) && pieces.some((one) => one !== piece && tellsBody(one.part))
    if (isFace) return { kind, name: null, isLikeness: false, part: { face: part.face, sides: NOTHING } }
    const name = kind === 'pose' ? piece.name : null
    const isLikeness = name !== null && LIKENESS.test(words)
    const { support, ...rest } = part
    // One foot up on a chair isn't one to stand on.
    const own = support === 'stand' && isSeated && movesLegs(part) ? rest : part
    return {
      kind,
      name,
      isLikeness,
      part: kind === 'part' ? onSide(asFar(own, words), words) : withSide(own, words),
    }
  })
  // What is described goes over what is named, in whichever order they are said.
  const rank = ({ kind, isLikeness, part }: (typeof told)[number]) =>
    part.only === 'lets go' ? 0 : isLikeness ? 5 : kind === 'pose' ? 1 : part.support ? 2 : part.only ? 4 : 3
  const [first, ...others] = told.toSorted((a, b) => rank(a) - rank(b))
  return {
    name: told.find(({ name }) => name)?.name ?? null,
    part: others.reduce(
      (under, { kind, part }) =>
        laidOver(under, kind === 'part' ? pointing(besideSign(part, under), under) : part),
      first.part,
    ),
    pieces: pieces.length,
    missed: [],
  }
}

/** How far a bend, a lean or a turn of her head goes. */
const HOW_FAR: readonly (readonly [said: RegExp, times: number])[] = [
  [/\b(?:slightly|little|bit|halfway|touch)\b/, 0.5],
  [/\b(?:far|way|deep|deeply|lot|all the way|as far as)\b/, 1.5],
]

function asFar(part: PosePart, words: string): PosePart {
  const [, times = 1] = HOW_FAR.find(([said]) => said.test(words)) ?? []
  if (times === 1 || part.support || SIDES.some((side) => part.sides[side].hip)) return part
  const scaled = <Angles extends object>(angles: Angles | undefined): Angles | undefined =>
    angles &&
    (Object.fromEntries(Object.entries(angles).map(([name, angle]) => [name, times * angle])) as Angles)
  return { ...part, body: scaled(part.body), spine: scaled(part.spine), head: scaled(part.head) }
}
