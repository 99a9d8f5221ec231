import { ar } from './languages/ar'
import { de } from './languages/de'
import { es } from './languages/es'
import { fr } from './languages/fr'
import { hi } from './languages/hi'
import { id } from './languages/id'
import { it } from './languages/it'
import { ja } from './languages/ja'
import { ko } from './languages/ko'
import type { ListLanguage } from './languages/list-language'
import { LATIN } from './languages/list-language'
import { nl } from './languages/nl'
import { pt } from './languages/pt'
import { ru } from './languages/ru'
import { th } from './languages/th'
import { tr } from './languages/tr'
import { vi } from './languages/vi'

const TABLE = { es, fr, de, it, pt, nl, tr, vi, id, ru, ar, hi, ja, ko, th }

export type LanguageId = keyof typeof TABLE

/** Lists are read in these languages, besides English and Chinese. Those in Latin letters come first. */
export const LANGS: Readonly<Record<LanguageId, ListLanguage>> = Object.freeze(TABLE)
export const LANG_IDS = Object.freeze(Object.keys(TABLE)) as readonly LanguageId[]
export const LATIN_IDS = LANG_IDS.filter((id) => LANGS[id].script === LATIN)

/**
 * The languages of a text: none of them for English or Chinese. Null when its Latin letters are too few to tell.
 */
export type Languages = ReadonlySet<LanguageId> | null

/** A text that scores this much better as English is English. */
const ENGLISH_LEAD = 1.2
/** Another language scores at least this share of the best one. */
const CLOSE = 0.7
/** The least score that tells anything. */
const TELLING = 2

const EN_STOP = new Set(
  'the and is are to of you it that this with for your can have be was what there here first then next let me so just one two three'.split(
    ' ',
  ),
)

const latin = new RegExp(LATIN, 'iu')
const scripts = new Map(LANG_IDS.map((id) => [id, new RegExp(LANGS[id].script, 'iu')]))
const hints = new Map(LANG_IDS.map((id) => [id, new RegExp(LANGS[id].hint ?? LANGS[id].script, 'iu')]))
/** Which languages a common word belongs to. */
const common = new Map<string, LanguageId[]>()
for (const id of LATIN_IDS) {
  for (const word of LANGS[id].stop?.split(' ') ?? []) common.set(word, [...(common.get(word) ?? []), id])
}

/** Makes something of a language when it is first asked for, and keeps it. */
export function perLanguage<T>(make: (language: ListLanguage) => T): (id: LanguageId) => T {
  const made = new Map<LanguageId, T>()
  return (id) => {
    let thing = made.get(id)
    if (thing === undefined) {
      thing = make(LANGS[id])
      made.set(id, thing)
    }
    return thing
  }
}

/** The languages that could have written the text, by its script alone. */
export function scriptIds(text: string): readonly LanguageId[] {
  const inLatin = latin.test(text)
  return LANG_IDS.filter((id) => (LANGS[id].script === LATIN ? inLatin : scripts.get(id)?.test(text)))
}

/** Tells the languages a text is in, by its script, its common words and its letters. */
export function languagesOf(text: string): Languages {
  const line = String(text ?? '')
  const found = new Set(LANG_IDS.filter((id) => LANGS[id].script !== LATIN && hints.get(id)?.test(line)))
  if (!latin.test(line)) return found
  const { english, scores } = score(line)
  const best = Math.max(...scores.values())
  if (Math.max(best, english) < TELLING) return found.size > 0 ? found : null
  if (english >= TELLING && english >= ENGLISH_LEAD * best) return found
  for (const [id, points] of scores) if (points >= TELLING && points >= CLOSE * best) found.add(id)
  return found
}

function score(text: string): { english: number; scores: Map<LanguageId, number> } {
  const scores = new Map(LATIN_IDS.map((id) => [id, LANGS[id].letters?.test(text) ? 2 : 0]))
  let english = 0
  for (const word of text.toLowerCase().match(/[\p{L}\p{N}\p{M}]+/gu) ?? []) {
    if (EN_STOP.has(word)) english++
    for (const id of common.get(word) ?? []) scores.set(id, (scores.get(id) ?? 0) + 1)
  }
  return { english, scores }
}
