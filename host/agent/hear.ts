import { type Chances, likeliest } from '../mind/mind'
import { grouped, wantsOf } from '../mind/wants'
import { TOLD } from './listen'

/** What does a deed: a tool of the agent's, or a control of the app's own. */
export type Tool =
  | 'look'
  | 'pick'
  | 'keep'
  | 'pose'
  | 'act'
  | 'face'
  | 'photo'
  | 'motion'
  | 'closer'
  | 'away'
  | 'aside'
  | 'stop'
  | 'rest'
  | 'wake'
  | 'drop'
  | 'again'
  | 'other'
  | 'earlier'
  | 'change'
  | 'less'
  | 'restyle'
  | 'eyes'

/** What leaves open what it is about: "fiercer", "and the driver too", "hmm, silver". */
export const LEANING: ReadonlySet<string> = new Set<Tool>([
  'again',
  'other',
  'earlier',
  'change',
  'less',
  'restyle',
])

/** Some words of a line that want one thing. */
export interface Part {
  readonly line: string
  readonly want: Tool | 'talk'
  /** What talk is about: "likes colour", or only "likes" where the rest isn't clear. Empty where nothing is. */
  readonly topic: string
}

/** Where one wish may end and another begin. Whether one does, the meaning on both sides tells. */
export const SEAMS =
  /,? (?:and then|and(?! (?:down|forth|round|out|over|again|on)\b)|then|but|while|[+&]) |[,;.!?]+(?: (?!if you |(?:put|try) (?:one|some|it|them)\b)|(?=[\u4e00-\u9fff]))|[，。！？；](?:再(?!来))?|(?<=先.+)再|然后|接着| (?=(?:before|after) you )|(?<!\b(?:you|yourself|it|them)) (?=in (?:an?|your|some) (?!hair|hand|row|minute|moment|way|while|bit|hurry)\b)|(?=陪我聊)/gi
/**
 * How much surer two parts count than one. Several wishes at once sound like the plainest of them: with 1, a third of all
 * double wishes are heard as one; with 1.5, single ones fall apart.
 */
const APART = 1.2

const SURE = 0.8
/** How much less likely a wish is where people tell something. */
const IN_TALK = 0.15
/** Whoever tells of "a coat and a red dress" doesn't ask for one: a wish needs more than a name there. */
const BARE = /^\w+ (?:an?|the|some|my|first|second|third)\b|^(?:look|restyle) \w+\W*$/i
/** "Wave at my mum and dad" tells nothing of dad, nor "wave, girls" of girls. */
const NAME_ONLY = /^(?:,|,? (?:and|[&+])) (?:(?:my|our|the|his|her) )?[\p{L}-]+$/iu

/** What a line wants of her, in the order in which it was said: the parts that are surest of what they want. */
export async function hear(line: string, isAfterWish = false): Promise<readonly Part[]> {
  const judge = (words: string) => judged(words, isAfterWish)
  const [whole] = await judge(line)
  // "Sit still, my teacher always said."
  if (TOLD.test(whole.topic.split(' ')[0]) && whole.chance > SURE) return [whole]
  const seams = [...line.matchAll(SEAMS)].filter(
    ({ index, 0: seam }) => index && index + seam.length < line.length,
  )
  const starts = [0, ...seams.map(({ index, 0: seam }) => index + seam.length)]
  const ends = [...seams.map(({ index }) => index), line.length]
  const heard = await Promise.all(starts.map((start, i) => judge(line.slice(start, ends[i]).trim())))
  /** How sure it is that the words from one clause to another are a part by themselves. */
  const surenessOf = (part: Judged, from: number, to: number): number => {
    const clauses = to > from && !isTold(part) ? heard.slice(from, to + 1) : []
    const share = Math.min(1, ...clauses.map((clause) => shareOf(part, clause)))
    const isInStory = whole.want === 'talk' || (from > 0 && isTold(heard[from - 1][0]))
    const isInside = whole.want === 'talk' && from > 0 && to < ends.length - 1
    const isUnlikely = isTold(part)
      ? NAME_ONLY.test(line.slice(ends[from - 1], ends[to]))
      : isInside ||
        (isInStory && (BARE.test(`${part.want} ${part.line}`) || (!isAfterWish && LEANING.has(part.want))))
    return part.chance * share * (isUnlikely ? IN_TALK : 1)
  }
  /** The surest way to hear the line up to each place. */
  const ways: Way[] = [{ sureness: 1, parts: [] }]
  for (const [to, end] of ends.entries()) {
    const next = ways.map(async ({ sureness, parts }, from): Promise<readonly Way[]> => {
      const readings = await judge(line.slice(starts[from], end).trim())
      return readings.map((part) => {
        const isStory = isTold(part) && parts.every(isTold)
        const apart = from > 0 && !isStory ? APART : 1
        return { sureness: sureness * apart * surenessOf(part, from, to), parts: [...parts, part] }
      })
    })
    const all = (await Promise.all(next)).flat()
    ways.push(all.reduce((best, way) => (way.sureness > best.sureness ? way : best)))
  }
  const { parts } = ways.at(-1)!
  // A story is one, however many clauses it has: "we're getting divorced, but we still have dinner on Sundays".
  if (isTold(whole) && parts.every(({ topic }) => TOLD.test(topic))) return [whole]
  return parts.every(isTold) ? parts : joined(parts, line)
}

/** How much of a wish one of its clauses is: "raise your arms and smile" is no smile, however much it sounds like one. */
const shareOf = ({ want }: Judged, [clause]: readonly Judged[]): number =>
  clause.want === want || isTold(clause) ? ALIKE : Math.min(ALIKE, APART * (1 - clause.chance))
/** Two wishes of one kind are still two: what they come to together is seen later. */
const ALIKE = 0.7

/** What only tells more of a wish before it: "put on the black one, the one for going out", "lie down and chill". */
const MORE: ReadonlyMap<string, RegExp> = new Map([
  ['look', /^(?:look|restyle|pick|other|change)$/],
  ['restyle', /^(?:look|restyle)$/],
  ['pose', /^(?:stop|rest|change|less)$/],
  ['change', /^(?:change|less|other)$/],
  ['again', /^(?:change|less|restyle|other|earlier)$/],
  ['other', /^(?:look|restyle|change|less)$/],
])
export const THEN = /then|再|然后|接着|after/i

function joined(parts: readonly Part[], said: string): readonly Part[] {
  const all: Part[] = []
  let end = 0
  for (const part of parts) {
    const last = all.at(-1)
    const start = said.indexOf(part.line, end)
    if (last && MORE.get(last.want)?.test(part.want) && !THEN.test(said.slice(end, start))) {
      const want = last.want === 'again' ? part.want : last.want
      const more = last.want === 'pose' ? '' : said.slice(end, start) + part.line
      all[all.length - 1] = { ...last, want, line: last.line + more }
    } else all.push(part)
    end = start + part.line.length
  }
  return all.toSorted((a, b) => turnOf(a) - turnOf(b))
}

/** "Clap for me, but put a dress on first", "before you dance, put on a skirt". "Dance in a red dress": she dresses first. */
const turnOf = ({ line }: Part): number => Number(LAST.test(line)) - Number(FIRST.test(line))
const FIRST = /^(?:after you|in)\b|(?<!\b(?:the|at|your) )\bfirst\b|^先/i
const LAST = /^before you\b/i

/** Talk that asks for nothing: what she can't do is asked for, too. */
const isTold = ({ want, topic }: Part): boolean => want === 'talk' && !topic.startsWith('unable')

interface Judged extends Part {
  readonly chance: number
}

interface Way {
  readonly sureness: number
  readonly parts: readonly Part[]
}

/** How much likelier words are about the wish before them than about any that was long ago. */
const AFTER_WISH = 2

/** What words want, heard as one thing: as a wish and as talk, the likelier first. */
async function judged(line: string, isAfterWish: boolean): Promise<readonly [Judged, Judged]> {
  const wants = await wantsOf(line)
  const tools = new Map(grouped(wants, toolOf))
  const talk: Judged = { line, want: 'talk', topic: topicOf(wants), chance: tools.get('talk') ?? 0 }
  tools.delete('talk')
  const [tool, chance] = likeliest(tools)
  const want = likeliest(wants)[0] === 'restyle' ? 'restyle' : tool
  const wish: Judged = { line, want, topic: '', chance }
  if (!isAfterWish) return chance > talk.chance ? [wish, talk] : [talk, wish]
  const [leaning, others] = [true, false].map(
    (leans) =>
      new Map([...wants].filter(([one]) => (one === 'restyle' || LEANING.has(toolOf(one))) === leans)),
  )
  const about = AFTER_WISH * [...leaning.values()].reduce((sum, each) => sum + each)
  if (about > likeliest(grouped(others, (one) => one.split(' ', 2).join(' ')))[1]) {
    const [kind] = likeliest(leaning)
    return [
      { ...wish, want: kind === 'restyle' ? kind : toolOf(kind), chance: Math.min(1, about) },
      { ...talk, chance: 0 },
    ]
  }
  return chance > talk.chance ? [wish, talk] : [talk, wish]
}

const LOOKS: ReadonlySet<string> = new Set(['look', 'restyle', 'show', 'back'])

function toolOf(want: string): Tool | 'talk' {
  const [group, kind = group] = want.split(' ')
  // Her page leaves the colour of her eyes to the menus.
  if (group === 'chat') return kind === 'eyes' ? kind : 'talk'
  return LOOKS.has(kind) ? 'look' : (kind as Tool)
}

/** An answer that fits anything is better than one that misses. */
const CLEAR = 0.3
const VERY_CLEAR = 0.3

function topicOf(wants: Chances): string {
  const talk = new Map(
    [...wants].flatMap(([want, chance]) => (want.startsWith('chat ') ? [[want.slice(5), chance]] : [])),
  )
  const about = (topic: string) => topic.split(' ')[0]
  const [topic, chance] = likeliest(grouped(talk, about))
  if (chance < CLEAR) return ''
  const kinds = new Map([...talk].filter(([kind]) => about(kind) === topic))
  const [kind, share] = likeliest(kinds)
  return share > Math.max(VERY_CLEAR, chance / 2) ? kind : topic
}
