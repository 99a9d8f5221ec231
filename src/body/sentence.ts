import { isChinese } from '../companion/normalize-request'
import { simplified } from '../companion/simplified'

export type Language = 'en' | 'zh'

const LONGEST = 400 // characters of a sentence that is read at all
const KEPT = 300 // characters that go on as a prompt

/** "Lovely. And": what follows is meant, and she doesn't say the praise back. */
const OPENING_PRAISE = new RegExp(
  [
    "^(?:(?:(?:that|it|this)'?s |how |so |very |really )*",
    '(?:lovely|great|nice|perfect|beautiful|gorgeous|awesome|amazing|wonderful|brilliant|cute|pretty)',
    '(?:[,.!]+ *(?:and |but )?| and now )|真?(?:棒|好看|漂亮|不错)[，。！]+)+(?=\\S)',
  ].join(''),
  'i',
)

/** "Ugh, those shoes", "omg yes lol": sounds that ask for nothing. Alone they may be an answer. */
const SOUND = '(?:u+gh+|ew+|yuck|meh|omg|lmf?ao|lol|bruh|yikes|oof|wow|whoa|tbh|ngl|idk)'
const SOUNDS = new RegExp(`^(?:${SOUND}\\b[,.!]* *)+(?=\\w)|(?<=\\w[,.!]*) +${SOUND}(?=[ .!]*$)`, 'gi')

/** "Why don't you sit down?" asks for no reason. */
const PROPOSAL = new RegExp(
  [
    "^(?:(?:so|hey|well|ok|okay|and),? )*(?:why (?:don'?t you|not)|how about you|what if you) (?:just )?",
    '(?!.*\\b(?:any ?more|ever|never|like (?:me|it|that|him|her)|have|want|know|think|believe|understand)\\b)',
  ].join(''),
  'i',
)

/** "That's nicer, isn't it", "the black is warmer, don't you think": the "not" in it denies nothing. */
const TAG = new RegExp(
  [
    '(?<=\\w)(?<!\\b(?:why|what|who|how|where|when|and|but|or|that|if)),? ',
    "(?:(?:is|are|was|were|do|does|did|has|have|had|ca|could|would|should|wo)n't (?:it|that|they|there|he|she|you|we|i)(?: (?:think|agree|reckon|say))?|innit)",
    '(?= *[.!?]*$)',
  ].join(''),
  'i',
)

/**
 * What was said, as every rule reads it: on one line, in simplified characters, and with typewriter apostrophes, since
 * phones type curly ones.
 * All other marks stay, because the user may read the words again. Empty when there is too much to be a request.
 */
export function sentenceOf(text: string | null | undefined): string {
  const sentence = simplified(text ?? '')
    .replace(/[‘’]/g, "'")
    .replace(/\s+/g, ' ')
    .trim()
  if (sentence.length > LONGEST) return ''
  return [SOUNDS, TAG, OPENING_PRAISE, PROPOSAL].reduce((said, aside) => said.replace(aside, ''), sentence)
}

/** The part of a sentence that is kept with what it asks for. */
export const promptOf = (sentence: string): string => sentence.slice(0, KEPT)

export const langOf = (text: string): Language => (isChinese(text) ? 'zh' : 'en')

/** A line of hers in the language that she was asked in. */
export const worded = (lang: Language | undefined, english: string, chinese: string): string =>
  lang === 'zh' ? chinese : english

/** What every plan says of a sentence that the rules have read. */
export const toldByRules = (sentence: string) =>
  ({ prompt: promptOf(sentence), lang: langOf(sentence), source: 'rules', explicit: true }) as const
