/** What is typed in a hurry, and the words that it stands for. */
const SHORT: ReadonlyMap<string, string> = new Map(
  [
    'u you, r are, ur your, urself yourself, pls please, plz please, thx thanks, ty thanks, tysm thanks',
    'smth something, smthn something, sth something, lil little, rn now, tmrw tomorrow, b4 before, nvm never mind',
    "gimme give me, lemme let me, wanna want to, gonna going to, im i'm, dont don't, cant can't, didnt didn't",
    "thats that's, whats what's, youre you're, lets let's, cuz because, tho though, n and, k ok",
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
  /\bu ?r(?= (?:so|very|really|too|the|an?|not|such|cute|funny|amazing|beautiful|gorgeous|pretty|sweet)\b)/gi

/** Words that she is often told, for whoever types their letters in the wrong order. */
const OFTEN = [
  'again another around arms back behind black blue chair change clothes cross dance down dress face floor',
  'forward hands head heart higher jacket jump knees left lift little look lower outfit pose please raise',
  'relax right shirt shoes shoulder show skirt something spin stand stretch touch trousers turn wave wear',
  'white your',
].flatMap((words) => words.split(' '))

/** First and last letter are right, those between them in any order. */
const shuffled = (word: string): string => word[0] + [...word.slice(1, -1)].sort().join('') + word.slice(-1)
const BY_LETTERS: ReadonlyMap<string, string> = new Map(OFTEN.map((word) => [shuffled(word), word]))

/** Words of their own: "back" is no "black" with a letter missing. */
const REAL = 'back char dane hans hart heat rise sand shes shit skit'.split(' ')
/** The same words, with a letter missing between the first and the last. */
const ONE_SHORT: ReadonlyMap<string, string> = new Map(
  OFTEN.filter((word) => word.length > 4)
    .flatMap((word) => [...word].map((_, i) => [word.slice(0, i) + word.slice(i + 1), word] as const))
    .filter(([typed, word]) => typed[0] === word[0] && typed.at(-1) === word.at(-1) && !REAL.includes(typed)),
)

const PICTURES =
  /(?:\p{Extended_Pictographic}|\p{Emoji_Modifier}|\p{Regional_Indicator}|\u200d|\ufe0f)+|[:;]['-]?[()DPpo]+(?![a-z])|<3/gu

/**
 * A typed line in whole words, as a call's transcript would have it: "raise ur left amr pls 🙂" is
 * "raise your left arm please". Her page reads whole words alone.
 */
export function spelledOut(line: string): string {
  // A smiley alone is an answer.
  return (
    line
      .replace(/’/g, "'")
      .replace(PICTURES, ' ')
      .replace(YOU_ARE, "you're")
      .replace(/([a-z])\1{2,}/gi, '$1')
      .replace(/\p{Script=Latin}[\p{Script=Latin}']*\d*/gu, (word) => {
        const typed = word.toLowerCase()
        if (OFTEN.includes(typed)) return word
        return SHORT.get(typed) ?? BY_LETTERS.get(shuffled(typed)) ?? ONE_SHORT.get(typed) ?? word
      })
      .replace(/\s+/g, ' ')
      .trim() || line
  )
}
