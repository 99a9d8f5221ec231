// Control characters, but for tab and line break, which count as blanks below.
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is taken out
const CONTROL = /[\u0000-\u0008\u000b-\u001f]/g

/** Kana, CJK ideographs and Hangul syllables: one of them says as much as a short word. */
const EAST_ASIAN = /[\u3040-\u30ff\u3400-\u9fff\uac00-\ud7af]/u
const EAST_ASIAN_WEIGHT = 3

/** A value as one clean line of at most `limit` UTF-16 code units. */
export function text(value: unknown, limit: number): string {
  const line = String(value ?? '').normalize('NFKC')
  return line.replace(CONTROL, ' ').replace(/\s+/g, ' ').trim().slice(0, limit)
}

/** How much there is to judge in a text. */
export function textWeight(value: unknown): number {
  let weight = 0
  for (const character of String(value ?? '')) weight += EAST_ASIAN.test(character) ? EAST_ASIAN_WEIGHT : 1
  return weight
}

/** A value as a list; anything that isn't one is empty. */
export const list = <Item>(value: readonly Item[] | undefined): readonly Item[] =>
  Array.isArray(value) ? value : []
