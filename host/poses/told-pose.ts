import { likeliest } from '../mind/mind'
import { wantsOf } from '../mind/wants'
import { type Known, knownBy } from './known'
import { laidOver, tellsBody } from './lay-over'
import { isOne, NOTHING, onSide, withSide } from './on-side'
import type { PosePart } from './read-poses'

/** What a line tells of a pose. */
export interface ToldPose {
  /** The name that it goes by; none when it is only described. */
  readonly name: string | null
  readonly part: PosePart
  /** How many things were told of it. */
  readonly pieces: number
}

/** From these chances on something is taken for meant: a line, a piece of one, one without its manner, and something that is no pose at all. */
const CHANCE = Object.freeze({ line: 0.33, piece: 0.3, named: 0.8, other: 0.8 })

/** Clothes, talk, and ways to go. What people ask her to do in vain, or to do for them, can at least be posed. */
const NO_POSE = /^(?:look|restyle|show|back)\b|^chat (?!unable|task)|^motion \w/

/** How a pose is to look, or why, after the words that name it: "bow like a butler", "be shy, as if you were caught". */
const MANNER = /,? (?:like|as if|as though|as an?|because)\b.*$/i

/** Between what is said of one part of her and of the next. "With your left hand" belongs to what it does. */
const NEXT =
  /([,;.]|\b(?:and|while|but|then|as you|plus)\b|\bwith\b(?! (?:your |the |both |one )*(?:(?:left |right |other )?(?:hand|arm|finger|leg|foot|knee|fist)s?|left|right|other)(?:$|[,;.]| and\b)))/i

interface Piece extends Known {
  readonly words: string
}

/** The pose that a line tells, by its name, part by part, or both. Null when it tells of something else. */
export async function poseIn(words: string): Promise<ToldPose | null> {
  const line = words.replace(/\b(left|right) index (?=finger\b)/gi, '$1 ')
  const whole = await knownBy(line)
  if (whole?.isSaid) return joined([{ ...whole, words: line }])
  const [want, chance] = likeliest(await wantsOf(line))
  if (chance > CHANCE.other && NO_POSE.test(want)) return null
  const named = MANNER.test(line) ? await knownBy(line.replace(MANNER, '')) : null
  if (named?.isSaid && named.kind === 'pose') return joined([{ ...named, words: line }])
  const pieces = await piecesIn(line.split(NEXT))
  if (pieces?.length && pieces.every(({ chance }) => chance > CHANCE.piece)) return joined(pieces)
  if (whole && whole.chance > CHANCE.line) return joined([{ ...whole, words: line }])
  return named && named.chance > CHANCE.named ? joined([{ ...named, words: line }]) : null
}

/** What a line says one after the other: as much of it at once as is known to mean one thing. Null when some of it means nothing. */
async function piecesIn(parts: readonly string[]): Promise<readonly Piece[] | null> {
  if (parts.length === 0) return []
  if (!/\p{L}/u.test(parts[0])) return piecesIn(parts.slice(2))
  for (let end = parts.length; end > 0; end -= 2) {
    const words = parts.slice(0, end).join('').trim()
    const known = await knownBy(words)
    if (end > 1 && !known?.isSaid) continue
    const rest = await piecesIn(parts.slice(end + 1))
    return known && rest ? [{ ...known, words }, ...rest] : null
  }
  return null
}

/** One pose of all that was told, each thing on the side that its words name. */
function joined(pieces: readonly Piece[]): ToldPose {
  let side: string | undefined
  const told = pieces.map((piece) => {
    const { kind, part } = piece
    const words = piece.words
      .toLowerCase()
      .replace(/\bother\b/, side === 'left' ? 'right' : 'left')
      .replace(/\bwith (?:your |the )?(?:left|right)(?=\W*$)/, '$& hand')
    side = /\b(?:left|right)\b/.exec(words)?.[0] ?? (isOne(words) ? 'right' : side)
    // "Arms crossed, angry" is the face of it alone.
    const isFace = part.isFeeling && pieces.some((one) => one !== piece && tellsBody(one.part))
    if (isFace) return { kind, name: null, part: { face: part.face, sides: NOTHING } }
    const name = kind === 'pose' ? piece.name : null
    return { kind, name, part: kind === 'part' ? onSide(part, words) : withSide(part, words) }
  })
  // What is described goes over what is named, in whichever order they are said.
  const rank = ({ kind, part }: (typeof told)[number]) => (kind === 'pose' ? 0 : part.isBend ? 2 : 1)
  const parts = told.toSorted((a, b) => rank(a) - rank(b))
  return {
    name: told.find(({ name }) => name)?.name ?? null,
    part: parts.map(({ part }) => part).reduce(laidOver),
    pieces: pieces.length,
  }
}
