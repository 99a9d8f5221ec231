import { bare } from '../mind/features'
import { type Chances, likeliest } from '../mind/mind'
import { grouped, TALK, wantsOf } from '../mind/wants'
import type { Thought } from './agent'

/** Laughs, sounds and manners that lead over to what is really said. */
const OPENING =
  /^(?:(?:a?ha(?:ha)*h?|he(?:he)+|lo+l|lmao+|omg|aw+|o+h+|ah+|um+|er+m?|hm+|well|ok(?:ay)?|right|yeah?h?|yes|yep|so|and|but|anyway|nah|no+|thanks?|thank you|ta|cheers|god|wow|fair(?: enough)?)\b[\s,.!…]*)+(?=\S+ \S+ \S+)|^(?:[哈嘿呵嗯哦啊]+[，。！~\s]*)+(?=..)/i
/** Topics of such openings: where more is said, that counts. */
const POLITE = /^(?:funny|thanks|praise|love|yes|no|what|greeting|morning|evening)\b/
const SENTENCES = /(?<=[.!?…])\s+|(?<=[。！？])/
const VERB = '(?:do|does|did|are|is|am|can|could|would|will|should|have|has|was|were)'
const WHOM = '(?:i|you|u|he|she|it|we|they|that|this|there|my|your|the)'
/** How a question begins. In a call nobody hears its mark: "lovely eyes do you ever put your hair up". */
const QUESTION = new RegExp(
  `^(?:what|which|who|where|when|why|how)(?:['’]?s|['’]?re| (?!${WHOM}\\b)(?:\\S+ ){0,2}?${VERB})\\b.*|^${VERB} ${WHOM}\\b.*|(?<!\\b(?:what|which|who|where|when|why|how)\\b.*)\\b(?:(?:do|did|are|would) (?:you|u)|should i)\\b.*`,
  'i',
)
/** What questions are about. */
const ASKED =
  /^(?:likes|opinion|plans|facts|real|name|wellbeing|day|abilities|clothes|call|story|joke|unable|outing|who|proposal)\b/

/**
 * Of the lines that were this sure of their topic, four in five were about it. Of the others it was half: there an answer that
 * fits anything of the kind was right more often.
 */
const SURE = 0.3
/** The same for what would be out of place: a list of her tricks after sad news, or pity for who laughs. */
const VERY_SURE = 0.6
/** So likely something sad was said, for a laugh before it to be a brave one. */
const SAD_ENOUGH = 0.85
/** Within a mood that is clear, a section this likely was never wrong. */
const LIKELY = 0.12

interface Mood {
  /** What belongs to it. */
  readonly topics: RegExp
  /** From what chance on she shares it: it is worse to be sorry about good news than to laugh at a dull story. */
  readonly from: number
}
/** The moods of what people tell, each by the section whose answers fit all of it. */
const MOODS: Readonly<Record<string, Mood>> = {
  'bad-day grumble': {
    topics:
      /^(?:bad-day (?:grumble|mishap|tech|shift|early|lost|journey|repair|dull|cold|hot)|wronged(?! shamed)|news (?:poor|angry|pout|stern|typical|disrupted))\b/,
    from: 0.25,
  },
  'news hard': {
    topics: /^(?:bad-day|grief|crisis|wronged shamed|news (?:sad|hard|concern|shock|mixed|moving|closing))\b/,
    from: 0.45,
  },
  'news bright': {
    topics:
      /^(?:good-news|birthday|news (?:bright|smile|beam|proud|affection|kind|found|done|cosy|met|bought|crush|flirty|harvest|admirer|off))\b/,
    from: 0.45,
  },
  'news scene': {
    topics:
      /^(?:funny|news (?:laugh|scene|then|surprise|oops|silly|playful|apologetic|person|pets|saying|disgust))\b/,
    from: 0.25,
  },
  praise: { topics: /^(?:praise|love)\b/, from: 0.35 },
  'insult tease': { topics: /^insult\b/, from: 0.3 },
}
/** Good news right after sad ones is often bitter: "and she's pregnant, of course". */
const BRIGHTER = 0.7
const LAUGHS = /^\W*(?:a?ha(?:ha)*h?|he(?:he)+|lo+l|lmao+|[哈嘿]+)(?![a-z])/i
/** What nobody wants to hear of right after he has told of something sad. */
const CAREFREE = /^(?:abilities|bored|plans free)\b/
/** Lines that somebody's mood lasts for, if nothing else comes up. */
const LASTS = 3
const NEUTRAL = /^(?:asked|listening|news mixed|what)\b/

const moodOf = (topic: string): string =>
  Object.entries(MOODS).find(([, { topics }]) => topics.test(topic))?.[0] ?? ''

/**
 * The section of `examples/talk.txt` whose answers fit a line: what it is surely about, else one for anything of its kind.
 * The last of several sentences mostly counts most, and a question always.
 */
export async function topicOf(
  line: string,
  thoughts: readonly Thought[],
): Promise<readonly [topic: string, chance: number]> {
  if (!bare(line)) return ['what ack', 1]
  const before = thoughts.slice(-LASTS).findLast(({ topic }) => !NEUTRAL.test(topic))
  const isSad = before !== undefined && moodOf(before.topic) === 'news hard'
  const said = line.replace(OPENING, '')
  const last = said.split(SENTENCES).at(-1)!.replace(OPENING, '')
  const clause = last.split(/, (?!.*, )/).at(-1)!
  const [question = /[?？]\W*$|吗\W*$/.test(last) ? last : ''] =
    QUESTION.exec(last) ?? QUESTION.exec(clause) ?? []
  const [whole, rest, end, asked] = await Promise.all([line, said, last, question].map(talkIn))
  const chances = [
    likeliestOf(whole, (topic) => (said === line && !question) || !POLITE.test(topic)),
    likeliestOf(rest),
    likeliestOf(end),
    likeliestOf(asked, (topic) => ASKED.test(topic)),
  ]
  const [topic, chance] = chances.reduce((best, next) => (next[1] > best[1] ? next : best))
  const kinds = grouped(rest, moodOf)
  const isLaughing = LAUGHS.test(line) && (kinds.get('news hard') ?? 0) < SAD_ENOUGH
  const isOff = (isSad && CAREFREE.test(topic)) || (isLaughing && moodOf(topic) === 'news hard')
  if (chance > (isOff ? VERY_SURE : SURE)) return [inPlace(topic, line, thoughts.at(-1)), chance]
  if (question) return ['asked', 0]
  const moods = [...kinds].flatMap(([mood, share]): readonly [string, number][] =>
    mood && !(isLaughing && mood === 'news hard')
      ? [[mood, share / (isSad && mood === 'news bright' ? BRIGHTER : MOODS[mood].from)]]
      : [],
  )
  const [mood, clear] = likeliestOf(new Map(moods))
  if (clear > 1) {
    const [one, likely] = likeliestOf(rest, (section) => moodOf(section) === mood)
    return [likely > LIKELY ? one : mood, 0]
  }
  if (isLaughing) return ['news scene', 0]
  return [isSad ? 'news mixed' : 'listening', 0]
}

/** "Why is it red?" is about the last that she did, or couldn't do. */
const WHY = /^\W*(?:(?:and|but|so) )?(?:why|how come)\b.{0,20}$|^(?:为什么|怎么).{0,8}$/i

function inPlace(topic: string, line: string, last: Thought | undefined): string {
  if (!last || (topic !== 'likes why' && !WHY.test(line))) return topic
  const deed = last.deeds.at(-1)
  if (deed?.isRefused || /^unable\b/.test(last.topic)) return 'likes why not'
  return deed?.tool === 'look' || deed?.tool === 'pick' ? 'likes why worn' : topic
}

/** How likely a line is about each topic. */
async function talkIn(line: string): Promise<Chances> {
  if (!bare(line)) return new Map()
  return new Map([...(await wantsOf(line))].filter(([want]) => TALK.get(want)?.answers.length))
}

const likeliestOf = (chances: Chances, counts = (_topic: string) => true): readonly [string, number] =>
  likeliest(new Map([['listening', 0], ...[...chances].filter(([topic]) => counts(topic))]))
