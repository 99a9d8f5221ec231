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

/** Words, pairs of them and parts of them; in Chinese, characters and up to three in a row. */
export function featuresOf(sentence: string): Features {
  const traits = new Map<string, number>()
  const add = (trait: string, weight: number) => traits.set(trait, (traits.get(trait) ?? 0) + weight)
  if (isChinese(sentence)) {
    const signs = [...bare(sentence).replaceAll(' ', '')]
    for (const [i] of signs.entries()) {
      for (const length of [1, 2, 3])
        if (i + length <= signs.length) add(signs.slice(i, i + length).join(''), 1)
    }
    return traits
  }
  const words = bare(sentence).split(' ')
  for (const [i, word] of words.entries()) {
    add(word, 1)
    add(`${words[i - 1] ?? '^'} ${word}`, 1)
    const whole = `<${word}>`
    for (const length of PARTS) {
      for (let from = 0; from + length <= whole.length; from++)
        add(`~${whole.slice(from, from + length)}`, PART)
    }
  }
  add(`${words.at(-1)} $`, 1)
  return traits
}
