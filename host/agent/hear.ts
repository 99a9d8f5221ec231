import { namesClothes } from '../../src/body/clothes-words'
import { isChinese, normalizeRequest } from '../../src/companion/normalize-request'
import { type Chances, likeliest } from '../mind/mind'
import { VERBS } from '../mind/verbs'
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
  /,? (?:and then|and(?! (?:down|forth|round|out|over|again|on)\b)|then|but|while|[+&]) |[,;.!?]+(?: (?!(?:if you|like|as if|as though|or) |(?:will|would|won't|can|could) you\W*$|(?:put|try) (?:one|some|it|them)\b)|(?=[\u4e00-\u9fff]))|[，。！？；](?:再(?!来))?|(?<=先.+)再|然后|接着| (?=(?:before|after) you )|(?<!\b(?:you|yourself|it|them|are|is|was|be|still|look)) (?=in (?:an?|your|some) (?!hair|hand)\b)|(?=陪我聊)| so (?=(?:please|do|give|show|dance|wave|smile|clap|jump|put|wear|dress|take|strike|sit|get|come|let's|can you|could you)\b(?! (?:i|we|they|you|he|she|my|our)\b))/gi
/**
 * How much surer two parts count than one. Several wishes at once sound like the plainest of them: with 1, a third of all
 * double wishes are heard as one; with 1.5, single ones fall apart.
 */
const APART = 1.2

const SURE = 0.88
const MOSTLY = 0.85
const CLEARLY = 0.6
/** How much less likely a wish is where people tell something. */
const IN_TALK = 0.15
/** Whoever tells of "a coat and a red dress" doesn't ask for one: a wish needs more than a name there. */
const BARE = /^\w+ (?:an?|the|some|my|first|second|third)\b|^(?:look|restyle) \w+\W*$/i
const TO_HER = /\b(?:you|your|please|pls|on|off)\b|[你穿戴换脱]/i
const TO_HER_ALONE = /\b(?:me|us|you|your|please)\b/i
/** "Wave at my mum and dad" tells nothing of dad, nor "wave, girls" of girls. */
const NAME_ONLY = /^(?:,|,? (?:and|[&+])) (?:(?:my|our|the|his|her) )?[\p{L}-]+$/iu

/** Every sentence says something of its own: "my son is here. Wave!" */
const SENTENCES = /(?<=[.!?…]) +(?!(?:if|like|as|because|cos|or)\b)(?=\S)|(?<=[。！？])(?=.)/i

/** What a line wants of her, in the order in which it was said: the parts that are surest of what they want. */
export async function hear(line: string, after?: Subject): Promise<readonly Part[]> {
  const known = new Map<string, ReturnType<Judge>>()
  const judge: Judge = (words) => {
    const heard = known.get(words) ?? judged(words, after)
    known.set(words, heard)
    return heard
  }
  const parts: Judged[] = []
  let told = ''
  for (const sentence of line.split(SENTENCES)) {
    const found = await partsOf(sentence, told, judge, after !== undefined)
    parts.push(...found)
    told = found.every(({ topic }) => TOLD.test(topic)) ? `${told}${sentence} ` : ''
  }
  const [whole] = await judge(line)
  // "He came to work in slippers. Slippers!"
  const isTalk = isTold(whole) && whole.chance > MOSTLY && !isChinese(line)
  const isMeant = (part: Judged) => !isTold(part) && (isOrder(part) || TO_HER_ALONE.test(part.line))
  if (!parts.every(isTold) && !(isTalk && !parts.some(isMeant)))
    return joined(withoutReasons(parts).map(withoutGuess), line)
  // A story is one, however long it is: "we're getting divorced. But we still have dinner on Sundays."
  const isStory = isTold(whole) && parts.every(({ topic }) => TOLD.test(topic))
  return isStory || !parts.every(isTold) ? [whole] : parts
}

/** Beside a wish she says nothing of what she can't do, or of a life in danger, unless that is clearly meant. */
const withoutGuess = (part: Judged): Part =>
  part.want === 'talk' &&
  /^(?:unable|crisis)/.test(part.topic) &&
  (part.clear < CLEARLY || DARES.test(part.line))
    ? { ...part, topic: '' }
    : part
/** "He says you can't dance, prove him wrong." */
const DARES = /\byou (?:can'?t|cannot|could never|don't know how)\b/i

/** "Lean on something, you're standing like a robot" and "slower, I blinked" tell why. */
const withoutReasons = (parts: readonly Judged[]): readonly Judged[] =>
  parts.filter(
    (part, i) =>
      isTold(part) ||
      /^(?:look|restyle|photo)$/.test(part.want) ||
      !REASON.test(part.line) ||
      !parts.some((other, j) => (j < i ? !isTold(other) : j > i && other.want === part.want)),
  )
const REASON =
  /^(?:one of us|you(?:'re|'ve| are| look| were)|i (?:blinked|missed|was|had|didn't|can't|couldn't)|i'm|he|she|they|it's|that's)\b/i

/** The parts of one sentence, after what was `told` in those before it. */
async function partsOf(
  line: string,
  told: string,
  judge: Judge,
  isAfterWish: boolean,
): Promise<readonly Judged[]> {
  const whole = { ...(await judge(told + line))[0], line }
  // "Sit still, my teacher always said."
  const isAsked = told !== '' && isOrder(whole) && (TO_HER_ALONE.test(line) || !line.includes(' '))
  if (!isAsked && TOLD.test(whole.topic.split(' ')[0]) && whole.chance > SURE) return [whole]
  const seams = [...line.matchAll(SEAMS)].filter(({ index, 0: seam }) => {
    const rest = line.slice(index + seam.length)
    // "Dance in a red dress", but not "on the bus in your town".
    return index && rest && (seam !== ' ' || !/^in\b/i.test(rest) || namesClothes(rest))
  })
  const starts = [0, ...seams.map(({ index, 0: seam }) => index + seam.length)]
  const ends = [...seams.map(({ index }) => index), line.length]
  const between = (from: number, to: number) => judge(line.slice(starts[from], ends[to]).trim())
  const heard = await Promise.all(starts.map((_, i) => between(i, i)))
  /** Whether a clause goes on with what the one before it has begun to tell. */
  const isToldOn = await Promise.all(
    starts.map(async (_, i) => i > 0 && isTold(heard[i - 1][0]) && isTold((await between(i - 1, i))[0])),
  )
  /** How sure it is that the words from one clause to another are a part by themselves. */
  const surenessOf = (part: Judged, from: number, to: number): number => {
    const clauses = to > from ? heard.slice(from, to + 1) : []
    const share = Math.min(1, ...clauses.map((clause) => shareOf(part, clause)))
    const isInStory = whole.want === 'talk' || (from > 0 && isTold(heard[from - 1][0]))
    const isInside = whole.want === 'talk' && isToldOn[from] && to < ends.length - 1
    const isVague =
      BARE.test(`${part.want} ${part.line}`) ||
      (!isAfterWish && isLeaning(part)) ||
      (told !== '' && OF_LOOKS.test(part.want) && !isOrder(part) && !TO_HER.test(part.line))
    const isUnlikely = isTold(part)
      ? NAME_ONLY.test(line.slice(ends[from - 1], ends[to]))
      : isInside || (isInStory && isVague)
    return part.chance * share * (isUnlikely ? IN_TALK : 1)
  }
  /** The surest way to hear the line up to each place. */
  const ways: Way[] = [{ sureness: 1, parts: [] }]
  for (const to of ends.keys()) {
    const next = ways.map(async ({ sureness, parts }, from): Promise<readonly Way[]> => {
      const readings = await between(from, to)
      return readings.map((part) => {
        const isStory = isTold(part) && parts.every(isTold)
        const apart = from > 0 && !isStory ? APART : 1
        return { sureness: sureness * apart * surenessOf(part, from, to), parts: [...parts, part] }
      })
    })
    const all = (await Promise.all(next)).flat()
    ways.push(all.reduce((best, way) => (way.sureness > best.sureness ? way : best)))
  }
  return ways.at(-1)!.parts
}

/** How much of a wish one of its clauses is: "raise your arms and smile" is no smile, however much it sounds like one. */
function shareOf(part: Judged, [clause]: readonly Judged[]): number {
  // Stories are full of what sounds like orders; a question has room for none.
  if (isTold(part))
    return isTold(clause) || TOLD.test(part.topic) || !isOrder(clause) ? 1 : APART * (1 - clause.chance)
  const isOne = isAlike(part.want, clause.want) || isTold(clause)
  return isOne ? ALIKE : Math.min(ALIKE, APART * (1 - clause.chance))
}
const isAlike = (want: string, other: string): boolean =>
  want === other || (OF_LOOKS.test(want) && OF_LOOKS.test(other))
const OF_LOOKS = /^(?:look|restyle)$/
/** Two wishes of one kind are still two: what they come to together is seen later. */
const ALIKE = 0.7

/** What only tells more of a wish before it: "put on the black one, the one for going out", "lie down and chill". */
const MORE: ReadonlyMap<string, RegExp> = new Map([
  ['look', /^(?:look|restyle|pick|other|change|keep)$/],
  ['restyle', /^(?:look|restyle)$/],
  ['pose', /^(?:stop|rest|change|less)$/],
  ['photo', /^(?:photo|pick)$/],
  ['motion', /^pick$/],
  ['change', /^(?:change|less|other|earlier)$/],
  ['again', /^(?:change|less|restyle|other|earlier)$/],
  ['other', /^(?:look|restyle|change|less|earlier|other)$/],
  ['less', /^earlier$/],
  ['earlier', /^other$/],
  ['closer', /^away$/],
  ['away', /^closer$/],
  ['wake', /^(?:pose|rest)$/],
])
export const THEN = /then|再|然后|接着|after/i

function joined(parts: readonly Part[], said: string): readonly Part[] {
  const all: Part[] = []
  let end = 0
  for (const part of parts) {
    const last = all.at(-1)
    const start = said.indexOf(part.line, end)
    if (last && MORE.get(last.want)?.test(part.want) && !THEN.test(said.slice(end, start))) {
      const want = /^(?:again|earlier)$/.test(last.want) || part.want === 'earlier' ? part.want : last.want
      const more = /^(?:pose|motion|photo)$/.test(last.want) ? '' : said.slice(end, start) + part.line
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

/** Whether a part leaves open what it is about. "Make them black" is an order all the same. */
const isLeaning = (part: Part): boolean => LEANING.has(part.want) && !isOrder(part)
const isOrder = ({ line }: Part): boolean => VERBS.has(normalizeRequest(line).split(' ')[0])

interface Judged extends Part {
  readonly chance: number
  /** How likely the topic of talk is. */
  readonly clear: number
}

/** Hears words as one thing. */
type Judge = (words: string) => Promise<readonly [Judged, Judged]>

interface Way {
  readonly sureness: number
  readonly parts: readonly Judged[]
}

/** What the talk is about: the tool that did the last wish, or only "talk" where none could. */
export type Subject = Tool | 'talk'
/** What is likely to be asked for next: "look casual" is a pose for who is posing, and an outfit for who gets dressed. */
const NEXT: ReadonlyMap<Subject, RegExp> = new Map([
  ['pose', /^pose\b/],
  ['act', /^act\b/],
  ['face', /^act\b/],
  ['motion', /^motion$/],
])
const LIKELIER = 2

function ofSubject(wants: Chances, after?: Subject): Chances {
  const next = after && NEXT.get(after)
  if (!next) return wants
  const all = [...wants].map(
    ([want, chance]) => [want, next.test(want) ? chance * LIKELIER : chance] as const,
  )
  const sum = all.reduce((total, [, chance]) => total + chance, 0)
  return new Map(all.map(([want, chance]) => [want, chance / sum]))
}

/** How much likelier words are about the wish before them than about any that was long ago. */
const AFTER_WISH = 2

/** "My daughter wants a dress for her prom", "yeah, the one I wear to court": they are no clothes of hers. */
const FOR_OTHERS = new RegExp(
  [
    '^(?:my|our) [\\w-]+ (?:wants|needs|is (?:after|looking for)|has to (?:find|buy|get)) (?!.*\\byou\\b).*\\bfor (?:her|his|their|the)\\b',
    "^(?:(?:yeah|yes|no|yep|it's|that's),? )*the [\\w-]+ (?:that )?i (?:wear|wore)\\b(?!.*\\byou\\b)",
  ].join('|'),
  'i',
)

/** What words want, heard as one thing: as a wish and as talk, the likelier first. */
async function judged(line: string, after?: Subject): Promise<readonly [Judged, Judged]> {
  const wants = ofSubject(await wantsOf(line), after)
  const tools = new Map(grouped(wants, toolOf))
  const topic = topicOf(wants)
  const clear = grouped(wants, (one) => one.split(' ')[1]).get(topic.split(' ')[0]) ?? 0
  const talk: Judged = { line, want: 'talk', topic, chance: tools.get('talk') ?? 0, clear }
  tools.delete('talk')
  const [tool, chance] = likeliest(tools)
  const want = likeliest(wants)[0] === 'restyle' ? 'restyle' : tool
  const wish: Judged = { line, want, topic: '', chance, clear: 1 }
  if (OF_LOOKS.test(want) && FOR_OTHERS.test(line))
    return [
      { ...talk, topic: 'news clothes', chance: 1 },
      { ...wish, chance: 0 },
    ]
  if (!after) return chance > talk.chance ? [wish, talk] : [talk, wish]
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
