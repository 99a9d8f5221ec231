/** What she says, in English and in Chinese. */
export type Line = readonly [english: string, chinese: string]

/** Words that tell nothing about what is meant. */
const SMALL = new Set('a an and at for in it make me my no of on please the to up with you your'.split(' '))

/** The telling words of a text, in lower case and without their plural. */
export function wordsOf(text: string): string[] {
  const words = text.toLowerCase().match(/\p{L}+/gu) ?? []
  return words.filter((word) => !SMALL.has(word)).map((word) => word.replace(/(?<=.{3})s$/, ''))
}

/** How much of a name was said, 0..1. */
export function saidOf(name: string, said: ReadonlySet<string>): number {
  const words = wordsOf(name)
  return words.filter((word) => said.has(word)).length / Math.max(1, words.length)
}
