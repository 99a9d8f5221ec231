import { phrases } from '../companion/phrases'

/** A look of a fashion show, as words can pick it. */
export interface ShownLook {
  readonly title?: string
  /** Names of its main colours. */
  readonly palette?: string
}

/** A second is also a moment, and "first of all" only opens a sentence. */
const ORDINALS: readonly RegExp[] = [
  phrases(
    '(?<!\\bat )first(?! of all\\b)|1st|number one|no\\.? ?1|option one|look one',
    '第一[套个件种]?|一号',
  ),
  phrases(
    '(?<!\\b(?:an?|one|per|every|split) )second|2nd|number two|no\\.? ?2|option two|look two|middle(?! of\\b)',
    '第二[套个件种]?|二号|中间(?:那[套个])?',
  ),
  phrases('(?<!\\ba )third|3rd|number three|no\\.? ?3|option three|look three', '第三[套个件种]?|三号'),
]
const LAST = phrases('(?:last|final) (?:one|look|outfit)', '最后[一那][套个]')

/** The place, from 0, of the look that a sentence picks by its order. Null without one. */
export function ordinalOf(text: string, count = 3): number | null {
  const place = ORDINALS.findIndex((words) => words.test(text))
  if (place < 0) return LAST.test(text) ? count - 1 : null
  return place < count ? place : null
}

/** She is told that one is picked, but not which. */
export const PICK_WORDS = phrases(
  "(?:the|that|this) (?:[^ ]+ ){0,3}(?:one|look|outfit)|i (?:like|love|want|prefer|choose|pick)|i'll take|i will take|go with|go for",
  '那套|那件|这套|那个|这个|我喜欢|我要|我选|就要|就选',
)

/** "Pinkish" is pink, but "stand up" is not tan. */
const COLOURS: readonly RegExp[] = [
  /pink|粉/i,
  /\bred\b|红/i,
  /blue|navy|蓝/i,
  /black|黑/i,
  /white|cream|ivory|白/i,
  /green|olive|\bsage|绿/i,
  /purple|lilac|violet|紫/i,
  /gr[ea]y|silver|灰/i,
  /brown|beige|\btan|camel|[棕米]/i,
  /orange|\brust|橙/i,
  /yellow|gold|mustard|黄/i,
]

/** The place of the one look on show that has the colours of a sentence. Null when none or several have them. */
export function pickByWords(sentence: string, shown: readonly ShownLook[]): number | null {
  const said = COLOURS.filter((colour) => colour.test(sentence))
  if (said.length === 0) return null
  const hits = shown.flatMap(({ palette = '', title = '' }, place) =>
    said.every((colour) => colour.test(`${palette} ${title}`)) ? [place] : [],
  )
  return hits.length === 1 ? hits[0] : null
}
