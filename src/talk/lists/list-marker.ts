/** What a list word says: an item, the one after it, the last one, or how many there are. */
export type MarkerKind = 'item' | 'next' | 'last' | 'announce'

/** What makes a clause part of a spoken list. */
export interface ListMarker {
  readonly kind: MarkerKind
  /** The number it says; 0 when it says none. */
  readonly n: number
  /** Where the number word itself stands in the clause, in characters. */
  readonly at: number
  readonly len: number
  /** It can't mean anything else. */
  readonly strong: boolean
  /** Nothing more need arrive to be sure of it. */
  readonly ends?: boolean
}

/** A marker that may still depend on the list around it. */
export interface FoundMarker extends ListMarker {
  /** It counts only inside a list. */
  readonly within: boolean
  /** It counts only in a list that is sure to be one. */
  readonly sure: boolean
}

/** What may follow a number that is said on its own. */
export const SEP = '[,，、:：;；.。．!！?？)）\\]–—…،؛؟।]'

/**
 * What words are made of, in the scripts of all the languages, for use between brackets. Spelled out, because the
 * patterns take ten times as long to build with the classes of all letters: that would stop her at her first word.
 */
export const LETTERS =
  '0-9a-zà-öø-ʯ\\u0300-\\u036f\\u0400-\\u052f\\u0620-\\u0669\\u066e-\\u06d3\\u0900-\\u0963\\u0966-\\u097f\\u0e01-\\u0e4e\\u1e00-\\u1eff\\u3040-\\u30ff\\u3400-\\u9fff\\uac00-\\ud7af'

const ZEROS = [0x30, 0x660, 0x6f0, 0x966, 0xe50, 0xff10]

/** The value of decimal digits in any of six scripts; null for anything else. */
export function digits(text: string): number | null {
  let value = 0
  for (const digit of text) {
    const code = digit.codePointAt(0) ?? 0
    const zero = ZEROS.find((zero) => code >= zero && code < zero + 10)
    if (zero === undefined) return null
    value = 10 * value + code - zero
  }
  return text ? value : null
}
