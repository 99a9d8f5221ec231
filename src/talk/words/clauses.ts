import { countRuns, JOINING, type RunNumber } from '../lists/count-runs'
import { COUNT, NUMERALS, ONE_TO_TEN } from '../lists/english-chinese-lists'
import { startsItem } from '../lists/lex-markers'
import { type Languages, languagesOf } from '../lists/list-languages'

/** One clause of a text. Offsets count the text's characters. */
export interface Clause {
  /** Its first character that isn't blank. */
  readonly start: number
  /** Where the next piece begins. */
  readonly end: number
  /** Without the blanks around it. */
  readonly text: string
  /** The clause is one number of a count that is said as it goes. Its place is in the clause's own text. */
  readonly run?: Pick<RunNumber, 'at' | 'len' | 'n'>
}

/** A shorter piece goes with the words after it. */
const SHORT = 3 // words
/** How much of what follows a soft cut is looked at. */
const AHEAD = 48 // characters

const PAUSES = /[,;:!?。！？，；：،؛؟।\n]|\.(?=\s|$)|\s[—–-]\s/gu
/** A pause that is none between two figures, as in a time of day. */
const FIGURE_MARKS = ',:：'
const FIGURE = /\p{Nd}/u

/** Numbered items that have no pause before them. The cut comes after the first group. */
const MID_ITEM: readonly RegExp[] = [
  /()[(（]\d{1,2}[)）]/gu,
  /(^|[^\d.])\d{1,2}(?=、)/gu,
  /()[①-⑩]/gu,
  /([\u3400-\u9fff]\s*)\d{1,2}(?=[.)）](?!\d))/gu,
  /(\s)\d{1,2}(?=\)\s)/gu,
  new RegExp(`([\\s；;。.!?！？、])[${NUMERALS}](?=、)`, 'gu'),
]

/** Where a cut may come, but only before an item of a list. */
const SOFT_CUT = /、|[\u0e00-\u0e7f]\s+(?=[\u0e00-\u0e7f])/gu

const ITEM_START = new RegExp(
  `^\\s*(?:${[
    '[①-⑩]',
    `[(（](?:\\d{1,2}|[${NUMERALS}])[)）]`,
    '\\d{1,2}[.)）、:：](?!\\d)',
    `[${NUMERALS}][、．.，,：:。！？!?]`,
    `(?:and\\s+)?(?:${ONE_TO_TEN})\\s*(?:[,:.)–!?;…]|-(?!\\w)|$)`,
    `(?:那么|好|而|还有)?[，,\\s]*第${COUNT}(?:[个点条步件种项是呢，、,：:\\s]|方面)`,
    '首先|其次|最后',
    `其[${NUMERALS}][是，、,：:\\s]`,
    `[${NUMERALS}]是`,
    `(?:and\\s+)?(?:the\\s+)?(?:(?:first|second|third|fourth|fifth)(?:ly)?|sixth|seventh|eighth|ninth|tenth|lastly|finally|number\\s+(?:${ONE_TO_TEN}|\\d{1,2}))\\b`,
  ].join('|')})`,
  'iu',
)
/** What may stand in a clause before the number that it counts. */
const RUN_LEAD = new RegExp(`^[\\p{P}\\s]*(?:${JOINING}[\\p{P}\\s]+)?$`, 'iu')

/** Cuts a text into clauses at its pauses and before the items of a list; `max` of them at most. */
export function clauses(
  text: string,
  { max = 8, langs = languagesOf(text) }: { max?: number; langs?: Languages } = {},
): Clause[] {
  const runs = countRuns(text)
  const runStarts = new Set(runs.map(({ at }) => at))
  const isItem = (from: number, to: number) => {
    const piece = text.slice(from, to)
    const first = from + piece.length - piece.trimStart().length
    return runStarts.has(first) || ITEM_START.test(piece) || startsItem(piece, langs)
  }
  const pieces = joinShort(text, cutsOf(text, runStarts, isItem), isItem)
  let next = 0
  return pieces.slice(0, max).map(([from, to]) => {
    const clause = clauseOf(text, from, to)
    while (next < runs.length && runs[next].at < clause.start) next++
    return counting(text, clause, runs[next])
  })
}

/** The length of a text in words. A Chinese character is half a word, a Japanese syllable a quarter. */
export function wordsOf(text: string): number {
  return wordCounter(text)(0, text.length)
}

type Piece = readonly [from: number, to: number]
type ItemTest = (from: number, to: number) => boolean

function cutsOf(text: string, runStarts: ReadonlySet<number>, isItem: ItemTest): number[] {
  const cuts = new Set(runStarts)
  for (const { 0: mark, index } of text.matchAll(PAUSES)) {
    const figures =
      FIGURE_MARKS.includes(mark) && FIGURE.test(text[index - 1]) && FIGURE.test(text[index + 1])
    if (!figures) cuts.add(index + mark.length)
  }
  for (const items of MID_ITEM) {
    for (const { 1: before, index } of text.matchAll(items)) cuts.add(index + before.length)
  }
  for (const { 0: mark, index } of text.matchAll(SOFT_CUT)) {
    const at = index + mark.length
    if (isItem(at, at + AHEAD)) cuts.add(at)
  }
  return [...cuts, text.length].sort((a, b) => a - b)
}

/** Joins short pieces with what follows them, but never with an item of a list. */
function joinShort(text: string, cuts: readonly number[], isItem: ItemTest): Piece[] {
  const words = wordCounter(text)
  const pieces: Piece[] = []
  let start = 0
  /** Where the pieces held back begin. */
  let pending: number | null = null
  for (const cut of cuts) {
    if (cut <= start) continue
    if (words(start, cut) > 0) {
      if (pending !== null && isItem(start, cut)) {
        pieces.push([pending, start])
        pending = null
      }
      const from: number = pending ?? start
      if (cut < text.length && words(from, cut) < SHORT) pending = from
      else {
        pieces.push([from, cut])
        pending = null
      }
    }
    start = cut
  }
  if (pending === null) return pieces
  // Only blanks came after them.
  const last = pieces.at(-1)
  if (!last || isItem(pending, text.length)) return [...pieces, [pending, text.length]]
  return [...pieces.slice(0, -1), [last[0], text.length]]
}

function clauseOf(text: string, from: number, to: number): Clause {
  const piece = text.slice(from, to)
  return { start: from + piece.length - piece.trimStart().length, end: to, text: piece.trim() }
}

/** The clause with the number that it counts, if the next one of the text is its own. */
function counting(text: string, clause: Clause, next: RunNumber | undefined): Clause {
  const { start, end } = clause
  if (!next || next.at >= end || !RUN_LEAD.test(text.slice(start, next.at))) return clause
  return { ...clause, run: { at: next.at - start, len: next.len, n: next.n } }
}

/** Counts the words between any two places of a text. */
function wordCounter(text: string): (from: number, to: number) => number {
  /** Quarters of words before each place: a word counts where it begins. */
  const quarters = new Uint32Array(text.length + 1)
  let blank = true
  for (let i = 0; i < text.length; i++) {
    const before = blank
    blank = isBlank(text, i)
    quarters[i + 1] = quarters[i] + (before && !blank ? 4 : 0) + quartersOf(text[i])
  }
  return (from, to) => {
    const inside = from > 0 && from < to && !isBlank(text, from) && !isBlank(text, from - 1)
    return (quarters[to] - quarters[from]) / 4 + (inside ? 1 : 0)
  }
}

/** What a character adds in scripts that put no blanks between words. */
function quartersOf(character: string): number {
  if (character >= '\u3400' && character <= '\u9fff') return 2
  return character >= '\u3040' && character <= '\u30ff' ? 1 : 0
}

function isBlank(text: string, at: number): boolean {
  return text[at].trim() === ''
}
