import { isChinese } from '../companion/normalize-request'
import { PIECE, ZH_PIECE } from '../looks/garment-wishes'
import { HUE, SHADE, ZH_COLOUR } from './clothes-words'

/** So long after a piece was spoken of, "them" means it. */
const STANDS = 60_000 // ms

const THEIRS = '(?<!\\b(?:my|his|our|their) (?:[\\w-]+ )?)'
const NAMED = new RegExp(
  `${THEIRS}\\b(?:${PIECE}|earrings|hair|lipstick|make-?up)\\b|${ZH_PIECE}|耳环|头发|口红`,
  'gi',
)
/** "Save it" and "I like it" are about all of her. */
const CHANGED = '(?<=\\b(?:make|turn|paint|dye|take|lose|remove|swap|change|can|could) )'
const MANY = new RegExp(`${CHANGED}(?:them|they|those|these)\\b(?! \\w+s\\b)`, 'i')
const ONE = new RegExp(`${CHANGED}(?:it|that)\\b`, 'i')

/** "No, red", "a bit darker", "再深一点": of clothes she knows herself which she has changed last. */
const NO_CLOTHES = /hair|lip|make|头发|口红/
/** "White ones", of her shoes. */
const ONES = new RegExp(`(?<=\\b(?:${HUE}|${SHADE}) )ones\\b`, 'i')
const BESIDE =
  'h+m+|oh|wait|no|nah|ok|now|then|and|but|or|maybe|actually|please|an?|bit|little|much|in|不|要|换成|变成|还是|再|更|一?点|色|的|吧'
const TINT = `${HUE}|${SHADE}|less|more|softer|bolder|longer|shorter|${ZH_COLOUR}|[深浅亮暗长短]`
const TINTED = new RegExp(
  `^(?:(?:${BESIDE})[,， ]*)*(?<tint>${TINT})(?:[,， ]*(?:${BESIDE}))*[.!?。！？]*$`,
  'i',
)

/** The piece of her clothes that the user spoke of last, whoever answered: "I like your shoes. Make them white". */
export class SpokenOf {
  private thing = ''
  private at = 0
  /** Lines since then, besides those that only name a colour. */
  private lines = 0
  private newest = ''

  constructor(private readonly now: () => number) {}

  hear(line: string): void {
    if (line !== this.newest && !TINTED.test(line)) this.lines++
    this.newest = line
    const thing = line.match(NAMED)?.at(-1)
    if (!thing) return
    this.thing = thing.toLowerCase()
    this.at = this.now()
    this.lines = 0
  }

  /** A line with that piece in the place of "them" or "it", where they are to change. */
  named(line: string): string {
    const { thing, at, lines } = this
    if (!thing || this.now() - at > STANDS || line.search(NAMED) >= 0) return line
    const { tint } = (lines === 0 && NO_CLOTHES.test(thing) && TINTED.exec(line)?.groups) || {}
    if (tint && isChinese(thing)) return `${thing}${line}`
    if (tint) return /^(?:less|more)$/i.test(tint) ? `${tint} ${thing}` : `make your ${thing} ${tint}`
    if (!/(?<!s)s$/.test(thing)) return line.replace(ONE, `the ${thing}`)
    return line.replace(MANY, `the ${thing}`).replace(ONES, thing)
  }
}
