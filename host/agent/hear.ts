import { type Chances, likeliest } from '../mind/mind'
import { grouped, TALK, wantsOf } from '../mind/wants'
import { askedFor, insists } from './asked-for'
import { oneWish } from './one-wish'
import { seamsIn } from './seams'

/** Some words of a line that want one thing. */
export interface Part {
  readonly line: string
  /** A section of `examples/wants.txt`, or "talk" for what only wants an answer. */
  readonly want: string
}

/** What leaves open what it is about: "higher", "another one", "too much". */
export const LEANING: ReadonlySet<string> = new Set([
  'pose change',
  'pose less',
  'look other',
  'back',
  'back earlier',
  'restyle',
  'motion again',
])

/** How much likelier wants are than the examples make them. */
const LIKELIER = Object.freeze({
  /** What leaves open what it is about, right after a wish. */
  leaning: 2,
  /** A move that she hasn't got. */
  lacking: 0.1,
})

/** Clauses of one part at most. Whoever writes a letter waits long enough as it is. */
const LONGEST = 4

export interface Judged extends Part {
  /** Where in the line it begins. */
  readonly start: number
  readonly tool: string
  readonly chance: number
}

/** One way to hear a line, up to some place in it. */
interface Way {
  readonly chance: number
  readonly parts: readonly Judged[]
}

/** What a line comes after, and who hears it. */
export interface Listener {
  /** What asked for the last that she did: sections of `examples/wants.txt`. */
  readonly done: readonly string[]
  /** Whether a wish is for something that she hasn't got. */
  lacks(want: string): boolean
  /** Whether words want one of the looks on that are saved, by its name. */
  wearsSaved(words: string): boolean
}

/** What a line wants of her, in the order in which it was said: the parts that are surest of what they want. */
export async function hear(line: string, her: Listener): Promise<readonly Part[]> {
  const seams = seamsIn(line)
  const starts = [0, ...seams.map(({ to }) => to)]
  const ends = [...seams.map(({ from }) => from), line.length]
  if (seams.length === 0) return [await judged(line, her)]
  const ways: Way[] = [{ chance: 1, parts: [] }]
  for (const end of ends) {
    // A story may be longer than any wish.
    const isWhole = (from: number) => from === 0 && end === line.length
    const next = ways.map(async ({ chance, parts }, from): Promise<Way> => {
      if (from < ways.length - LONGEST && !isWhole(from)) return { chance: 0, parts }
      const start = starts[from]
      const part = { ...(await judged(line.slice(start, end), her)), start }
      const last = parts.at(-1)
      const whole = last && oneWish(last, part, seams[from - 1].text)
      return {
        chance: chance * part.chance,
        parts: whole
          ? [...parts.slice(0, -1), { ...whole, start: last!.start, line: line.slice(last!.start, end) }]
          : [...parts, part],
      }
    })
    ways.push((await Promise.all(next)).reduce((best, way) => (way.chance > best.chance ? way : best)))
  }
  const { parts } = ways.at(-1)!
  // A story is one, however long it is.
  if (parts.every(({ want }) => want === 'talk')) return [{ line, want: 'talk' }]
  const isTalk = async (clause: string) => (await judged(clause, her)).tool === 'talk'
  return together(
    await Promise.all(
      parts.map(async (part) =>
        part.tool === 'look' ? { ...part, line: await askedFor(part.line, isTalk) } : part,
      ),
    ),
  )
}

const ONCE = /^(?:closer|away|stop|rest|photo)$/
const SHOWS = /\bshow me\W*$/i

/** What is left of the wishes when the line is over. */
function together(parts: readonly Judged[]): readonly Part[] {
  const isLook = ({ tool, want }: Judged) => tool === 'look' && want !== 'look keep'
  const looks = parts.filter(isLook)
  // "More like revenge. God, no. Something red": one look, whatever is said between.
  const line = looks.map((part) => part.line).join(', ')
  return parts.flatMap((part, i) => {
    const { tool } = part
    if (isLook(part)) return part === looks[0] ? [{ ...part, line }] : []
    // "I was hoping to see the hem, so could you stand back a bit" sounds like it twice.
    const isSaid = ONCE.test(tool) && parts.findIndex((one) => one.tool === tool) < i
    // "What would you wear there? Go on, show me".
    return isSaid || (looks.length > 0 && SHOWS.test(part.line)) ? [] : [part]
  })
}

/** What words want, heard as one thing. */
async function judged(line: string, { done, lacks, wearsSaved }: Listener): Promise<Omit<Judged, 'start'>> {
  const isOne = seamsIn(line).length === 0
  const isDressed = done.some((want) => /^(?:look|pick)$/.test(want))
  if ((isOne && wearsSaved(line)) || (isDressed && insists(line)))
    return { line, want: 'look', tool: 'look', chance: 1 }
  const wants = new Map(
    [...(await wantsAfter(line))].map(([want, chance]) => {
      if (lacks(want)) return [want, chance * LIKELIER.lacking]
      return [want, done.length > 0 && LEANING.has(want) ? chance * LIKELIER.leaning : chance]
    }),
  )
  const all = [...wants.values()].reduce((sum, chance) => sum + chance)
  const [tool, share] = likeliest(grouped(wants, toolOf))
  const chance = share / all
  const [want] = likeliest(new Map([...wants].filter(([one]) => toolOf(one) === tool)))
  return { line, want: tool === 'talk' ? tool : want, tool, chance }
}

/** "Can you do a squat?" asks to see one, if she knows it. */
const LEAD =
  /^(?:(?:and|now|then|next|so|ok|okay|right|(?:can|could) (?:you|u|ya) (?:please |pls )?(?=do\b))\b[ ,]*)+(?=\w)/i
/** How likely a move is, to be named outright. */
const NAMED = 0.8

/** She keeps what she does as it is, or does it to be seen: "come close so I can see that smile". */
const BESIDES =
  /(?<=\w),? and (?:hold|keep) (?:it|that)\b|(?<=^[^,.!?]*\w),? so (?:that )?(?:i|we) (?:can|could|may)\b.*$/i
const SOUNDS = /^(?:(?:h+m+|u+h*m*|e+r+m*)\b[ ,.!…]*)+(?=\w)/i

/** What a line wants, whatever leads over to it: "now roll over" is "roll over", and no other way to do the last thing. */
async function wantsAfter(said: string): Promise<Chances> {
  const line = said.replace(SOUNDS, '').replace(BESIDES, '')
  const named = line.replace(LEAD, '')
  if (named !== line) {
    const wants = await wantsOf(named)
    const [want, chance] = likeliest(wants)
    if (chance > NAMED && want !== 'motion none' && !TALK.has(want) && !LEANING.has(want)) return wants
  }
  return wantsOf(line)
}

/** Wants that come to the same kind of deed. */
function toolOf(want: string): string {
  if (TALK.has(want)) return 'talk'
  if (want === 'restyle') return 'look'
  if (LEANING.has(want)) return 'change'
  const [kind, name] = want.split(' ')
  if (/^(?:look|show|back)$/.test(kind)) return 'look'
  if (/^(?:sit|lie|stand)\b/.test(name)) return 'pose'
  return /^(?:closer|away|aside|stop|rest|wake|drop)$/.test(name) ? name : kind
}
