import { isChinese } from '../../src/companion/normalize-request'
import { simplified } from '../../src/companion/simplified'

/** What tells of a sentence's wording: each trait with how much it counts. */
export type Wording = ReadonlyMap<string, number>

/** How a word begins and ends tells something of one that nobody has said before: "fiercer". */
const PART = 0.3
/** Of the first words it counts where they stand: "you dance", "dance you". */
const FIRST = 3
/** Characters in a row that may be a word. */
const SIGNS = [1, 2, 3]

/** Lower case, in simplified characters and without marks. A smiley is a word. */
export const bare = (sentence: string): string =>
  simplified(sentence)
    .normalize('NFKC')
    .toLowerCase()
    .replace(/[‘’]/g, "'")
    .replace(/\p{Extended_Pictographic}/gu, ' $& ')
    .replace(/[^\p{L}\p{N}\p{Extended_Pictographic}']+/gu, ' ')
    .trim()

/** How many sentences have each trait. */
export function countTraits(sentences: readonly { readonly text: string }[]): ReadonlyMap<string, number> {
  const counts = new Map<string, number>()
  for (const { text } of sentences)
    for (const trait of wordingOf(text).keys()) counts.set(trait, (counts.get(trait) ?? 0) + 1)
  return counts
}

/** The traits of a bare sentence. */
export function wordingOf(sentence: string): Wording {
  const traits = new Map<string, number>()
  const add = (trait: string, weight = 1) => traits.set(trait, weight)
  if (isChinese(sentence)) {
    const signs = [...sentence.replaceAll(' ', '')]
    for (const [i] of signs.entries())
      for (const length of SIGNS) if (i + length <= signs.length) add(signs.slice(i, i + length).join(''))
    return traits
  }
  const words = sentence.split(' ')
  for (const [i, word] of words.entries()) {
    add(word)
    add(`${words[i - 1] ?? '^'} ${word}`)
    add(`${word.slice(0, 4)}-`, PART)
    add(`-${word.slice(-2)}`, PART)
    if (i < FIRST) add(`${i}: ${word}`)
  }
  add(`${words.at(-1)} $`)
  return traits
}
