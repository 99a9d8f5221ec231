import type { ShapeName } from '../../hands/fingers/hand-shapes'
import type { Languages } from '../lists/list-languages'
import { listMarker } from '../lists/list-markers'

/** What a clause can say with her hands, each in the words in which the decision service is asked. */
export const GESTURES = Object.freeze({
  open: 'Open palms: explaining, describing, reasoning or offering an idea',
  count:
    'Counting on her fingers: one item of a list, or how many there are, in any language ("first", "second", "finally", "three things", "首先", "其次", "第一点", "最后", "三个建议", "primero", "zweitens", "まず", "둘째")',
  point: 'A soft point: referring to something specific, "this", "that", "there", or to the listener, "you"',
  shrug: 'A shrug with open palms: uncertainty, "maybe", "I am not sure", "who knows"',
  chest: 'A hand to her chest: speaking about herself, her feelings, sincerity or thanks',
  pinch: 'A precise pinch: a small detail, "exactly", "a little", a specific point',
  firm: 'A firm loose fist: determination, insistence, "must", "never", "absolutely"',
  none: 'No particular gesture: small talk, a plain statement, a greeting',
})

export type GestureId = keyof typeof GESTURES
export const GESTURE_IDS = Object.freeze(Object.keys(GESTURES)) as readonly GestureId[]

/** The hand's shape in each gesture. A count has one for each number; the first stands for them all. */
export const SHAPE_OF = Object.freeze<Record<GestureId, ShapeName | null>>({
  open: 'palmUp',
  count: 'count1',
  point: 'softPoint',
  shrug: 'palmUp',
  chest: 'handOnChest',
  pinch: 'pinch',
  firm: 'looseFist',
  none: null,
})

export function isGesture(id: unknown): id is GestureId {
  return typeof id === 'string' && Object.hasOwn(GESTURES, id)
}

/** English phrases stand as whole words anywhere in the clause, Chinese ones just anywhere. */
const says = (english: string, chinese: string) => new RegExp(`\\b(?:${english})\\b|${chinese}`, 'iu')

const GREETING =
  /^\s*(?:(?:hi|hello|hey|good (?:morning|evening|afternoon)|bye|goodbye|see you|thank|thanks)\b|你好|嗨)/iu

/** What her words call for; the first that matches. */
const WORDS: readonly (readonly [GestureId, RegExp])[] = [
  [
    'shrug',
    says(
      "maybe|perhaps|not sure|i don'?t know|who knows|hard to say|it depends|might be|i guess",
      '也许|可能|不确定|不知道',
    ),
  ],
  [
    'chest',
    says(
      "i feel|i felt|honestly|truly|sincerely|thank you|thanks so much|i'?m (?:so )?(?:grateful|glad|sorry|happy)|i love|i really|to me|for me|my heart",
      '我觉得|说实话|谢谢',
    ),
  ],
  [
    'pinch',
    says(
      'exactly|precisely|specifically|in particular|a little bit|tiny|just a bit|the detail',
      '正好|一点点',
    ),
  ],
  [
    'firm',
    says('must|never|always|absolutely|definitely|no way|have to|really important|crucial', '一定|必须|绝对'),
  ],
  [
    'point',
    says(
      "this one|that one|over there|right there|look at|this is|here is|you should|you can|you'?re right|for you",
      '这个|那个|你看',
    ),
  ],
  ['none', GREETING],
  [
    'open',
    says(
      "because|so that|which means|basically|the way|it'?s like|for example|imagine|let'?s|how to|what if",
      '因为|比如|就是说|\\?\\s*$',
    ),
  ],
]

/** Whoever is greeted is looked in the eye. */
export const isGreeting = (text: string): boolean => GREETING.test(text)

/** The gesture that a clause calls for by its own words. `index` is its place in its text. */
export function localGesture(
  text: string,
  { index = 0, listing = false, langs }: { index?: number; listing?: boolean; langs?: Languages } = {},
): GestureId {
  if (listMarker(text, { listing, langs })) return 'count'
  return WORDS.find(([, words]) => words.test(text))?.[0] ?? (index === 0 ? 'open' : 'none')
}
