import { type Language, langOf } from '../../src/body/sentence'
import type { HandOffAnswer } from '../../src/page/hand-off'
import { withChineseNames } from './chinese-names'

/** A result that her page gives the voice model or the agent. */
type Result = Pick<HandOffAnswer, 'control' | 'text'> & Partial<Pick<HandOffAnswer, 'cancelled'>>

const OF_HERSELF: readonly (readonly [RegExp, string])[] = [
  [/^she is (?:moving|dancing) now: .*/i, 'Here you are!'],
  // Nobody calls her poses by their numbers.
  [/^Here I am: .*, one of my own poses\.$/, 'Here you are!'],
  [/^Here’s another one of my own poses: .*/, 'Here’s another one!'],
  [/^摆好了：.*（我自己的姿势）。$/, '摆好了！'],
  [/^换一个：.*（我自己的姿势）。$/, '换了一个！'],
  [/^Nothing done: .*/, 'All right, I’ll stay as I am.'],
  [/^This character has no look rules\b.*/, 'I have nothing but my fur to wear. It goes with everything!'],
  [
    /\bDescribing a pose is available on the Mac\. Nothing changed\./,
    'I don’t know that pose yet. But I can kneel, cross my arms or do a lunge, for example!',
  ],
  [/\bThis character\b/g, 'I'],
  [/, so this is the closest\. Here is the closest:/, '. Here is the closest:'],
  [/\bwhere she is\b/g, 'where I am'],
  [/\bshe is\b/gi, 'I’m'],
  [/\bshe has\b/gi, 'I have'],
  [/\bshe (\w{3,})s\b/gi, 'I $1'],
  [/\bshe\b/gi, 'I'],
  [/\bfor her\b/g, 'for me'],
  [/^her\b/i, 'My'],
  [/\bher\b/gi, 'my'],
  [/她/g, '我'],
  [/\w$/, '$&.'],
]

/** What her page says of her, by her name or without, as she says it herself. */
function ofHerself(line: string, name: string): string {
  const hers = line
    .replaceAll(`of ${name}'s`, 'of mine')
    .replaceAll(`${name}'s`, 'her')
    .replaceAll(name, 'she')
  return withChineseNames(OF_HERSELF.reduce((said, [words, own]) => said.replace(words, own), hers))
}

const VERDICT = /^(?:Not done|Done): /

/** The line in a result, as her page shows it too. */
export const shownLine = ({ text }: Result): string => text.replace(VERDICT, '')

/**
 * Stands in for the voice model, which puts results in words of its own. Empty when there is nothing to say.
 * @param lang The user's. What her page tells only in English is cut short for who speaks Chinese.
 */
export function inHerWords(result: Result, name: string, lang: Language): string {
  const { control, text, cancelled } = result
  const line = shownLine(result).replace(/[()]/g, '')
  if (cancelled || line === 'cancelled') return ''
  const mine = ofHerself(line, name)
  const isNo = text.startsWith('Not done')
  if (lang === 'zh' && langOf(mine) !== lang) return isNo ? '这个我还不会。' : '好了！'
  return control === 'motion-control' && isNo ? `I can’t: ${mine}` : mine
}

const SENTENCES = /[^.!?。！？]+[.!?。！？]+\s*/g

/**
 * What she says of a change that ends with a question, as each new look does: she praises no two in the same words, and
 * asks nothing twice in a row. `told` is all that she has said of changes, the newest last.
 */
export function withoutRepeats(text: string, told: string): string {
  const [first = '', ...rest] = text.match(SENTENCES) ?? []
  const question = rest.at(-1)
  if (!question || !/[?？]$/.test(question)) return text
  const isNew = (sentence: string) =>
    sentence === question ? !told.endsWith(question) : !told.includes(sentence)
  return [first, ...rest.filter(isNew)].join('').trim()
}

const INSTRUCTIONS = / (?:Say this|Ask the user this|Say so politely)\b.*$/s

/** What has to be said while it happens leaves time for one sentence. */
const NOW = / Say this now\b/
const FIRST_SENTENCE = /^.+?(?:[.!?](?= )|[。！？]|$)/s

/** The line in a result that comes with instructions on how to say it. */
export function lineOf(commentary: string, name: string): string {
  const line = commentary
    .replace(/^Verified .*? result: (?:It did not work\. )?/, '')
    .replace(INSTRUCTIONS, '')
  return ofHerself(NOW.test(commentary) ? (FIRST_SENTENCE.exec(line)?.[0] ?? line) : line, name)
}
