import type { HandOffAnswer } from '../../src/page/hand-off'

/** A result that her page gives the voice model or the agent. */
type Result = Pick<HandOffAnswer, 'control' | 'text'> & Partial<Pick<HandOffAnswer, 'cancelled'>>

const OF_HERSELF: readonly (readonly [RegExp, string])[] = [
  [/^She is (?:moving|dancing) now: .*/, 'Here you are!'],
  [/^Nothing done: .*/, 'All right, I’ll stay as I am.'],
  [/\bwhere she is\b/, 'where I am'],
  [/\bshe is\b/i, 'I’m'],
  [/\bshe has\b/, 'I have'],
  [/\bshe (\w{3,})s\b/, 'I $1'],
  [/\bshe\b/, 'I'],
  [/\w$/, '$&.'],
]

/**
 * Stands in for the voice model, which puts results in words of its own. Those about her moves speak of her; all
 * others are lines of hers. Empty when there is nothing to say.
 */
export function inHerWords({ control, text, cancelled }: Result): string {
  const line = text.replace(/^(?:Not done|Done): /, '')
  if (cancelled || line === 'cancelled') return ''
  if (control !== 'motion-control') return line
  const mine = OF_HERSELF.reduce((said, [words, own]) => said.replace(words, own), line)
  return text.startsWith('Not done') ? `I can’t: ${mine}` : mine
}

const INSTRUCTIONS = / (?:Say this|Ask the user this|Say so politely)\b.*$/s

/** What has to be said while it happens leaves time for one sentence. */
const NOW = / Say this now\b/
const FIRST_SENTENCE = /^.+?(?:[.!?](?= )|[。！？]|$)/s

/** The line in a result that comes with instructions on how to say it. */
export function lineOf(commentary: string): string {
  const line = commentary
    .replace(/^Verified .*? result: (?:It did not work\. )?/, '')
    .replace(INSTRUCTIONS, '')
  return NOW.test(commentary) ? (FIRST_SENTENCE.exec(line)?.[0] ?? line) : line
}
