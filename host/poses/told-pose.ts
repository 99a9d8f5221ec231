import { likeliest } from '../mind/mind'
import { wantsOf } from '../mind/wants'
import { SIDES } from './fit-part'
import { type Known, knownBy } from './known'
import { laidOver, movesArms, movesLegs, tellsBody } from './lay-over'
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
}

/** From these chances on something is taken for meant. */
const CHANCE = Object.freeze({
  line: 0.33,
  piece: 0.3,
  /** A piece that is kept where the whole line is known. */
  sure: 0.6,
  /** A whole line against its pieces. */
  whole: 0.9,
  /** A line without its manner. */
  named: 0.8,
  /** That it is about something else. */
  other: 0.8,
})
/** How much of a line has to mean something, by its letters. */
const UNDERSTOOD = 0.5

/** Clothes, talk, and ways to go. What people ask her to do in vain, or to do for them, can at least be posed. */
const NO_POSE = /^(?:look|restyle|show|back)\b|^chat (?!unable|task)|^motion \w/

/** How a pose is to look, or why, after the words that name it: "bow like a butler", "be shy, as if you were caught". */
const MANNER = /(?<!\b(?:pose|look|act|stand)),? (?:like|as if|as though|as an?|because|without)\b.*$/i

/** Between what is said of one part of her and of the next. "With your left hand" belongs to what it does. */
const NEXT =
  /([,;.]|(?=\bon (?:your )?tip ?toes?\b)|\b(?:and|while|but|then|as you|plus)\b|\bwith\b(?! (?:it|me|us|you)\b| (?:your |the |both |one )*(?:(?:left |right |other )?(?:hand|arm|finger|fingertip|palm|leg|foot|knee|fist)s?|left|right|other)(?:$|[,;.]| and\b)))/i

/** "Your arms crossed on your chest, like a mummy": it tells better how than what was said before it. */
const LIKENESS = /^like (?:an?|the) /

/** Arms that are this high, and as near to each other, are up the same way (degrees). */
const RAISED = 110
const ALIKE = 50
/** An arm that is up or bent by more gives a sign, where the other one hangs (degrees). */
const SIGNS = 60

const SIDE = /\b(?:left|right)\b/i
const LIMBS = /\b(?:hand|arm|fist|finger|leg|foot|feet|knee)s?\b/

interface Piece extends Known {
  readonly words: string
}

/** Words that mean nothing by themselves. */
const UNKNOWN = { kind: 'part', name: '', part: { sides: NOTHING }, chance: 0, isSaid: false } as const

/** The pose that a line tells, by its name, part by part, or both. Null when it tells of something else. */
export async function poseIn(words: string): Promise<ToldPose | null> {
  const line = words
    .replace(/\bindex (?=fingers?\b)/gi, '')
    .replace(/\b(left|right|other) one\b/gi, '$1 hand')
    .replace(/\bone (arm|hand|leg|foot)\b(?=.*\b(?:each|either) side)/i, 'both $1s')
    .replace(
      /\byour (left|right) (?=(?:behind|on|at|under|over|up|down|out|across|against)\b)/gi,
      'your $1 hand ',
    )
    .replace(/\bthat (?=knee|leg|foot|hand|arm)/gi, 'your ')
    // The second one is the other one.
    .replace(/\b(one (arm|hand|leg|foot)\b.*\b)one \2\b/i, '$1left $2')
    .replace(/\b((?:left |right )?(?:knee|leg|thigh|chest|head))\b(.*\bon )it\b/i, '$1$2your $1')
  const whole = await knownBy(line)
  if (whole?.isSaid) return joined([{ ...whole, words: line }])
  const pieces = await piecesIn(line.split(NEXT))
  const [want, chance] = likeliest(await wantsOf(line))
  if (chance > CHANCE.other && NO_POSE.test(want) && !pieces.every(({ isSaid }) => isSaid)) return null
  // "Put your hands up like a tiger"
  const [manner = ''] = MANNER.exec(line) ?? []
  const likeness = LIKENESS.test(manner.trim()) ? await knownBy(manner) : null
  if (likeness?.isSaid && likeness.kind === 'pose') return joined([{ ...likeness, words: line }])
  const named = await knownBy(line.replace(MANNER, ''))
  const isNamed = whole?.kind === 'pose' && whole.chance > CHANCE.whole
  if (!isNamed && named?.isSaid && named.kind === 'pose') return joined([{ ...named, words: line }])
  const known = pieces.filter(({ chance }) => chance > CHANCE.piece)
  const sure = known.filter(({ chance }) => chance > CHANCE.sure)
  // Of a pose that all words together name, some alone may seem to say something else.
  if (whole && whole.chance > CHANCE.whole && sure.length < pieces.length) {
    const isTold = isNamed ? sure.some(({ name }) => name === whole.name) : sure.length > 0
    return joined(isTold ? sure : [{ ...whole, words: line }])
  }
  if (known.length > 0 && lettersOf(known) > UNDERSTOOD * lettersOf(pieces)) return joined(known)
  if (whole && whole.chance > CHANCE.line) return joined([{ ...whole, words: line }])
  return named && named.chance > CHANCE.named ? joined([{ ...named, words: line }]) : null
}

const lettersOf = (pieces: readonly Piece[]): number =>
  pieces.reduce((sum, { words }) => sum + words.length, 0)

/** What a line says one after the other: as much of it at once as is known to mean one thing. */
async function piecesIn(parts: readonly string[]): Promise<readonly Piece[]> {
  if (parts.length === 0) return []
  if (!/\p{L}/u.test(parts[0])) return piecesIn(parts.slice(2))
  for (let end = parts.length; end > 2; end -= 2) {
    const words = parts.slice(0, end).join('').trim()
    const known = await knownBy(words)
    if (known?.isSaid) return [{ ...known, words }, ...(await piecesIn(parts.slice(end + 1)))]
  }
  const words = parts[0].trim()
  const [whole, plain] = [await knownBy(words), await knownBy(words.replace(MANNER, ''))]
  const isWhole =
    whole && (whole.isSaid || whole.chance > CHANCE.whole || whole.chance >= (plain?.chance ?? 0))
  const known = isWhole ? whole : plain
  return [{ ...(known ?? UNKNOWN), words }, ...(await piecesIn(parts.slice(2)))]
}

/** Whether it only says again what another one names: "warrior two, the yoga one", "lie on your front, chin in your hands". */
function explains(piece: Piece, other: Piece): boolean {
  if (other.kind !== 'pose' || piece === other || other.part.isFeeling) return false
  if (piece.kind === 'part')
    return (
      [piece, other].every(({ part }) => part.contacts?.some(isAtHead)) ||
      pointsLike(piece.part, other.part) ||
      restsLike(piece, other.part) ||
      touchesLike(piece.part, other.part)
    )
  if (piece.isSaid || !other.isSaid) return false
  return [movesArms, movesLegs].some((moves) => moves(piece.part) && moves(other.part))
}

/** Whether arms are only told to be about where a pose has them: "a heart with your arms over your head". */
function pointsLike({ sides, contacts = [] }: PosePart, pose: PosePart): boolean {
  const told = (['left', 'right'] as const).filter((side) => sides[side].shoulder)
  return (
    told.length > 0 &&
    contacts.length === 0 &&
    told.every((side) => {
      const [a, b] = [sides[side], pose.sides[side]].map(({ shoulder }) => shoulder?.raise ?? 0)
      return Math.min(a, b) > RAISED && Math.abs(a - b) < ALIKE
    })
  )
}

/** Whether hands are only told to be about where a pose has them: "arms crossed like a mummy, hands on your shoulders". */
function touchesLike({ contacts = [] }: PosePart, pose: PosePart): boolean {
  const placeOf = ({ part, on }: { readonly part: string; readonly on: string }) =>
    `${part} ${on.replace(/^(?:left|right)_/, '')}`
  const places = pose.contacts?.map(placeOf) ?? []
  return contacts.length > 0 && contacts.every((touch) => places.includes(placeOf(touch)))
}

/** Whether it only tells what a pose rests on: "kneel, sit on your heels". */
const restsLike = ({ part, words }: Piece, pose: PosePart): boolean =>
  part.support !== undefined && part.support === pose.support && movesLegs(pose) && !SIDE.test(words)

const isAtHead = ({ part, on }: { readonly part: string; readonly on: string }): boolean =>
  part.endsWith('_hand') && /head|chin|cheek|ear$|face|mouth|brow/.test(on)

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
  const pieces = all.filter((piece) => !all.some((other) => explains(piece, other)))
  const isSeated = pieces.some(({ part: { support = 'stand' } }) => support !== 'stand')
  let side: string | undefined
  const told = pieces.map((piece) => {
    const { kind, part } = piece
    const words = piece.words
      .toLowerCase()
      .replace(
        /\bother\b(?= (?:up|down|out|in|on|over|behind|to|at|forward|back|by|\w+ing)\b|\W*$)/,
        'other hand',
      )
      .replace(/\bother\b/, side === 'left' ? 'right' : 'left')
      .replace(/\b(?<=put |place |rest |lay )it\b/, side ? `your ${side} hand` : 'it')
      .replace(/\bwith (?:your |the )?(?:left|right)(?=\W*$)/, '$& hand')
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
    return { kind, name, isLikeness, part: kind === 'part' ? onSide(own, words) : withSide(own, words) }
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
  }
}
