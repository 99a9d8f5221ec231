import { type Chances, likeliest } from '../mind/mind'
import { grouped, wantsOf } from '../mind/wants'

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

/** Some words of a line that want one thing. */
export interface Part {
  readonly line: string
  readonly want: Tool | 'talk'
  /** What talk is about: "likes colour", or only "likes" where the rest isn't clear. Empty where nothing is. */
  readonly topic: string
}

/** Where one wish may end and another begin. Whether one does, the meaning on both sides tells. */
export const SEAMS =
  /,? (?:and then|and|then|but|while|[+&]) |[,;.!?]+(?: |(?=[\u4e00-\u9fff]))|[，。！？；](?:再(?!来))?| (?=(?:before|after) you )| (?=in (?:an?|your|some) )|(?=陪我聊)/gi
/**
 * How much surer two parts count than one. Several wishes at once sound like the plainest of them: with 1, a third of all
 * double wishes are heard as one; with 1.5, single ones fall apart.
 */
const APART = 1.2

/**
 * Whoever tells of "a coat and a red dress" doesn't ask for one: within talk, a wish needs more than a name, and stands
 * before or after what is told.
 */
const BARE = /^(?:(?:an?|the|some|my|first|second|third)\b.*|\w+(?:, \w+)*)[.!?]*$/i

/** "If the cap fits, wear it", "stay there, I'll be back". */
const PROVERB = /^news (?:saying|away)$/

/** What a line wants of her, in the order in which it was said: the parts that are surest of what they want. */
export async function hear(line: string): Promise<readonly Part[]> {
  const seams = [...line.matchAll(SEAMS)].filter(
    ({ index, 0: seam }) => index && index + seam.length < line.length,
  )
  const starts = [0, ...seams.map(({ index, 0: seam }) => index + seam.length)]
  const { chance: _, ...whole } = await judge(line)
  if (PROVERB.test(whole.topic)) return [whole]
  /** The surest way to hear the line up to each seam. */
  const ways: Way[] = [{ sureness: 1, parts: [] }]
  for (const end of [...seams.map(({ index }) => index), line.length]) {
    const next = ways.map(async ({ sureness, parts }, i): Promise<Way> => {
      const { chance: own, ...part } = await judge(line.slice(starts[i], end).trim())
      const isUnlikely = whole.want === 'talk' && (BARE.test(part.line) || (i > 0 && end < line.length))
      const chance = part.want !== 'talk' && isUnlikely ? own / 2 : own
      const isStory = isTold(part) && parts.every(isTold)
      return { sureness: sureness * chance * (i > 0 && !isStory ? APART : 1), parts: [...parts, part] }
    })
    ways.push((await Promise.all(next)).reduce((best, way) => (way.sureness > best.sureness ? way : best)))
  }
  return joined(ways.at(-1)!.parts, line)
}

/** What only tells more of a wish before it: "put on the black one, the one for going out", "lie down and chill". */
const MORE: ReadonlyMap<string, RegExp> = new Map([
  ['look', /^(?:look|restyle|pick|other)$/],
  ['restyle', /^(?:look|restyle)$/],
  ['pose', /^(?:stop|rest)$/],
  ['again', /^(?:change|less|restyle|other|earlier)$/],
  ['other', /^(?:look|restyle|change|less)$/],
])
export const THEN = /then|再|after/i

function joined(parts: readonly Part[], said: string): readonly Part[] {
  const all: Part[] = []
  let end = 0
  for (const part of parts) {
    const last = all.at(-1)
    const start = said.indexOf(part.line, end)
    if (last && MORE.get(last.want)?.test(part.want) && !THEN.test(said.slice(end, start))) {
      all[all.length - 1] = { ...last, line: last.line + said.slice(end, start) + part.line }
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

interface Way {
  readonly sureness: number
  readonly parts: readonly Part[]
}

/** What words want, heard as one thing, and how sure that is. */
export async function judge(line: string): Promise<Part & { readonly chance: number }> {
  const wants = await wantsOf(line)
  const [tool, chance] = likeliest(grouped(wants, toolOf))
  const want = likeliest(wants)[0] === 'restyle' ? 'restyle' : tool
  return { line, want, chance, topic: want === 'talk' ? topicOf(wants) : '' }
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
/** Somebody in sorrow is taken for it sooner than others for what they tell. */
const GRAVE = 1.5
const SORROW = /^(?:bad-day|grief|crisis|wronged)\b/

function topicOf(wants: Chances): string {
  const talk = new Map(
    [...wants].flatMap(([want, chance]) => (want.startsWith('chat ') ? [[want.slice(5), chance]] : [])),
  )
  const about = (topic: string) => topic.split(' ')[0]
  const weighed = new Map(
    [...grouped(talk, about)].map(([topic, chance]) => [topic, chance * (SORROW.test(topic) ? GRAVE : 1)]),
  )
  const [topic, chance] = likeliest(weighed)
  if (chance < CLEAR) return ''
  const kinds = new Map([...talk].filter(([kind]) => about(kind) === topic))
  const [kind, share] = likeliest(kinds)
  return share > [...kinds.values()].reduce((sum, each) => sum + each) / 2 ? kind : topic
}
