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
/** Nobody speaks marks: in a line that is so long without them only the words tell where a clause ends. */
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
  const isSpoken = !/[,;.!?…]\s/.test(line) && line.split(' ').length >= SPOKEN
  const clauses = isSpoken ? clausesSaid(line) : []
  const spoken = clauses.slice(1).flatMap(({ from: to }, i) => {
    const { to: from } = clauses[i]
    const isMarked = marks.some((mark) => mark.from <= to && mark.to >= from)
    return isMarked ? [] : [{ from, to, text: line.slice(from, to) }]
  })
  return [...marks, ...spoken]
    .filter(({ from, to }) => from > 0 && to < line.length)
    .toSorted((a, b) => a.from - b.from)
}

export const endsSentence = ({ text }: Seam): boolean => /[.!?…。！？]/.test(text)

/** The words between the seams. */
export const clausesOf = (line: string, seams: readonly Seam[]): readonly string[] =>
  [0, ...seams.map(({ to }) => to)].map((start, i) => line.slice(start, seams[i]?.from))
