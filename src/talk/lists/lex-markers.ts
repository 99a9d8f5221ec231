import { LANGS, type LanguageId, type Languages, languagesOf, perLanguage, scriptIds } from './list-languages'
import { digits, type FoundMarker, type ListMarker, SEP } from './list-marker'
import { compile, type ListPattern, listWords } from './list-patterns'

export interface LexMarker extends FoundMarker {
  readonly lang: LanguageId
}

const REMEMBERED = 600 // texts

/** Numbers as some languages say them before a list noun. */
const SAID: ReadonlyMap<string, number> = new Map(
  Object.entries({
    ...{ 二: 2, 三: 3, 四: 4, 五: 5 },
    ...{ 두: 2, 세: 3, 네: 4, 다섯: 5 },
    ...{ สอง: 2, สาม: 3, สี่: 4, ห้า: 5 },
  }),
)

const patternsOf = perLanguage(compile)
const listWordsOf = perLanguage(listWords)
const remembered = new Map<string, readonly LexMarker[]>()
const quotes = /^[\s"'“‘«(（]*/u
const pauses = new RegExp(`^\\s*${SEP}`, 'u')

/**
 * Every list word of languages other than English and Chinese in one clause, in the order of languages and patterns.
 * A growing text is read again with every word, so the latest answers are kept.
 */
export function lexMarkers(text: string, langs: Languages = languagesOf(text)): readonly LexMarker[] {
  const key = `${langs ? [...langs].join() : '?'}|${text}`
  let markers = remembered.get(key)
  if (!markers) {
    markers = scriptIds(text)
      .filter((id) => listWordsOf(id).test(text))
      .flatMap((id) => markersIn(id, text, langs))
    remembered.set(key, markers)
    if (remembered.size > REMEMBERED) remembered.delete(remembered.keys().next().value ?? '')
  }
  return markers
}

/**
 * Whether the piece begins with an item of a list, a lead like "and" passed over. Where no blanks part the words,
 * "next" must do, too: the items would run into each other.
 */
export function startsItem(piece: string, langs: Languages): boolean {
  return lexMarkers(piece, langs).some(
    ({ strong, kind, at, lang }) =>
      (strong || (kind === 'next' && !LANGS[lang].spaced)) &&
      kind !== 'announce' &&
      at <= 24 &&
      (piece.slice(0, at).match(/\S+/g)?.length ?? 0) <= 2,
  )
}

function markersIn(id: LanguageId, text: string, langs: Languages): LexMarker[] {
  const { lead, patterns, not, ambiguous } = patternsOf(id)
  const known = langs?.has(id) === true
  const foreign = langs !== null && !known
  const openings = openingsOf(text, lead)
  let excluded: Span[] | null = null
  return patterns.flatMap((pattern) => {
    if (pattern.loose && !known) return []
    const found = find(pattern, text, openings)
    if (!found) return []
    const { marker, whole } = found
    const word = text.slice(marker.at, marker.at + marker.len)
    if (pattern.card && !known && ambiguous?.test(word)) return []
    // "Dan" goes on with a Dutch list, but is only "and" in Indonesian.
    if (pattern.kind === 'next' && foreign && !pauses.test(text.slice(marker.at + marker.len))) return []
    excluded ??= [...text.matchAll(not)].map(spotOf)
    if (excluded.some((span) => span.from < whole.to && whole.from < span.to)) return []
    return { ...marker, within: pattern.within, sure: pattern.sure, lang: id }
  })
}

/** Where a list word may open the clause: past its quotation marks, and past up to two leads. Furthest first. */
function openingsOf(text: string, lead: RegExp): number[] {
  const openings = [quotes.exec(text)?.[0].length ?? 0]
  for (let leads = 0; leads < 2; leads++) {
    lead.lastIndex = openings[0]
    if (!lead.test(text)) break
    openings.unshift(lead.lastIndex)
  }
  return openings
}

interface Span {
  readonly from: number
  readonly to: number
}

interface Found {
  readonly marker: ListMarker
  /** Everything that matched, an article and a noun included. */
  readonly whole: Span
}

/** Where a match's own word stands. */
export function spotOf({ index, groups = {} }: RegExpMatchArray): Span {
  const from = (index ?? 0) + groups.edge.length + (groups.lead ?? '').length
  return { from, to: from + groups.spot.length }
}

function find(pattern: ListPattern, text: string, openings: readonly number[]): Found | null {
  const match = pattern.regex.sticky ? firstAt(pattern.regex, text, openings) : pattern.regex.exec(text)
  if (!match?.groups) return null
  const { kind, n, strong } = pattern
  const number = kind === 'next' || kind === 'last' ? 0 : (n ?? numberOf(match.groups))
  if (kind === 'item' && (number < 1 || number > 10)) return null
  if (kind === 'announce' && (number < 2 || number > 10)) return null
  const { from, to } = spotOf(match)
  const whole = { from: match.index + match.groups.edge.length, to: match.index + match[0].length }
  return { marker: { kind, n: number, at: from, len: to - from, strong }, whole }
}

function firstAt(regex: RegExp, text: string, places: readonly number[]): RegExpExecArray | null {
  for (const place of places) {
    regex.lastIndex = place
    const match = regex.exec(text)
    if (match) return match
  }
  return null
}

/** The number that a match names; 0 for none. */
export function numberOf(groups: Record<string, string | undefined>): number {
  for (let n = 1; n <= 5; n++) if (groups[`n${n}`] !== undefined) return n
  const said = groups.digits ?? groups.said ?? ''
  return digits(said) ?? SAID.get(said) ?? 0
}
