import { ordersHer } from '../../src/body/order-form'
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
const SIGHS = 'oh|ah|ooh|hey|well|ok|okay|right|anyway|wait'
/** "Right where were we oh sit down". */
const SIGHS_FIRST = new RegExp(`^(?:${SIGHS}) `, 'i')
/** What begins with these is hardly anything but an order, unless somebody is named who does it. */
const ORDER =
  /^(?:sit|lie|stand|kneel|crouch|lean|bow|freeze|strike|pretend|act|wave|clap|nod|spin|twirl|dance|jump|smile|wink|come (?:here|closer|nearer|back|and (?:sit|stand|lie))|(?:step|go) (?:back|closer|over)|turn (?:round|around|to|your|it|that)|(?:show|give|blow) (?:me|us)|(?:do|take|put|wear|close|open|cross|fold|raise|lift|save|keep|change|hold) (?:it|that|them|those|an?|the|your|one|some|something|on)|stop (?:it|that)|get (?:up|down|that|your))\b/i
const SOMEBODY = new RegExp(
  [
    `(?:^|[^a-z])(?:${SIGHS}|yes|yeah|no|just|please|and|but|or|so|then|now|actually|maybe|go|come|gonna|wanna|to|never|not|always|really|even|ever|often|still|also`,
    'i|you|u|we|they|he|she|who|what|how|where|when|why|which|if|me|her|let|in|on|of|for|with|at|from|by|like|than|as|about|that',
    'can|could|would|will|should|might|must|may|shall|do|does|did|is|are|was|were|be|am|has|have|had',
    "an?|the|your|my|his|their|our|its|some|any|another|these|those|little|big|nice|quick|good|lovely|[a-z]+['’][a-z]+)$",
  ].join('|'),
  'i',
)

/** "Sit down will you". */
const WILL_YOU = /^(?:will|would|can|could) (?:you|ya)$/i
/** What is told after one of these is what she is to do: "pretend you fell asleep". */
const ACTS_OUT = /\b(?:pretend|imagine)$/i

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
    return isMarked || ACTS_OUT.test(line.slice(0, from)) ? [] : [{ from, to, text: line.slice(from, to) }]
  })
  const parted = [...marks, ...spoken]
  const orders = isSpoken
    ? [...line.matchAll(/(\S+) (?=\S)/g)].flatMap(({ index, 0: text, 1: word }) => {
        const [from, to] = [index + word.length, index + text.length]
        const isKnown = parted.some((seam) => seam.from <= to && seam.to >= from)
        return isKnown || !startsOrder(word, line.slice(to)) ? [] : [{ from, to, text: ' ' }]
      })
    : []
  return [...parted, ...orders]
    .filter(({ from, to }) => from > 0 && to < line.length)
    .toSorted((a, b) => a.from - b.from)
    .filter(({ to }, i, all) => !WILL_YOU.test(line.slice(to, all[i + 1]?.from)))
}

const startsOrder = (before: string, rest: string): boolean =>
  SIGHS_FIRST.test(rest)
    ? ordersHer(rest) && !SIGHS_FIRST.test(`${before} `)
    : ORDER.test(rest) && !SOMEBODY.test(before)

export const endsSentence = ({ text }: Seam): boolean => /[.!?…。！？]/.test(text)

/** The words between the seams. */
export const clausesOf = (line: string, seams: readonly Seam[]): readonly string[] =>
  [0, ...seams.map(({ to }) => to)].map((start, i) => line.slice(start, seams[i]?.from))
