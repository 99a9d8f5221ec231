const WORD = /\p{Script=Latin}[\p{Script=Latin}']*\d*/gu

/** What is typed in a hurry, and the words that it stands for. */
const SHORT: ReadonlyMap<string, string> = new Map(
  [
    'u you, r are, ur your, urself yourself, pls please, plz please, thx thanks, ty thanks, tysm thanks',
    'smth something, smthn something, sth something, lil little, rn now, tmrw tomorrow, b4 before, nvm never mind',
    "gimme give me, lemme let me, wanna want to, gonna going to, im i'm, dont don't, cant can't, didnt didn't",
    "thats that's, whats what's, wats what's, wat what, wit with, sumthin something, youre you're, lets let's, cuz because, bc because, tho though, n and, w with, abt about, rly really, k ok",
  ]
    .join(', ')
    .split(', ')
    .map((pair) => {
      const [short, ...words] = pair.split(' ')
      return [short, words.join(' ')]
    }),
)

/** "ur" before these is no "your". */
const YOU_ARE =
  /\bu ?r(?= (?:so+|very|really|too|the|an?|not|still|such|cute|funny|amazing|beautiful|gorgeous|pretty|sweet)\b)/gi

/** "A cute fit" and "some fits" are clothes. "It fits" and "a fit of anger" aren't. */
const FIT =
  /(?<=\b(?:some|any|more|new|cute|cool|this|that|your|ur|\d) )fit(?=s?\b(?! (?:of|in|me|you|well)\b))/gi
/** It ends what was said: "boring lmao do a wave". */
const LAUGH = /(\w,? (?:lmf?ao|lol|omg|haha\w*)) (?=\w)/gi

/** The words that a typed one is compared to. */
export interface Words {
  /** What people ask her for, the most usual first: her clothes, poses and moves among it. */
  readonly known: readonly string[]
  /** Words of their own that look like one of those with a slip in it: "skit". */
  readonly alike: readonly string[]
}

/** Letters that are left of a word with one missing, or another in its place: shorter ones are all alike. */
const MISSING = 4
const OTHER = 6

/** Whether a typed word is another one with a slip of the finger in it. The first letter is hardly ever wrong. */
export function isSlip(typed: string, word: string, missing = MISSING): boolean {
  if (typed[0] !== word[0] || Math.abs(typed.length - word.length) > 1) return false
  let start = 1
  while (start < typed.length && typed[start] === word[start]) start++
  let end = 0
  while (end < Math.min(typed.length, word.length) - start && typed.at(-1 - end) === word.at(-1 - end)) end++
  const [wrong, right] = [typed, word].map((one) => one.slice(start, one.length - end))
  if (wrong.length === 2) return right === wrong[1] + wrong[0]
  if (wrong.length + right.length > 2 || right.length > 1) return false
  if (wrong === '') return typed.length >= missing
  if (right === '' && wrong === typed[start - 1]) return true
  // An ending makes it another word: "Sundays", "peachy".
  return typed.length >= OTHER && (right !== '' || end > 0)
}

/** Whether a word is typed as it sounds, however many do so: "heyy", "lookin", "doesnt", "dreses". */
export const isSpokenSo = (typed: string, word: string): boolean =>
  typed === word + word.at(-1) ||
  `${typed}g` === word ||
  typed === word.replace("'", '') ||
  typed === word.replace(/(.)\1/g, '$1')

/** The word that was meant. A capital within a sentence begins a name, and before it a short one may. */
function meant(word: string, before: string, { known, alike }: Words): string {
  const typed = word.toLowerCase()
  const isCapital = typed !== word
  const isName = isCapital && !/(?:^|[.!?] )$/.test(before)
  // Nobody's finger slips onto an apostrophe: "a lady's hat".
  if (isName || typed.includes("'") || known.includes(typed) || alike.includes(typed)) return word
  // "Cardis" are no cards.
  if (typed.length > MISSING && typed.endsWith('s') && known.includes(typed.slice(0, -1))) return word
  const slipped = known.filter((one) => isSlip(typed, one, MISSING + Number(isCapital)))
  const right = slipped.find((one) => isSpokenSo(typed, one)) ?? slipped[0]
  return right ? word[0] + right.slice(1) : word
}

const PICTURES =
  /(?:\p{Extended_Pictographic}|\p{Emoji_Modifier}|\p{Regional_Indicator}|\u200d|\ufe0f)+|[:;]['-]?[()DPpo]+(?![a-z])|<3/gu

/**
 * A typed line in whole words, as a call's transcript would have it: "raise ur left amr pls 🙂" is
 * "raise your left arm please". Her page reads whole words alone.
 */
export function spelledOut(line: string, words: Words): string {
  const whole = line
    .replace(/’/g, "'")
    .replace(PICTURES, ' ')
    .replace(YOU_ARE, "you're")
    .replace(/\bw\/ ?(?=[a-z])/gi, 'with ')
    .replace(FIT, 'outfit')
    .replace(LAUGH, '$1, ')
    .replace(/([a-z])\1{2,}/gi, '$1$1')
    .replace(WORD, (word) => SHORT.get(word.toLowerCase()) ?? word)
  const all = whole.match(WORD) ?? []
  const strange = all.filter((word) => !words.known.includes(word.toLowerCase()))
  // Another language is no row of slips.
  const isForeign = strange.length > 2 && strange.length > all.length / 2
  const right = isForeign ? whole : whole.replace(WORD, (word, at) => meant(word, whole.slice(0, at), words))
  // A smiley alone is an answer.
  return right.replace(/\s+/g, ' ').trim() || line
}
