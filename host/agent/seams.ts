import { clausesSaid } from '../../src/body/said-clauses'

/** Whom she is to somebody. It parts no wish in two: "turn round, love, and show me your back". */
const FOND =
  '(?:(?:my|old) )?(?:dear|dearie|love|lovey|darling|sweetheart|sweetie|honey|pet|duck|poppet|treasure)'
const ASKS_NICELY = '(?:will|would|can|could) you|if (?:you|it|that)\\b[^,;.!?…]*'
const MARKS = new RegExp(
  [
    `[,;.!?…]+ (?!(?:${ASKS_NICELY}|${FOND})(?:[,.!?…]|$))(?:and |then |but )*`,
    // "Come and sit down" is no step closer.
    '(?<!\\b(?:come|go|try))(?:,? (?:and then|and|then|but|while) )|(?<!\\d) [+&] |[，。！？；]|(?<=先.+)再|然后|接着',
  ].join('|'),
  'gi',
)
/** Without marks for so long, a line was spoken. */
const SPOKEN = 9 // words

/** What stands between two clauses of a line. */
export interface Seam {
  readonly from: number
  readonly to: number
  readonly text: string
}

/** Where one wish may end and another begin. Whether one does, the meaning on both sides tells. */
export function seamsIn(line: string): readonly Seam[] {
  const marks = [...line.matchAll(MARKS)].map(({ index, 0: text }) => ({
    from: index,
    to: index + text.length,
    text,
  }))
  const clauses = clausesSaid(line)
  // Nobody speaks marks: there a wish begins with an order.
  const orders = clauses.flatMap(({ from: to, asks }, i) => {
    const from = clauses[i - 1]?.to ?? 0
    const start = marks.findLast((mark) => mark.from < to)?.to ?? 0
    const end = marks.find((mark) => mark.to >= from && mark.from >= start)?.from ?? line.length
    const isSpoken = line.slice(start, end).split(' ').length >= SPOKEN
    return asks && isSpoken && from > start && to < end ? [{ from, to, text: line.slice(from, to) }] : []
  })
  return [...marks, ...orders]
    .filter(({ from, to }) => from > 0 && to < line.length)
    .toSorted((a, b) => a.from - b.from)
}

export const endsSentence = ({ text }: Seam): boolean => /[.!?…。！？]/.test(text)

/** The words between the seams. */
export const clausesOf = (line: string, seams: readonly Seam[]): readonly string[] =>
  [0, ...seams.map(({ to }) => to)].map((start, i) => line.slice(start, seams[i]?.from))
