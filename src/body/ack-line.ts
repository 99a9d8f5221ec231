import { asksForHairstyle } from '../looks/prompt-tags'
import { type Language, langOf, sentenceOf } from './sentence'

const END = /[.!?。！？]+$/

const LEAD_IN =
  /^(?:(?:hey|ooh+|oh|ah+|aw+|ha(?:ha)+|well|yes|yeah|no|ok|okay|so|now|then|and|please|(?:could|can|would|will) you(?: mind)?|(?:i want|i'd like) you to|let'?s|(?:how|what) about|maybe)\b,? *)+/i
const VERB =
  /^(?:wear(?:ing)?|put(?:ting)? on|dress up in|dress in|change into|switch to|switch into|try on|get into|do|strike|make|show me|give me|try) /i
/** "Put your coat on". */
const PUT_ON = /^put (.+?)(?: back)? on$/i
const HAIR_TO = /^(?:dye|colou?r|make|turn|change) your hair (?:(?:to|into) )?(.+)$/i
const ASIDES = /\b(?:for me|please|now|for a bit|again)\b/gi
const ARTICLE = /^(?:an?|the|your|some) /i
const JUST_ANY =
  /\b(?:change|new|different|another|fresh)\b.{0,20}\b(?:look|outfit|style|clothes)\b|^(?:look|outfit|next|surprise me)$/i
/** What is told or ordered can't be said back as a thing. */
const SENTENCE =
  /[,;:?!…]|\b(?:i|it|you|we|is|it's|its|i'm|that's|accordingly)\b|^(?:get|got|be|go|take|remove|dress (?:up|for|like)) /i
const MOST_WORDS = 7

const ZH_LEAD_IN = /^(?:请|你|能不能|可不可以|可以|帮我|给我|麻烦)+/
const ZH_VERB = /^(?:穿上|穿|换上|换成|换|试试|试|来)(?:一?[身套件条双个])?/
/** Nor in Chinese: 牛仔裤换成黑色, 化个妆, 我们去海边. */
const ZH_SENTENCE = /[，,。把换化染戴摘脱]|^[我咱太]/
const ZH_LENGTH = 20 // characters

/** What a look request names, in its own words: "black coat". Empty when it names nothing that can be said back. */
export function requestedThing(prompt: string, lang: Language = langOf(prompt)): string {
  const said = sentenceOf(prompt).replace(END, '')
  if (lang === 'zh') {
    const thing = said.replace(ZH_LEAD_IN, '').replace(ZH_VERB, '')
    if (ZH_SENTENCE.test(thing)) return ''
    return thing
      .replace(/[吧吗呢]/g, '')
      .replace(/一下$/, '')
      .slice(0, ZH_LENGTH)
  }
  const thing = said
    .replace(LEAD_IN, '')
    .replace(ASIDES, '')
    .trim()
    .replace(HAIR_TO, '$1 hair')
    .replace(PUT_ON, '$1')
    .replace(VERB, '')
    .replace(ARTICLE, '')
    .replace(/\s+/g, ' ')
    .trim()
  return JUST_ANY.test(thing) || SENTENCE.test(thing) || thing.split(' ').length > MOST_WORDS ? '' : thing
}

interface Request {
  readonly kind: string
  readonly prompt?: string
  readonly lang?: Language
}

/** What she says to a typed look or pose while it is made. */
export function ackLine({ kind, prompt = '', lang }: Request): string {
  const chinese = lang === 'zh'
  if (kind === 'pose') return chinese ? '好的，我来摆一下。' : 'Okay, let me try that.'
  // Her hair stays as it is: nothing is coming up.
  if (kind !== 'look' || asksForHairstyle(prompt)) return chinese ? '好的。' : 'Okay.'
  const thing = requestedThing(prompt, lang)
  if (chinese) return thing ? `好的，马上换上${thing}。` : '好的，我来换个造型。'
  return thing ? `Sure, ${thing} coming up.` : 'Sure, let me find a new look.'
}
