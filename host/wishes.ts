import { MOTION } from '../src/body/body-phrases'
import { COLOUR } from '../src/body/clothes-words'
import { bareLook } from '../src/body/look-phrases'
import { choosePose } from '../src/body/pose-choice'
import { isClose, readConcepts } from '../src/body/pose-concepts'
import { content } from '../src/body/pose-words'
import type { BodyDecision } from '../src/body/styling-decisions'
import { normalizeRequest } from '../src/companion/normalize-request'
import { feelingOf } from './feelings'

/** What a line hints at without saying it. */
export type Wish = Pick<BodyDecision, 'wants'> &
  Partial<Pick<BodyDecision, 'style' | 'direction' | 'act' | 'pose'>>

/** Moments that call for other clothes, as people speak of them. */
const MOMENTS: readonly (readonly [style: string, words: RegExp])[] = [
  ['winter', /\b(?:freezing|snow\w*|skiing|cold out|chilly)\b|下雪|冷死|好冷|很冷/i],
  ['summer', /\b(?:boiling|heat ?wave|so hot|sweltering)\b|热死|好热|很热/i],
  ['beach', /\b(?:beach|pool|swim\w*|seaside)\b|海边|游泳|沙滩/i],
  ['sport', /\b(?:gym|hik\w+|jogging|work ?out|yoga class)\b|健身|爬山|跑步去/i],
  ['work', /\b(?:interview|meeting|office|presentation|clients?)\b|面试|开会|上班/i],
  ['party', /\b(?:party|club\w*|birthday|festival)\b|派对|聚会|生日/i],
  ['date', /\b(?:date night|romantic|valentine\w*|anniversary)\b|约会|纪念日/i],
  [
    'evening',
    /\b(?:opera|concert|theat(?:er|re)|dinner|cocktails?|restaurant|wedding|(?:going|night) out)\b|晚餐|歌剧|婚礼/i,
  ],
  ['cozy', /\b(?:sofa|couch|movie night|stay in|lazy (?:day|evening|morning|\w+day))\b|在家|沙发/i],
]
/** The style that suits a moment that a text names; empty without one. */
export const styleFor = (text: string): string => MOMENTS.find(([, words]) => words.test(text))?.[0] ?? ''
/** They are asked of her, not told about the user. */
const FOR_HER =
  /\b(?:dress(?:ed)? (?:for|accordingly|properly|nicely)|you(?:'ll| will|'d| should| need| could| can| might)?|let's|we(?:'re| are)|take you|taking you|with me|get ready|suit up)\b|你|咱们|我们/i
const CHAT =
  /\b(?:was|were|did|had|went|yesterday|last (?:night|week)|do you (?:like|think|know))\b|昨天|上次/i

const HINTS: readonly (readonly [words: RegExp, wish: Wish])[] = [
  [
    /\bsurprise me(?: with something(?: \w+)?)?[.!]*$|\bwhat you(?:'d| would)? look like in\b/i,
    { wants: 'look' },
  ],
  [
    /^(?:\w+ ){0,2}(?:sexier|more sexy)(?:,? please)?\W*$|^make yourself (?:pretty|beautiful)\b|性感一?[点些]/i,
    { wants: 'look', style: 'date' },
  ],
  [/\b(?:strike|do|try) (?:\w+ ){0,3}poses\b/i, { wants: 'pose', pose: 'hands-on-hips' }],
  [
    /\b(?:make yourself (?:comfortable|at home)|take a load off|have a rest|relax a (?:bit|little))\b|歇一会|歇会儿|放松一下/i,
    { wants: 'pose', pose: 'cross-legged' },
  ],
  [/\blean back\b/i, { wants: 'pose', pose: 'legs-out-lean-back' }],
  [
    /\b(?:too (?:serious|formal|stiff|dressed up)|loosen up|overdressed)\b|太正式/i,
    { wants: 'restyle', direction: 'less_formal' },
  ],
  [
    /\b(?:too (?:casual|plain|boring)|underdressed|classy|more grown.?up)\b|太随便/i,
    { wants: 'restyle', direction: 'more_formal' },
  ],
  [
    /(?<!\bmusic .*)\btoo (?:bright|loud|colou?rful)\b(?! (?:in|out))|太亮|太花/i,
    { wants: 'restyle', direction: 'softer' },
  ],
  [/\btoo (?:dark|gloomy)\b(?! (?:in|out))|太暗/i, { wants: 'restyle', direction: 'brighter' }],
  [
    /^you look (?:cold|freezing)\W*$|\b(?:you must be (?:cold|freezing)|catch a cold|aren't you cold)\b|别着凉|你不冷吗/i,
    { wants: 'restyle', direction: 'warmer' },
  ],
  [
    /\b(?:(?:i want|send me|show me|give me) an? (?:picture|photo|pic)|(?:photo|picture) of you|selfie|take your (?:photo|picture|pic))\b|^(?:an? )?(?:photo|picture|selfie)(?:,? please)?[.!]*$|给我看看照片|自拍/i,
    { wants: 'photo' },
  ],
  [/\b(?:there's a (?:ghost|spider|monster)|boo!|behind you!)|有鬼|蜘蛛/i, { wants: 'act', act: 'scared' }],
  [
    /\b(?:you (?:just )?won|guess who won|you're the winner)\b|你赢了|你得奖了/i,
    { wants: 'act', act: 'triumphant' },
  ],
  [/\bsurprise me with a few\b|有(?:什么|哪些)衣服/i, { wants: 'show' }],
  [
    /\b(?:liked|preferred) (?:the (?:other|old|last|first) one|it) (?:better|more)\b|\bprefer the (?:other|old|last|first) \w+[.!]*$|\bthe (?:other|old|last|first) \w+ was (?:better|nicer)\b|还是刚才的好/i,
    { wants: 'back' },
  ],
]

const ASKS = /^(?:what|who|why|how|where|when|which|is|are|do you|did)\b|[?？]\s*$/i
const ORDER =
  /^(?:(?:do|make|strike|try|show me|give me|look|be|(?:act|pose) like|pretend(?: to be| you're| you are)?) )?(?:(?:an?|the|your|some) )?/

/** The pose whose name is a whole order: "point at me", "do a star jump". A move of that name isn't one. */
function poseNamed(request: string): string | undefined {
  const order = request.replace(ORDER, '')
  const { found, rest } = readConcepts(order)
  const isWhole = found.some(isClose) && content(rest).length === 0
  return isWhole && content(order.replace(MOTION, '')).length > 0 ? choosePose(order)?.library : undefined
}

/** "Put on a cute dress" orders a dress, where "cute dress!" praises one. */
const FLATTERY = new RegExp(
  [
    '(?<=^(?:(?:please|now|ok|okay|can you|could you|would you),? )*',
    '(?:wear|put on|try on|change into|do|strike|make|show me|give me)\\b.{0,20}) ',
    '(?:cute|nice|pretty|lovely|great|beautiful)(?= (?:look|outfit|dress|pose)\\b)',
  ].join(''),
  'i',
)

/** A line as it is put to her page, which takes praise for no order. */
export const withoutFlattery = (line: string): string => line.replace(FLATTERY, '')

const FEATURE = new RegExp(
  [
    `^(?:(?:an?|the|your|some) )?(?:(?:${COLOUR}|blonde?|ginger) (?:hair|eyes|shoes)`,
    `|(?:${COLOUR} )?(?:earrings|(?:sun)?glasses|hat|scarf)|all (?:in )?${COLOUR}(?: outfit)?|(?:pastel|bright|dark|soft|warm) colou?rs|(?!th|what|same|my)\\w+ (?:outfit|costume))$`,
  ].join(''),
)

/** Whether a request names what she may wear, and no more: "a pink top with blue jeans", "brown hair". */
export function isAllWorn(request: string): boolean {
  const parts = request.split(/,? (?:and|with|&|\+) |, /)
  // Her eyes keep their colour.
  return (
    parts.every((part) => bareLook(part) || FEATURE.test(part)) && parts.some((part) => !/eyes$/.test(part))
  )
}

/** Reads a line as a person would who knows what she can do. Null when it is talk. */
export function wishOf(line: string): Wish | null {
  const request = normalizeRequest(line)
  const hint = HINTS.find(([words]) => words.test(line))
  if (hint) return hint[1]
  if (withoutFlattery(line) !== line) return { wants: /\bpose\b/i.test(line) ? 'pose' : 'look' }
  // "Nice outfit" praises the one on her, "a nice outfit" asks for one.
  const praises = feelingOf(line) && !/^an? /.test(request)
  if (isAllWorn(request) && !praises) return { wants: 'look' }
  const pose = ASKS.test(line) ? undefined : poseNamed(request)
  if (pose) return { wants: 'pose', pose }
  if (CHAT.test(line) || !FOR_HER.test(line.replaceAll('’', "'"))) return null
  const style = styleFor(line)
  return style ? { wants: 'look', style } : null
}
