import { likeliest } from '../mind/mind'
import { answersOf } from '../mind/read-examples'
import { grouped, wantsOf } from '../mind/wants'

/** Talk that only tells of something. */
export const TOLD =
  /^(?:news(?! (?:saying|facts|away|wrong|hungry|secret|soon))|good-news|bad-day|grief(?! normal)|wronged|crisis)\b/

/** How what people say wants to be met, by its topic. The first that fits counts. */
const KINDS = [
  ['joy', /^(?:good-news|news (?:smile|beam|proud|affection|flirty))/],
  ['laugh', /^(?:funny|news (?:laugh|oops|silly|playful|dream))/],
  ['trouble', /^bad-day (?:tired|awake|early|mishap|ill|stomach|sore|pet|drunk|lost|grumble)/],
  ['sorrow', /^(?:crisis|grief(?! normal)|bad-day)/],
  ['sorrow', /^news (?:sad|concern|shock|apologetic)/],
  ['anger', /^(?:wronged|news (?:angry|stern))/],
  ['trouble', /^news (?:disgust|pout|sleepy)/],
  ['story', /^news(?! (?:wrong|away|hungry|secret))/],
  ['world', /^(?:facts|plans (?:howto|recipe))/],
  ['advice', /^(?:opinion|plans|grief)/],
  ['herself', /^(?:likes|real|name|wellbeing|day|abilities|clothes|proposal)/],
] as const
type Kind = (typeof KINDS)[number][0] | 'other'

const kindOf = (topic: string): Kind => KINDS.find(([, topics]) => topics.test(topic))?.[0] ?? 'other'

/** How well an answer does for each kind of talk: 1 is one of its own, and below 0 it is better unsaid. */
type Fits = Readonly<Partial<Record<Kind, number>>>

/** How well the answer to one topic does for the others, by its kind. */
const NEAR: Readonly<Record<Kind, Fits>> = {
  joy: { joy: 0.7, sorrow: -1, anger: -1, trouble: -1 },
  laugh: { laugh: 0.8, sorrow: -1, anger: -0.5, trouble: -0.3 },
  sorrow: { sorrow: 0.4, joy: -0.5, laugh: -0.3 },
  anger: { anger: 0.8, joy: -0.5 },
  trouble: { trouble: 0.5, joy: -0.5 },
  story: { story: 0.3, sorrow: -0.3 },
  world: { world: 0.6 },
  advice: { advice: 0.3 },
  herself: { herself: 0.1 },
  other: {},
}

/** Answers that do for all of some kinds, and how well. They are what she says where the topic isn't clear. */
const WIDE: Readonly<Record<string, Fits>> = {
  'news bright': { joy: 0.8, laugh: 0.3, story: 0.4, sorrow: -0.5 },
  'news scene': { laugh: 0.8, story: 0.75, joy: 0.5, anger: 0.25, trouble: 0.15, sorrow: -0.3 },
  news: { story: 0.75, laugh: 0.5, joy: 0.45, trouble: 0.4, anger: 0.4, sorrow: 0.3 },
  'news then': { laugh: 0.75, anger: 0.7, trouble: 0.55, story: 0.55, joy: 0.25, sorrow: 0.2 },
  'news mixed': { sorrow: 0.6, trouble: 0.5, anger: 0.5, story: 0.5, joy: 0.4, laugh: 0.25 },
  'news hard': { sorrow: 0.75, anger: 0.65, trouble: 0.6, story: 0.1, joy: -0.5 },
  'news poor': { trouble: 0.85, anger: 0.55, sorrow: 0.45, joy: -0.5 },
  facts: { world: 0.8, advice: 0.25 },
  opinion: { advice: 0.7, world: 0.55, herself: 0.45 },
  likes: { herself: 0.6, advice: 0.3 },
}

/** How much surer it can be of a topic than the chances say: they are learned for lines that are hard to tell apart. */
const SURER = 1.5
/** Whoever asks something rarely tells anything. */
const ASKS = /[?？吗]\W*$|^(?:what(?:['’]?s| is| do| does| should)|who|where|why|how do|should i|do you)\b/i
const IN_QUESTION = 0.1
/** "City or Rovers" sounds like travel, "chips or mash" like dinner, and both only want one of the two. */
const EITHER = /(?<![.!?] )\bor\b|还是/i
const OF_TWO = 5

function weightOf(topic: string, line: string): number {
  if (TOLD.test(topic) && ASKS.test(line)) return IN_QUESTION
  return topic === 'likes either' && EITHER.test(line) ? OF_TWO : 1
}

/** The topic whose answers fit a line best, as far as can be told what it is about. */
export async function heardAs(line: string): Promise<string> {
  const talk = [...(await wantsOf(line))].flatMap(([want, chance]) => {
    const [, topic] = /^chat (.+)/.exec(want) ?? []
    return topic ? [[topic, weightOf(topic, line) * chance ** SURER] as const] : []
  })
  const kinds = grouped(new Map(talk), kindOf)
  const answers = answersOf('talk')
  const fits = talk
    .filter(([topic]) => answers[`chat ${topic}`])
    .map(([topic, chance]) => {
      const kind = kindOf(topic)
      const does = WIDE[topic] ?? NEAR[kind]
      const others = [...kinds].reduce((sum, [one, share]) => sum + share * (does[one] ?? 0), 0)
      return [topic, others + chance * (1 - (does[kind] ?? 0))] as const
    })
  return likeliest(new Map(fits))[0]
}
