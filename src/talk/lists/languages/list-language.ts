/** The words for one to five. An empty one matches nothing. */
export type FiveWords = readonly [string, string, string, string, string]

/**
 * How one language counts through a list while speaking. Words are pieces of regular expressions: "|" parts them,
 * a blank stands for any blanks and ' for either apostrophe. They match in any case and, where the language puts
 * blanks between words, only as whole words.
 */
export interface ListLanguage {
  readonly name: string
  /** A character class of its script. */
  readonly script: string
  /** A character class that tells it from others in the same script. */
  readonly hint?: string
  /** Blanks stand between its words. */
  readonly spaced: boolean
  /** A letter that may be glued to the front of a list word. */
  readonly prefix?: string

  readonly card: FiveWords
  readonly ord: FiveWords
  /** As in "secondly". */
  readonly adv?: FiveWords
  /** Numbers that are common syllables, too, and count only in a run and before a pause. */
  readonly run?: FiveWords

  /** Articles and possessives before an ordinal. */
  readonly art?: string
  /** Words that a clause may open with before its list word. */
  readonly lead: string
  /** As in "number two". */
  readonly number?: string
  /** The counter written after digits. */
  readonly numberAfter?: string

  /** What begins a list, goes on with it and ends it. */
  readonly first: string
  readonly next: string
  readonly last: string

  /** What lists are made of, after an ordinal. */
  readonly noun1?: string
  /** The noun may also come before its ordinal. */
  readonly noun1after?: boolean
  /** The same after a number, as in "three things". */
  readonly nouns?: string
  /** Whole patterns instead, with the number in a group called `said`. */
  readonly announce?: readonly string[]
  /** Nouns that say two by themselves. */
  readonly dual?: string
  /** As in "one is". */
  readonly copula?: string
  /** What may be glued to the end of an ordinal that opens a clause. */
  readonly ordSuffix?: string

  /** Cardinals that are common words elsewhere. */
  readonly ambiguous?: string
  /** Common words, parted by blanks, that give a text in Latin letters away. */
  readonly stop?: string
  /** Letters and words that nearly settle it. */
  readonly letters?: RegExp
  /** The same words where they are no list. */
  readonly not: readonly string[]
}

/** The letters of the Latin languages; Vietnamese has more, but never goes without these. */
export const LATIN = '[a-zà-ÿğışœ]'
