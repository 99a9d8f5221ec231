import { phrases } from '../companion/phrases'
import { garmentWishes } from '../looks/garment-wishes'
import { clausesSaid } from './said-clauses'

/** A look of a fashion show, as words can pick it. */
export interface ShownLook {
  readonly title?: string
  /** Names of its main colours. */
  readonly palette?: string
}

/** She numbers them, and people do so too: "number 2", "look 2", "第2套". */
const NUMBERED = '(?:number|no\\.?|option|look|outfit) ?'
/** A second is also a moment, and "first of all" only opens a sentence. */
const ORDINALS: readonly RegExp[] = [
  phrases(`(?<!\\bat )first(?! of all\\b)|1st|${NUMBERED}(?:1|one)`, '第[一1][套个件种]?|[一1]号|#1'),
  phrases(
    `(?<!\\b(?:an?|one|per|every|split) )second|2nd|${NUMBERED}(?:2|two)|middle(?! of\\b)`,
    '第[二2][套个件种]?|[二2]号|#2|中间(?:那[套个])?',
  ),
  phrases(`(?<!\\ba )third|3rd|${NUMBERED}(?:3|three)`, '第[三3][套个件种]?|[三3]号|#3'),
]
const LAST = phrases('(?:last|final) (?:one|look|outfit)', '最后[一那][套个]')
/** A number and nothing else: "2", "two please", "I'll take 2". */
const BARE = new RegExp(
  [
    "^(?:(?:i|i'll|i'd|take|like|love|want|choose|pick|prefer|go|with|for|ok|okay|yes|um+|hmm+|maybe),? )*",
    '(?:(?<first>1|one|一)|(?<second>2|two|二|两)|(?<third>3|three|三))(?:,? (?:please|then|thanks))*[ .!。！]*$',
  ].join(''),
  'i',
)

/** The place, from 0, of the look that a sentence picks by its order. Null without one. */
export function ordinalOf(text: string, count = 3): number | null {
  const bare = Object.values(BARE.exec(text)?.groups ?? {}).findIndex((number) => number !== undefined)
  const place = bare < 0 ? ORDINALS.findIndex((words) => words.test(text)) : bare
  if (place < 0) return LAST.test(text) ? count - 1 : null
  return place < count ? place : null
}

const PICKS_ONLY = new RegExp(
  [
    "^(?:(?:no|not (?:that|this) one|actually|hmm+|wait|ok(?:ay)?|maybe|rather|i|i'd|we|liked?|love|prefer|want|take|put|on|wear",
    '|try|go|back|to|the|that|with|one|look|outfit|number|please|again|after all|instead|better|nicer|prettier|cuter|best|was|is|looked|more|then|now',
    '|first|second|third|last|1st|2nd|3rd|[123])\\b[ ,.!]*)+$|^[不要还是换穿回那这第一二三123套个吧呢，。！]+$',
  ].join(''),
  'i',
)

/** One of several by its place, wherever it stands in a line. */
const BY_PLACE = phrases('the (?:first|second|third|last) (?:one|look|outfit)', '第[一二三123]套')
export const namesPlace = (text: string): boolean => BY_PLACE.test(text)

/** "The third one suits you better", with whatever is said besides. */
const SUITS_BETTER = phrases(
  '(?:first|second|third|last)(?: one| look| outfit)? (?:with|in) (?:the|that)|(?:first|second|third|last) (?:one|look|outfit)(?: (?:really|still|just|did|does))? (?:suit|look|go|fit)(?:s|ed)? (?:you|nicer|better|best|prettier)',
  '第[一二三123][套个件].{0,4}(?:更|最|比较)',
)

/** The place of a look that a sentence is all about. Once one is picked, a first or a second may be of anything else. */
export const pickedAgain = (sentence: string, count: number): number | null =>
  count > 0 && (PICKS_ONLY.test(sentence) || SUITS_BETTER.test(sentence)) ? ordinalOf(sentence, count) : null

/** All of them are turned down. */
export const NONE_OF_THEM =
  /^(?:(?:no|sorry|hmm+),? )*(?:none|neither)(?: of (?:them|these|those))?[ .!]*$|^都不(?:要|喜欢|好看)/i

/** She is told that one is picked, but not which. */
export const PICK_WORDS = phrases(
  "(?:number|look|option) \\d+|(?:the|that|this) (?:[^ ]+ ){0,3}(?:one|look|outfit)|i (?:like|love|want|prefer|choose|pick)|i'll take|i will take|go with|go for",
  '第.套|那套|那件|这套|那个|这个|我喜欢|我要|我选|就要|就选',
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

/**
 * The place of the one look on show that has the colours of a sentence, on the piece that it names, if any. Null when
 * none or several have them.
 */
export function pickByWords(sentence: string, shown: readonly ShownLook[]): number | null {
  const said = COLOURS.filter((colour) => colour.test(sentence))
  if (said.length === 0) return null
  const [piece, ...more] = garmentWishes(sentence)
  const hits = shown.flatMap(({ palette = '', title = '' }, place) => {
    const pieces = title.split(' & ').filter((one) => piece?.label.test(one))
    const named = piece && more.length === 0 ? pieces.join(' ') : `${palette} ${title}`
    return said.every((colour) => colour.test(named)) ? [place] : []
  })
  // "The purple one" is the purple dress, whatever goes with purple shoes.
  const first = hits.filter((place) => {
    const [hero = ''] = shown[place]!.title?.split(' & ') ?? []
    return said.every((colour) => colour.test(hero))
  })
  const [place, ...others] = hits.length > 1 ? first : hits
  return place === undefined || others.length > 0 ? null : place
}

/** "First is too white", "black is not good": not that one. */
const TURNS_DOWN = /\b(?:too|not|no|never|hate|less|worse|ugly|boring)\b|n't\b|[不太]/i
const SHORT = 140 // characters
const OF_OTHERS = /\b(?:my|he|she|they|his|her|their)\b/i

/** The place of the look that a line chooses in one of its clauses, whatever it says of the others. Null without one. */
export function chosenIn(line: string, shown: readonly ShownLook[]): number | null {
  // "First I had lunch" picks none.
  const isShort = line.length < SHORT
  const clauses = clausesSaid(line)
    .map(({ text }) => text)
    .filter((text) => (isShort || namesPlace(text)) && !TURNS_DOWN.test(text) && !OF_OTHERS.test(text))
    .toReversed()
  for (const place of [
    ...clauses.map((text) => ordinalOf(text, shown.length)),
    ...clauses.map((text) => pickByWords(text, shown)),
  ])
    if (place !== null) return place
  return null
}

/** "I like this one": the look that she has on, which is the last one of a show. "The one before that" isn't. */
export const placeOnNow = (sentence: string, count: number): number | null => {
  if (THE_ONE_BEFORE.test(sentence)) return count > 1 ? count - 2 : null
  return ON_NOW.test(sentence) ? count - 1 : null
}
const THE_ONE_BEFORE = phrases(
  '(?:the )?(?:one|look|outfit) before(?: (?:that|this|it))?|previous one',
  '前一套|上一套',
)
const ON_NOW = phrases('this (?:one|look|outfit)|i (?:like|love|want) this', '这[套件个]')
