import { ALL } from '../looks/change-clothes'
import { MAKEUP } from '../looks/change-detail'
import { asNouns, FOOTWEAR, garmentWishes, PIECE } from '../looks/garment-wishes'
import { promptTags } from '../looks/prompt-tags'
import { partsOf, type Word, type WordKind } from './clothes-parts'
import { HUE } from './clothes-words'
import { sentenceOf } from './sentence'
import { joined } from './unfinished'

/** Said of no piece by name: what she has just put on, and all that she wears. */
export const IT = 'it'
export const ALL_OF_IT = 'clothes'

/** What a line asks of her clothes, when it is about nothing else. All texts are the user's own words. */
export interface SaidOfClothes {
  /** What she is to wear: "white top and jeans", or only "red". */
  readonly on: string
  /** Pieces that are to come off, `IT`, or `ALL_OF_IT`. */
  readonly off: string
  /** Pieces of which she is to wear another one. */
  readonly other: string
  /** Pieces that are named and aren't to change. */
  readonly stays: string
  /** What she is to wear besides that nobody calls clothes: "cat ears". */
  readonly lacks: string
  /** Pieces that were turned down. */
  readonly disliked: string
  /** "A fancy top": to who wears a top, another one. */
  readonly isAny: boolean
  /** Nothing but a colour is named. */
  readonly isColour: boolean
  /** Colours that she is not to wear. */
  readonly not: string
  /** It is to have another colour, whichever. */
  readonly recolour: boolean
  /** Of her jewellery, hair and makeup, each by itself: "no earrings", "red lips". */
  readonly details: readonly string[]
  /** The colour is for all of it. */
  readonly all: boolean
  /** It is to be shorter, or tight. */
  readonly cut: boolean
  /** What she wears is turned down, or what she wore before is liked better. */
  readonly back: boolean
}

/** Words that belong together: "no earrings", "the jeans black". */
interface Phrase {
  /** What links it to the one before. */
  readonly link: WordKind | null
  readonly words: readonly Word[]
}

/** What is meant with what a phrase names; "told" asks nothing. */
type Mode = 'on' | 'off' | 'other' | 'disliked' | 'stays' | 'told'

/** What one phrase adds to it all. */
type Share = Partial<
  Pick<SaidOfClothes, 'on' | 'off' | 'other' | 'stays' | 'lacks' | 'disliked' | 'not' | 'recolour' | 'back'>
> & {
  readonly detail?: string
}

const BAREFOOT = /\b(?:barefoot(?:ed)?|(?:with )?bare feet)\b|光着?脚|赤脚/g
const OVER_IT = /\bsomething (?:(?:warm|else) )?(?:over|on top)\b(?: (?:of )?(?:it|that|this))?/g
const ANY_COLOUR_BUT = /\bany (?:other )?colou?r (?:but|except|other than) (?:that|this)(?: one)?\b/g

/** "Not with those white shoes", "you can't wear those with it": others, and whichever colour. */
const NOT_WITH = new RegExp(
  [
    `\\b(?:not (?:with|in) (?=(?:the|those|that|these|this|your|an?)\\b|[a-z]+s\\b)|you (?:can't|cannot|can not|shouldn't|mustn't) (?:possibly |really )?(?:wear|keep) )`,
    `(?:[\\w-]+ ){0,3}?(${PIECE})\\b`,
  ].join(''),
  'g',
)
const others = (_: string, piece: string) =>
  garmentWishes(piece).some(({ kind }) => FOOTWEAR.has(kind)) ? 'other shoes' : `other ${piece}`
/** Who wants to be rid of her shoes wants no bare feet, as one does who has her take them off. */
const RID_OF = new RegExp(
  `\\b(?:lose|ditch|bin|dump|scrap|chuck|(?:get )?rid of) (?=(?:the|those|your|them)\\b)(?:[\\w-]+ ){1,2}?(${PIECE})\\b(?! (?:and|with|for)\\b)`,
  'g',
)
const othersOfPair = (said: string, piece: string) =>
  garmentWishes(piece).some(({ kind }) => FOOTWEAR.has(kind)) || piece === 'shoes' ? 'other shoes' : said
/** "Those shoes have to go." */
const TO_GO = /\b(?=(?:the|those|that|your) (?:[\w-]+ ){1,3}(?:has|have|got|needs?) to go\b)/g
/** "Nude or gold": either will do. */
const EITHER = new RegExp(`\\b(${HUE})(?:,? or (?:(?:an?|some|soft|light|dark) )*(?:${HUE})\\b)+`, 'g')

/** "It's a bit much isn't it take the coat off": nobody speaks marks, and the "not" in it keeps nothing on. */
const TAG =
  /(?<=\w)(?<!\b(?:why|what|who|how|that|if)),? (?:is|are|was|were|do|does|did|has|have)n't (?:it|that|they|you|we)\b(?= \w)/g
/** "The yellowy one", "something reddish". */
const ISH = new RegExp(`\\b(${HUE})(?:d?ish|y)\\b`, 'g')
/** "That top's lovely." */
const PIECE_IS = new RegExp(`\\b(${PIECE})'s\\b`, 'g')

/**
 * Reads a line that is all about her clothes. Null for any other, and for one that wants nothing changed.
 * @param isAnswer It is known to be about what she has just put on. "Red" by itself may answer anything.
 */
export function saidOfClothes(text: string, isAnswer = false): SaidOfClothes | null {
  const words = wordsOf(text)
  if (hasPart({ words }, ['aside'])) return null
  return isAnswer || words.length > 1 || hasPart({ words }, ['cut', 'off']) ? saidIn(words) : null
}

function wordsOf(text: string): readonly Word[] {
  const line = asNouns(sentenceOf(text).toLowerCase())
    .replace(TAG, ',')
    .replace(BAREFOOT, 'no shoes')
    .replace(NOT_WITH, others)
    .replace(TO_GO, 'lose ')
    .replace(RID_OF, othersOfPair)
    .replace(EITHER, '$1')
    .replace(OVER_IT, 'a coat')
    .replace(ANY_COLOUR_BUT, 'another colour')
    .replace(PIECE_IS, '$1 is')
    .replace(ISH, '$1')
  return partsOf(line.replace(/[ .!。！]+$/, ''))
}

function saidIn(words: readonly Word[]): SaidOfClothes | null {
  const has = (...parts: readonly WordKind[]) => hasPart({ words }, parts)
  const isColour = !has('piece', 'detail', 'cut')
  // "Darker" is a matter of degree.
  if (isColour && has('shade') && !has('colour')) return null
  const shares = sharesOf(phrasesOf(words))
  const textFor = (key: 'on' | 'off' | 'other' | 'stays' | 'lacks' | 'disliked' | 'not') =>
    shares.flatMap((share) => share[key] || []).join(' and ')
  const cutsHair = has('cut') && !has('piece') && /hair|发/.test(textOf(words, 'detail'))
  const said: SaidOfClothes = {
    on: textFor('on'),
    off: textFor('off'),
    other: textFor('other'),
    stays: textFor('stays'),
    lacks: textFor('lacks'),
    disliked: textFor('disliked'),
    not: textFor('not'),
    // "Black and short", of her hair.
    details: [...shares.flatMap(({ detail }) => detail ?? []), ...(cutsHair ? ['longer hair'] : [])],
    recolour: shares.some((share) => share.recolour),
    // "Not those, the silver ones" goes on.
    back: textFor('on') === '' && !has('other') && shares.some((share) => share.back),
    // Of her hair, that is a matter of its own.
    cut: has('cut') && !has('detail', 'keep'),
    all: has('all'),
    isAny: words.some(({ part }, i) => part === 'aside' && words[i + 1]?.part === 'piece'),
    isColour,
  }
  const { isColour: _, all: __, isAny: ___, stays: ____, details, ...asked } = said
  return details.length > 0 || Object.values(asked).some(Boolean) ? said : null
}

function sharesOf(phrases: readonly Phrase[]): readonly Share[] {
  let mode: Mode = 'on'
  const shares = phrases.map((phrase) => {
    mode = modeOf(phrase, mode)
    return shareOf(phrase, mode)
  })
  return shares.map((share, i) => {
    // "There's wine on your top, change it".
    const spoken = textOf(phrases[i - 1]?.words ?? [], 'piece')
    if (spoken && hasPart(phrases[i]!, ['change']) && hasPart(phrases[i]!, ['it'])) return { other: spoken }
    // "Those trousers are boring, tartan please" is about the same trousers.
    const { disliked, stays } = shares[i - 1] ?? {}
    const isColour = share.on && !hasPart(phrases[i]!, ['piece'])
    if (disliked && isColour) return { on: `${share.on} ${disliked}` }
    // "I love that dress, do you have it in green?"
    const isPraised = stays && hasPart(phrases[i]!, ['it']) && !hasPart(phrases[i - 1]!, ['keep', 'not'])
    return isPraised && isColour ? { on: `${share.on!.replace(/ ones?$/, '')} ${stays}` } : share
  })
}

function shareOf(phrase: Phrase, mode: Mode): Share {
  if (mode === 'stays' || mode === 'told') return { stays: textOf(phrase.words, 'piece') }
  const has = (...parts: readonly WordKind[]) => hasPart(phrase, parts)
  if (isThing(phrase)) return { lacks: textOf(phrase.words, 'aside') }
  if (has('detail')) return { detail: detailIn(phrase, mode) }
  const { before, after } = exchanged(phrase)
  const [pieces, colours] = [textOf(before, 'piece'), textOf(before, 'colour', 'shade')]
  const next = textOf(after, 'piece', 'colour', 'shade')
  // "Swap those trainers for something nicer": for other shoes.
  if (after.length > 0 && !next && garmentWishes(pieces).some(({ kind }) => FOOTWEAR.has(kind)))
    return { other: 'shoes' }
  // "Swap the heels for boots", and "change the dress to blue".
  if (next) return { on: hasPart({ words: after }, ['piece']) ? next : `${pieces} ${next}`.trim() }
  if (mode === 'on' || (mode === 'other' && colours)) {
    // "The green one with boots" is green, and not the boots.
    const isWhole = !pieces && WHOLE.test(textOf(before, 'it'))
    const isPair = /\b(?:ones|pair)\b/.test(textOf(before, 'it'))
    const one = !pieces && has('it') && !isWhole ? ` one${isPair ? 's' : ''}` : ''
    if (pieces || has('colour'))
      return { on: `${isWhole ? ALL : ''}${textOf(before, 'piece', 'colour', 'shade')}${one}` }
    return { back: has('before') && has('it', 'better') }
  }
  if (colours) return { not: colours, other: pieces }
  if (pieces) return { [mode]: pieces, recolour: has('hue') }
  if (mode === 'off') return { off: offWithIt(phrase) }
  return { recolour: has('hue'), back: mode === 'disliked' && !has('hue') && has('it', 'is', 'good', 'bad') }
}

/** "And a sombrero", "and cat ears". */
const isThing = ({ link, words }: Phrase): boolean =>
  (link === 'and' || link === 'with') &&
  words.length <= MOST_WORDS &&
  words.every(({ part }) => THING.includes(part)) &&
  (words[0]!.part === 'article' || /[^s]s$/.test(words.at(-1)!.text))
const THING: readonly WordKind[] = ['article', 'aside']
const MOST_WORDS = 3

const WHOLE = /clothes|outfit|look|衣服/

/** "Take it off" and "without it"; a mere "no, it's nice" wants nothing off. */
function offWithIt({ words }: Phrase): string {
  if (!words.some(({ part, text }) => part === 'off' || (part === 'no' && text !== 'no'))) return ''
  return hasPart({ words }, ['all']) || WHOLE.test(textOf(words, 'it')) ? ALL_OF_IT : IT
}

const LINKS: readonly WordKind[] = ['and', 'with', 'stop']
const BEGINS: readonly WordKind[] = ['wish', 'change', 'no']

function phrasesOf(words: readonly Word[]): readonly Phrase[] {
  const phrases: { link: WordKind | null; words: Word[] }[] = [{ link: null, words: [] }]
  for (const word of words) {
    const last = phrases.at(-1)!
    const isNew = (word.part === 'no' || word.part === 'not') && hasPart(last, ['piece', 'colour', 'detail'])
    // "No, I mean red lips" turns nothing down by itself.
    const corrects = word.part === 'wish' && last.words.at(-1)?.text === 'no'
    // Recognisers write few marks: "it's cold put a coat on", "wear boots it's muddy".
    const begins =
      (BEGINS.includes(word.part) && hasPart(last, ['aside'])) ||
      (/^it's$/.test(word.text) && hasPart(last, ['piece']))
    // "Blue dress white shoes".
    const isNext =
      word.part === 'colour' &&
      hasPart(last, ['colour']) &&
      hasPart({ words: last.words.slice(-1) }, ['piece', 'detail'])
    if (isNext) phrases.push({ link: 'and', words: [word] })
    else if (begins) phrases.push({ link: 'stop', words: [word] })
    else if (LINKS.includes(word.part) || corrects)
      phrases.push({ link: corrects ? 'stop' : word.part, words: [] })
    // "Jeans, not a dress" needs no comma, but "the dress isn't nice" is of one piece.
    else if (isNew && !/^(?:isn|doesn)'?t$|^不/.test(word.text)) phrases.push({ link: 'stop', words: [word] })
    else last.words.push(word)
  }
  // "Red, no wait, green".
  const says = ({ words }: Phrase) => words.some(({ part }) => part !== 'no' && part !== 'filler')
  const whole = phrases.filter(({ words }) => words.length > 0)
  return (whole.some(says) ? whole.filter(says) : whole).reduce(withColour, [])
}

/** "Another dress, a white one", "a dress with flowers": the colour is that of what comes before it. */
function withColour(before: readonly Phrase[], phrase: Phrase): readonly Phrase[] {
  const last = before.at(-1)
  const isColour =
    (phrase.link === 'stop' || phrase.link === 'with') &&
    hasPart(phrase, ['colour', 'shade']) &&
    phrase.words.every(({ part }) => COLOUR_ONLY.includes(part))
  if (!isColour || !last || !hasPart(last, ['piece', 'detail']) || hasPart(last, TURNED_DOWN))
    return [...before, phrase]
  // "A red dress, no, green": the later one counts.
  const isOther = phrase.link === 'stop'
  const words = last.words.filter(({ part }) => !isOther || part !== 'colour')
  return [
    ...before.slice(0, -1),
    { ...last, words: [...words, ...phrase.words.filter(({ part }) => part !== 'it')] },
  ]
}
const TURNED_DOWN: readonly WordKind[] = ['no', 'not', 'off', 'bad', 'keep']
const COLOUR_ONLY: readonly WordKind[] = ['colour', 'shade', 'article', 'it', 'filler']

const hasPart = ({ words }: Pick<Phrase, 'words'>, parts: readonly WordKind[]) =>
  words.some(({ part }) => parts.includes(part))

const textOf = (words: readonly Word[], ...parts: readonly WordKind[]) =>
  words
    .filter(({ part }) => parts.includes(part))
    .map(({ text }) => text)
    .join(' ')

const MAKE = /^(?:make|turn|paint|dye|add|throw|give)$/

function modeOf(phrase: Phrase, before: Mode): Mode {
  const has = (...parts: readonly WordKind[]) => hasPart(phrase, parts)
  if (QUESTION.test(phrase.words[0]!.text) || (before === 'told' && phrase.link === 'with')) return 'told'
  // "Don't take it off", and not "I don't like it take it off".
  if (has('keep') || (has('not') && has('off') && !has('good', 'wish', 'bad'))) return 'stays'
  if (has('no', 'off')) return 'off'
  if (has('not')) {
    // "That's not bad" is praise, and "I don't want a coat" is no matter of taste.
    if (has('bad')) return 'told'
    if (has('change')) return 'stays'
    return has('wish') ? 'off' : 'disliked'
  }
  if (has('bad', 'too')) return 'disliked'
  // "Less pink", and not "less lipstick".
  if (!has('detail') && phrase.words.some(({ text }) => text === 'less')) return 'disliked'
  // "Swap those for something nicer".
  if (has('change') && has('piece') && !has('is', 'i')) return 'other'
  // "Nicer shoes" are others, "the shoes are nicer" are the same.
  const isNicer = phrase.words.some(
    ({ part }, i) => part === 'better' && phrase.words[i + 1]?.part === 'piece',
  )
  if (isNicer) return 'other'
  if (has('change', 'other') && !has('better', 'is', 'i')) return 'other'
  if (has('better', 'wish')) return 'on'
  // "Nice dress" praises one, "a nice dress" asks for one.
  if (has('good')) return has('article') && !has('is', 'i') ? 'on' : 'told'
  // "A dress that's not red".
  if (phrase.words[0]!.part === 'article' && has('piece')) return 'on'
  if (has('is', 'i') || (has('asks') && !has('it', 'colour'))) return 'told'
  // "Lose the earrings and the coat" takes both off, "lose the earrings and make the coat red" doesn't.
  const isOwn = has('article') || phrase.words.some(({ text }) => MAKE.test(text))
  return phrase.link === 'and' && !isOwn ? before : 'on'
}

/** "Swap the heels for sandals": what comes after it takes the place of what comes before. */
function exchanged({ words }: Phrase): { readonly before: readonly Word[]; readonly after: readonly Word[] } {
  const instead = words.findIndex(({ part }) => part === 'instead')
  // "Instead of the jeans wear the dress".
  const first = instead === 0 ? words.findIndex(({ part }) => part === 'piece') + 1 : 0
  const said = instead <= 0 ? words.slice(first) : words.slice(0, instead)
  const into = said.some(({ part }) => part === 'change')
    ? said.findLastIndex(({ part }) => part === 'into')
    : -1
  return into < 0 ? { before: said, after: [] } : { before: said.slice(0, into), after: said.slice(into) }
}

/** A word on her jewellery, hair or makeup as the wardrobe understands it. */
function detailIn({ words }: Phrase, mode: Mode): string {
  if (hasPart({ words }, ['aside'])) return words.map(({ text }) => text).reduce(joined)
  const said = textOf(words, 'degree', 'colour', 'shade', 'detail')
  // "Too much lipstick" is no wish for none.
  if (mode === 'disliked' && hasPart({ words }, ['too']) && MAKEUP.test(said)) return `less ${said}`
  if (mode === 'off' || mode === 'disliked') return /hair|发/.test(said) ? `other ${said}` : `without ${said}`
  return mode === 'other' ? `other ${said}` : said
}

/** The weather is no more than a reason for a piece. For a party all of it is to fit. */
const WEATHER: readonly string[] = ['winter', 'summer', 'rain', 'cozy']
export const isWeather = (tags: ReadonlySet<string>): boolean =>
  [...tags].every((tag) => WEATHER.includes(tag))

/** The same of a line that is known to ask for clothes: it may be no more than "heels", or say why, or for whom. */
export function askedOfClothes(text: string): SaidOfClothes | null {
  const words = wordsOf(text)
  if (words.length === 0) return null
  if (!hasPart({ words }, ['piece', 'detail'])) return hasPart({ words }, ['aside']) ? null : saidIn(words)
  // "It would make my day if you wore heels", but "what would go with those jeans" asks for more.
  const plain = QUESTION.test(words[0]!.text) ? [] : words.filter(({ part }) => PLAIN.includes(part))
  return saidIn(words) ?? saidIn(plain)
}

/** "Keep it on", "don't change a thing", "wear that": nothing is to change, whatever is praised with it. */
export function asksToKeep(text: string): boolean {
  const words = wordsOf(text)
  const has = (...parts: readonly WordKind[]) => hasPart({ words }, parts)
  const isOfThis =
    words.some((word) => word.part === 'it' && THIS.test(word.text)) &&
    words.every((word) => OF_THIS.includes(word.part) && word.text !== 'something')
  if (!has('keep') && !(has('not') && has('change', 'off')) && !isOfThis) return false
  const { tags, colors } = promptTags(text)
  return tags.size + colors.length === 0 && !has('cut', 'colour', 'shade') && saidIn(words) === null
}

/** "Much better", "that's more like it": praise for what she wears, and not for anything by name. */
export function praisesAll(text: string): boolean {
  const words = wordsOf(text)
  return hasPart({ words }, ['good', 'better']) && words.every(({ part }) => PRAISING.includes(part))
}
const PRAISING: readonly WordKind[] = ['good', 'better', 'is', 'it', 'filler', 'degree', 'stop', 'and']

const THIS = /^(?:it|this|that|these|those|them)$|^[那这]/
const OF_THIS: readonly WordKind[] = [
  'good',
  'it',
  'wish',
  'filler',
  'is',
  'i',
  'all',
  'and',
  'stop',
  'piece',
]

const PLAIN: readonly WordKind[] = ['piece', 'detail', 'colour', 'shade', 'cut', 'and']
const QUESTION = /^(?:what|which|how|why|who)$/
