import type { NamedClip } from '../companion/motion-names'
import { oneOf, phrases } from '../companion/phrases'
import { isStillPosition, MOTION, POSE_EDIT, POSE_WORD } from './body-phrases'
import { GARMENT, namesClothes } from './clothes-words'
import type { Changed } from './deeds'
import { isDressing, isLook } from './look-phrases'
import { type Language, langOf, promptOf, sentenceOf } from './sentence'
import { afterTalk, asksAboutHer } from './small-talk'
import { wishesIn } from './unfinished'

/** Her clothes, or how she holds her body. */
export type Studio = 'look' | 'pose'

/** What a sentence asks of her body by its words alone. */
export interface BodyIntent {
  readonly kind: 'look' | 'pose' | 'motion' | 'photo' | 'save' | 'discard'
  readonly prompt: string
  readonly lang: Language
  /** What is saved or let go. */
  readonly target?: Studio
  /** The next one of what is on show. */
  readonly another?: true
  readonly follows?: true
  /** The installed clip that was named. */
  readonly clip?: string
  /** A change to the pose that she holds. */
  readonly edit?: true
}

/** What is around her when a sentence is said. */
export interface IntentContext {
  readonly clips?: readonly NamedClip[]
  /** What she shows that nobody has kept yet. */
  readonly preview?: Studio | null
  /** What she has done last: "another one" is one of these. */
  readonly latest?: Changed['kind'] | null
  /** She holds a pose that was made for her. */
  readonly holding?: boolean
}

const SHORT = 80 // characters of an answer to what is on show

const NOT_A_REQUEST = phrases(
  oneOf(
    "don't|dont|do not|never|stop wearing|stop posing|explain",
    "what is|what's the|how (?:do|does|to|did)|why|which (?:one|look|pose) (?:is|was)",
    'what (?:should|would|could|do|did|are) (?:i|you|we)|should i|do you (?:like|think|have)|did you|have you',
    'are you wearing|is that',
  ),
  oneOf('(?:不要|别)[穿换摆动]', '是什么|为什么|怎么[样做用]|你觉得|你喜欢|我该穿|我应该穿'),
)
const SAVE = phrases(
  oneOf(
    // "Keep it short" keeps nothing.
    '(?!keep (?:it|that) (?:short|simple|in mind|up|down|going|real|quiet|between))(?:save|keep|store)\\b.{0,20}\\b(?:it|this|that|one|look|pose|outfit)',
    "i take it|i'll take it|i will take it|love it,? keep|yes,? save|add (?:it|this) to my",
  ),
  '保存|存起来|存下来|存一下|留着|收藏|就这[个套]',
)
const DISCARD = phrases(
  oneOf(
    // "Never mind that, what time is it?" is about something else.
    'discard|undo|never ?mind(?=(?: (?:it|that|this|the|one))*(?:[.!]*$|,? (?:another|something else|change|go|put)\\b))|take it off|(?:change (?:it )?|go )back(?! (?:to|there|home|in|for)\\b)|put it back',
    'put your old (?:look|clothes) back|no,? thanks|not (?:that|this) one|not (?:that|this)(?=[.!]*$)|remove it',
  ),
  '不要这个|撤销|换回来|算了|恢复',
)
const ANOTHER = phrases(
  `another (?:[^ ]+ ){0,2}${oneOf(GARMENT, 'one|pose|style|option|colou?r|hairstyle')}|another(?=[ .!]*(?:please)?[ .!]*$)|(?:any|some) (?:others|other ones)|a different|something else|next one|try again|one more(?! thing)|^(?:(?:ok|okay|and|now|no|nope|nah),? )*next(?=[ .!]*(?:please)?[ .!]*$)`,
  '[换下]一[个套]|再换|再来一[个套]|另一[个套]|别的',
)

/** Then it is another joke. */
const OF_WORDS = /\b(?:tell|say|sing|read|ask|play)\b|[讲说唱问]/i

/** Chinese counts clothes in these, and no poses. */
const OUTFITS = /套/

/** In "a pose in a green dress" the pose is what is asked for, in "wear a dress and pose" the dress. */
const CLOTHING = /\b(?:wear|outfit|clothes|dress(?! up))|穿|衣服/i

const MEANS_NAMED = /\b(?:it|that|them|those)\b/i

/** Reads one sentence. Null when it asks nothing of her body, or only tells or asks about it. */
export function classifyBody(text: string, context: IntentContext = {}): BodyIntent | null {
  const whole = sentenceOf(text)
  const { clips = [], holding } = context
  const sentence = afterTalk(whole)
  const answer = whole.length < SHORT ? answerTo(context, sentence || whole) : null
  if (answer) return { prompt: promptOf(whole), lang: langOf(whole), ...answer }
  if (!sentence || NOT_A_REQUEST.test(sentence) || asksAboutHer(sentence)) return null
  // "You have a lovely red dress, put it on", "we're off to the beach! Get changed".
  const isWhole = MEANS_NAMED.test(sentence) || (isDressing(sentence) && wishesIn(sentence).size === 0)
  const said = { prompt: promptOf(isWhole ? whole : sentence), lang: langOf(whole) }

  const posing = POSE_WORD.test(sentence)
  if (isLook(sentence) && (!posing || CLOTHING.test(sentence))) return { ...said, kind: 'look' }
  if (posing) return { ...said, kind: 'pose' }
  const clip = clipNamed(sentence, clips)
  const motion = { ...said, kind: 'motion', ...(clip && { clip }) } as const
  if (MOTION.test(sentence)) return motion
  if (isStillPosition(sentence)) return { ...said, kind: 'pose' }
  if (clip) return motion
  return holding && POSE_EDIT.test(sentence) ? { ...said, kind: 'pose', edit: true } : null
}

type Answer = Pick<BodyIntent, 'kind' | 'target' | 'another' | 'follows'>

/** What a short sentence means while a look or a pose is on show, or after what she has just done. */
function answerTo({ preview, latest }: IntentContext, sentence: string): Answer | null {
  // "Why did you take it off?"
  if (asksAboutHer(sentence)) return null
  // "I love that, save it" is more than an opinion.
  if (preview && SAVE.test(sentence) && !NOT_A_REQUEST.test(sentence)) {
    return { kind: 'save', target: savedBy(sentence) ?? preview }
  }
  const another = ANOTHER.test(sentence) && !OF_WORDS.test(sentence)
  // "Not that one, something red" and "never mind that, another" go on: neither wants the way back.
  const isOver = latest === 'motion' || latest === 'photo'
  if (preview && !isOver && DISCARD.test(sentence) && !another) {
    return namesClothes(sentence) ? { kind: 'look' } : { kind: 'discard', target: preview }
  }
  const next = latest ?? preview
  if (!next || !another || isDressing(sentence) || POSE_WORD.test(sentence)) return null
  if (next !== 'look' && OUTFITS.test(sentence)) return null
  // Another skirt is a wish of its own, not the next look in line.
  if (next !== 'pose' && namesClothes(sentence)) return next === 'look' ? { kind: 'look' } : null
  return { kind: next, follows: true, ...(next !== 'photo' && { another: true }) }
}

function savedBy(sentence: string): Studio | null {
  if (/\bpose|姿势/i.test(sentence)) return 'pose'
  return /\blook|outfit|造型|衣服/i.test(sentence) ? 'look' : null
}

const CLIP_NAME = 6 // characters, so that everyday words name no clip

/** The id of the first clip whose whole name, of two words or more, is in the sentence; else empty. */
export function clipNamed(sentence: string, clips: readonly NamedClip[]): string {
  const said = ` ${sentence.toLowerCase().replace(/[^a-z0-9\u3400-\u9fff]+/g, ' ')} `
  const named = clips.find(({ id, label }) => {
    const name = (label || id)
      .toLowerCase()
      .replace(/[^a-z0-9]+/g, ' ')
      .trim()
    return name.length >= CLIP_NAME && name.includes(' ') && said.includes(` ${name} `)
  })
  return named?.id ?? ''
}
