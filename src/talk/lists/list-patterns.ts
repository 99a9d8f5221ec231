import type { FiveWords, ListLanguage } from './languages/list-language'
import { LETTERS, type MarkerKind, SEP } from './list-marker'

/**
 * One way to find a list word. Its groups: `edge`, the character before the match; `lead`, what comes before the
 * word itself; `spot`, the word; and `n1` to `n5`, `digits` or `said` for its number.
 */
export interface ListPattern {
  readonly kind: MarkerKind
  /** Sticky where only the clause's opening counts. */
  readonly regex: RegExp
  /** The number, where the words don't say it. */
  readonly n?: number
  readonly strong: boolean
  readonly within: boolean
  readonly sure: boolean
  /** Only for texts known to be in this language. */
  readonly loose: boolean
  /** A cardinal on its own. */
  readonly card: boolean
}

export interface LanguagePatterns {
  /** One word like "and" that a clause may open with, and what parts it from the next. */
  readonly lead: RegExp
  readonly patterns: readonly ListPattern[]
  /** Where the same words are no list. */
  readonly not: RegExp
  readonly ambiguous: RegExp | null
}

const DIGIT = '[0-9٠-٩۰-۹०-९๐-๙０-９]'
const DIGITS = `(?<digits>${DIGIT}{1,2})(?!${DIGIT})`
const ALONE = `\\s*(?:${SEP}|$)`

/** Builds a language's patterns, in the order in which they count. */
export function compile(language: ListLanguage): LanguagePatterns {
  const { spaced, card, ord, adv, run, noun1, copula } = language
  const end = spaced ? `(?![${LETTERS}])` : ''
  const word = (words: string) => `(?:${source(words)})${end}`
  const five = (words: FiveWords) => `(?:${groups(words)})${end}`
  // What comes before a word is matched along with it: older phones can't look behind.
  const edge = spaced ? `(?<edge>^|[^${LETTERS}])` : '(?<edge>)'
  const digitEdge = spaced ? edge : `(?<edge>^|[^${DIGIT.slice(1)})`
  const prefix = language.prefix ? `${language.prefix}?` : ''
  const art = language.art ? `(?:${word(language.art)}\\s+|l['’])?` : ''
  const another = `\\s+(?:[${LETTERS}]+\\s+)?`
  const many = `(?<spot>${five(card)}|${DIGITS})`
  const patterns: ListPattern[] = []

  const add = (kind: MarkerKind, regex: RegExp, traits: Partial<ListPattern>) =>
    patterns.push({
      ...{ kind, regex, strong: true, within: false, sure: false, loose: false, card: false },
      ...traits,
    })
  const opening = (kind: MarkerKind, lead: string, rest: string, traits: Partial<ListPattern> = {}) =>
    add(kind, new RegExp(`(?<edge>)(?<lead>${lead})${rest}`, 'iuy'), traits)
  const anywhere = (kind: MarkerKind, before: string, rest: string, traits: Partial<ListPattern> = {}) =>
    add(kind, new RegExp(`${before}${rest}`, 'iu'), traits)

  const ordinal = `(?<spot>${five(ord)})`
  const cardinal = `(?<spot>${five(card)})`
  if (adv) {
    opening('item', prefix, `(?<spot>${five(adv)})`)
    anywhere('item', `${edge}(?<lead>${prefix})`, `(?<spot>${five(adv)})`, { strong: false })
  }
  opening('item', prefix, `(?<spot>${word(language.first)})`, { n: 1 })
  opening('item', art + prefix, ordinal + ALONE)
  if (noun1) opening('item', art + prefix, ordinal + another + word(noun1))
  if (noun1 && language.noun1after) anywhere('item', `${edge}(?<lead>${word(noun1)}\\s+)`, ordinal)
  if (language.ordSuffix) {
    opening('item', '', `(?<spot>${groups(ord)})\\s*(?:${language.ordSuffix}|${SEP}|$)`)
  }
  anywhere('item', `${edge}(?<lead>${prefix})`, ordinal, { strong: false, within: true, loose: true })
  opening('item', '', cardinal + ALONE, { card: true })
  if (run) opening('item', '', `(?<spot>${source(run[0])})\\s*${SEP}`, { n: 1 })
  if (copula) {
    const traits = { strong: false, within: true, sure: true, loose: true }
    opening('item', '', `${cardinal}\\s+${word(copula)}`, traits)
  }
  if (language.number) anywhere('item', `${edge}(?<lead>${word(language.number)}\\s*)`, many)
  if (language.numberAfter) {
    anywhere('item', digitEdge, `(?<spot>${DIGITS})\\s*${source(language.numberAfter)}`)
  }
  opening('next', prefix, `(?<spot>${word(language.next)})`, { strong: false, within: true })
  opening('last', prefix, `(?<spot>${word(language.last)})`, { within: true })
  if (language.nouns) anywhere('announce', edge, many + another + word(language.nouns))
  for (const pattern of language.announce ?? []) {
    anywhere('announce', digitEdge, `(?<spot>${source(pattern)})`)
  }
  if (language.dual) {
    anywhere('announce', `${edge}(?<lead>${prefix})`, `(?<spot>${word(language.dual)})`, { n: 2 })
  }

  return {
    lead: new RegExp(`${word(language.lead)}(?:\\s*[,，、،]\\s*|\\s+|(?=\\S))`, 'iuy'),
    patterns,
    not: new RegExp(`${edge}(?<spot>(?:${language.not.map(source).join('|')})${end})`, 'giu'),
    ambiguous: language.ambiguous ? new RegExp(`^(?:${language.ambiguous})$`, 'iu') : null,
  }
}

/** Finds any word without which there is no list in this language. Far quicker than all its patterns. */
export function listWords(language: ListLanguage): RegExp {
  const { card, ord, adv = [], first, next, last, number, numberAfter, nouns, dual } = language
  const announce = language.announce?.map((pattern) => pattern.replace('?<said>', '?:')) ?? []
  const words = [...card, ...ord, ...adv, first, next, last, number, numberAfter, nouns, dual, ...announce]
  const edge = language.spaced && !language.prefix ? `(?:^|[^${LETTERS}])` : ''
  return new RegExp(`${edge}(?:${source(words.filter(Boolean).join('|'))})`, 'iu')
}

/** Every cardinal, anywhere, and every number that counts only in a run. */
export function runPatterns({ spaced, card, run }: ListLanguage): RegExp[] {
  const [edge, end] = spaced ? [`(?<edge>^|[^${LETTERS}])`, `(?![${LETTERS}])`] : ['(?<edge>)', '']
  const cardinals = new RegExp(`${edge}(?<spot>(?:${groups(card)})${end})`, 'giu')
  if (!run) return [cardinals]
  return [cardinals, new RegExp(`(?<edge>^|[^\\u3040-\\u30ff])(?<spot>${groups(run)})(?=${ALONE})`, 'giu')]
}

/** One group for each number's words. */
function groups(words: FiveWords): string {
  return words.map((word, i) => `(?<n${i + 1}>${source(word)})`).join('|')
}

/** Makes a language's words a piece of a pattern. */
function source(words: string): string {
  return words
    .replaceAll("'", "['’]")
    .replace(/ ([?*])/g, '\\s*')
    .replaceAll(' ', '\\s+')
}
