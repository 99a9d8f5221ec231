import { withoutName } from '../../src/companion/normalize-request'
import { bare } from '../mind/features'
import { type Chances, likeliest } from '../mind/mind'
import { grouped, TALK, wantsOf } from '../mind/wants'
import type { Thought } from './agent'
import { clausesOf, seamsIn } from './seams'

interface Kind {
  /** What belongs to it. */
  readonly topics: RegExp
  /** From what chance on she answers to it: to laugh at what is none is no harm, to be proud of it is odd. */
  readonly from: number
}
const ANNOYING = 'bad-day grumble'
const SAD = 'news hard'
const HAPPY = 'news bright'
const FUNNY = 'news scene'
/** Kinds of talk, each by the section whose answers fit all of it. Other topics are a kind of their own. */
const KINDS: Readonly<Record<string, Kind>> = {
  [ANNOYING]: {
    topics:
      /^(?:bad-day (?:awake|clothes|cold|cooking|dull|early|garden|grumble|hangover|hot|ill|injured|job|journey|locked-out|lost|mishap|period|phone|power|repair|shift|soaked|sore|stomach|stressed|tech|tired|tooth)|wronged(?! betrayed| shamed)|news (?:angry|disrupted|poor|pout|sleepy|stern|typical))\b/,
    from: 0.48,
  },
  [SAD]: {
    topics: /^(?:bad-day|grief|wronged|news (?:closing|concern|hard|mixed|moving|poorly|sad|shock))\b/,
    from: 0.55,
  },
  [HAPPY]: {
    topics:
      /^(?:good-news|birthday|news (?:admirer|affection|beam|bought|bright|cosy|crush|done|flirty|found|garden|harvest|kind|look|met|off|proud|rest|smile|taught))\b/,
    from: 0.45,
  },
  [FUNNY]: {
    topics:
      /^(?:funny|news (?:animals|apologetic|cannot|clothes o\w+|disgust|food oops|laugh|oops|person|pets|playful|saying|scene|silly|surprise|then|wrong))\b/,
    from: 0.3,
  },
  news: { topics: /^(?:listening|news(?! away)|remark)\b/, from: 0.4 },
  praise: { topics: /^(?:praise|love)\b/, from: 0.4 },
  'insult tease': { topics: /^insult\b/, from: 0.5 },
  likes: { topics: /^(?:likes|day|name(?! nick| yours)|real|wellbeing(?! back))\b/, from: 0.4 },
  opinion: { topics: /^(?:opinion|plans)\b/, from: 0.4 },
  facts: { topics: /^facts\b/, from: 0.4 },
  greeting: { topics: /^(?:evening|greeting|morning|name yours)\b/, from: 0.4 },
  farewell: { topics: /^(?:farewell|news away|night)\b/, from: 0.4 },
}
const FROM = 0.5
/** So likely it is about one topic of a clear kind, for an answer of its own to be right more often than one for the kind. */
const LIKELY = 0.25
/** So likely the end of a line counts, whatever came before. */
const SURE = 0.5
/** What people part with. */
const PARTING = /^(?:farewell|luck|night|thanks)\b/
/** How a question begins. In a call nobody hears its mark. */
const ASKS = /^(?:what|which|who|where|when|why|how|do|did|are|would|should)\b/i
/** What questions are about. */
const ASKED =
  /^(?:abilities|call|clothes|day|facts|greeting sup|joke|likes|name(?! yours)|opinion|outing|plans|proposal|real|story|task|unable|wellbeing(?! back)|who)\b/

/** A hello, where more is said. */
const HELLO =
  /^(?:hi+|hiya|hey+|hello|yo|(?:good )?(?:morning|evening|afternoon))[ ,.!]+(?:(?:there|you|love|dear|darling)\b[ ,.!]+)?(?=\S+ \S)/i
/** Lines that she is careful for after something sad. */
const LASTS = 4
/** So much surer something must be cheerful then: laughing at "she fell in the garden" hurts. */
const CAREFUL = 2
/** So far from clear it is that something is sad, for her to be all curiosity. */
const CAREFREE = 0.3
const LAUGHS = /\b(?:a?ha(?:ha)+h?|he(?:he)+|lo+l|lmf?ao+)\b|[哈嘿]{2}|[😂🤣💀]/iu
/** So likely it is sad all the same, for a laugh to be a brave one. */
const SAD_ENOUGH = 0.85

/** The kind of a topic, by the section whose answers fit all of it. */
export const kindOf = (topic: string): string =>
  Object.entries(KINDS).find(([, { topics }]) => topics.test(topic))?.[0] ?? topic

/** The section of `examples/talk.txt` whose answers fit a line: what it is about, else one for anything of its kind. */
export async function topicOf(
  line: string,
  thoughts: readonly Thought[],
  name = '',
): Promise<readonly [topic: string, chance: number]> {
  if (!bare(line)) return ['what ack', 1]
  const isQuestion = /[?？]\W*$/.test(line)
  const isLaughing = LAUGHS.test(line)
  const rest = withoutName(line.replace(HELLO, ''), name)
  const end = clausesOf(rest, seamsIn(rest)).at(-1)!
  const [whole, told, ending] = await Promise.all([line, rest, end].map(talkIn))
  const [said, surely] = likeliest(ending)
  const asks = isQuestion || ASKS.test(end)
  if (surely > SURE && (asks ? ASKED : PARTING).test(said)) return [inPlace(said, line, thoughts), surely]

  const wasSad = thoughts.slice(-LASTS).some(({ topic }) => kindOf(topic) === SAD)
  // "Hey Sarah, bad day" is no mere hello.
  const isHello = kindOf(likeliest(whole)[0]) === 'greeting'
  const isMore = isHello && likeliest(kindsIn(told, isLaughing, wasSad))[1] > 1
  const chances = isMore ? told : whole
  const kinds = kindsIn(chances, isLaughing, wasSad)
  const [kind, clear] = likeliest(kinds)
  if (clear > 1) {
    const own = [...chances].filter(([one]) => kindOf(one) === kind && TALK.get(one)!.answers.length > 0)
    const [topic, chance] = likeliest(new Map([[kind, 0], ...own]))
    return chance > LIKELY ? [inPlace(topic, line, thoughts), chance] : [kind, 0]
  }
  const asked = ['likes', 'opinion', 'facts'].reduce((sum, one) => sum + (kinds.get(one) ?? 0), 0)
  if (isQuestion || asked > 1) return ['asked', 0]
  if (isLaughing) return [FUNNY, 0]
  if (wasSad || kinds.get(SAD)! + kinds.get(ANNOYING)! > CAREFREE) return ['listening', 0]
  return [/[?？]$/.test(thoughts.at(-1)?.say ?? '') ? 'answered' : 'news', 0]
}

/** How clearly a line is of each kind: from 1 on she answers to it. */
function kindsIn(chances: Chances, isLaughing: boolean, wasSad: boolean): Chances {
  const shares = grouped(chances, kindOf)
  const [annoying = 0, sad = 0] = [shares.get(ANNOYING), shares.get(SAD)]
  // Either wants pity. Only for what is surely sad it is deep.
  const bad = isLaughing && annoying + sad < SAD_ENOUGH ? 0 : annoying + sad
  const isSad = sad > 2 * annoying
  const moods = new Map([...shares, [ANNOYING, isSad ? 0 : bad], [SAD, isSad ? bad : 0]])
  return new Map(
    [...moods].map(([kind, share]) => {
      const isHasty = wasSad && !isLaughing && (kind === FUNNY || kind === HAPPY)
      return [kind, share / (KINDS[kind]?.from ?? FROM) / (isHasty ? CAREFUL : 1)]
    }),
  )
}

/** "Why is it red?" is about the last that she did, or couldn't do. */
const WHY = /^\W*(?:(?:and|but|so) )?(?:why|how come)\b.{0,20}$|^(?:为什么|怎么).{0,8}$/i

/** The topic after what she did or said last: nobody praises a dance that she hasn't danced. */
function inPlace(topic: string, line: string, thoughts: readonly Thought[]): string {
  const last = thoughts.at(-1)
  const deed = last?.deeds.at(-1)
  if (topic === 'praise dance' && !thoughts.some(({ deeds }) => deeds.some(({ tool }) => tool === 'motion')))
    return 'praise'
  if (!last || (topic !== 'likes why' && !WHY.test(line))) return topic
  if (deed?.isRefused || /^unable\b/.test(last.topic)) return 'likes why not'
  return deed?.tool === 'look' || deed?.tool === 'pick' ? 'likes why worn' : topic
}

/** How likely talk is about each topic. */
async function talkIn(line: string): Promise<Chances> {
  const talk = bare(line) ? [...(await wantsOf(line))].filter(([want]) => TALK.has(want)) : []
  const all = talk.reduce((sum, [, chance]) => sum + chance, 0)
  return new Map([['listening', 0], ...talk.map(([topic, chance]) => [topic, chance / all] as const)])
}
