import { isChinese } from '../../src/companion/normalize-request'
import { simplified } from '../../src/companion/simplified'

/** What tells of a sentence's wording: each trait with how much it counts. */
export type Features = ReadonlyMap<string, number>

/** Parts of words, so that a word with a slip of spelling is still like itself. */
const PARTS = [3, 4, 5] // letters
const PART = 0.3

/** Lower case, in simplified characters, without marks and smileys. */
export const bare = (sentence: string): string =>
  simplified(sentence)
    .normalize('NFKC')
    .toLowerCase()
    .replace(/[‘’]/g, "'")
    .replace(/[^\p{L}\p{N}']+/gu, ' ')
    .trim()

/** Words and pairs of them; in Chinese, characters and up to three in a row. */
export function wordsOf(sentence: string): Features {
  const traits = new Map<string, number>()
  if (isChinese(sentence)) {
    const signs = [...bare(sentence).replaceAll(' ', '')]
    for (const [i] of signs.entries()) {
      for (const length of [1, 2, 3])
        if (i + length <= signs.length) add(traits, signs.slice(i, i + length).join(''), 1)
    }
    return traits
  }
  const words = bare(sentence).split(' ')
  for (const [i, word] of words.entries()) {
    add(traits, word, 1)
    add(traits, `${words[i - 1] ?? '^'} ${word}`, 1)
  }
  add(traits, `${words.at(-1)} $`, 1)
  return traits
}

/** The same, and parts of the words. */
export function featuresOf(sentence: string): Features {
  const traits = new Map(wordsOf(sentence))
  for (const word of isChinese(sentence) ? [] : bare(sentence).split(' ')) {
    const whole = `<${word}>`
    for (const length of PARTS) {
      for (let from = 0; from + length <= whole.length; from++)
        add(traits, `~${whole.slice(from, from + length)}`, PART)
    }
  }
  return traits
}

const add = (traits: Map<string, number>, trait: string, weight: number) =>
  traits.set(trait, (traits.get(trait) ?? 0) + weight)
