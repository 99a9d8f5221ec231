import { isChinese } from '../companion/normalize-request'
import { simplified } from '../companion/simplified'
import { FOOTWEAR, garmentWishes, PIECE, SHOES, ZH_PIECE } from '../looks/garment-wishes'
import { MADE_UP, promptTags, ZH_MADE_UP } from '../looks/prompt-tags'
import { HUE, SHADE, ZH_COLOUR } from './clothes-words'
import { asksForUsual } from './usual-clothes'

/** So long after a piece was spoken of, "them" means it. */
const STANDS = 120_000 // ms

const THEIRS = '(?<!\\b(?:my|his|our|their) (?:[\\w-]+ )?)'
const HAIR = 'hair|blonde?|brunette|redhead|ginger'
const NAMED = new RegExp(
  `${THEIRS}\\b(?:${PIECE}|earrings|nails|${HAIR}|${MADE_UP})\\b|${ZH_PIECE}|耳环|头发|发色|${ZH_MADE_UP}`,
  'gi',
)
/** "Save it" and "I like it" are about all of her. */
const CHANGED = '(?<=\\b(?:make|turn|paint|dye|take|wipe|lose|remove|swap|change|can|could) )'
const IN_COLOUR = `(?= in (?:${HUE}|${SHADE}|a(?:nother)?\\b))`
/** "Put it on!", of what was spoken of, while "put it on again" is about what came off. */
const PUT = '(?<=\\b(?:put|try|pop) )'
const NEW = '(?= on\\b(?! again))'
const MANY = new RegExp(
  [
    `${CHANGED}(?:them|they|those|these)\\b(?! \\w+s\\b)`,
    `^(?:[\\w']+,? )?(?:those|these)(?= (?:are|look)\\b)|${PUT}(?:them|those|these)\\b${NEW}|\\b(?:them|those|these)\\b${IN_COLOUR}`,
  ].join('|'),
  'i',
)
const ONE = new RegExp(
  `${CHANGED}(?:it|that)\\b|${PUT}(?:it|that)\\b${NEW}|\\b(?:it|that|yours)\\b${IN_COLOUR}`,
  'i',
)

/** "White ones", of her shoes. */
const ONES = new RegExp(`(?<=\\b(?:${HUE}|${SHADE}) )ones\\b`, 'i')

/** "No, red", "a bit darker", "再深一点": of clothes she knows herself which she has changed last. */
const NO_CLOTHES = new RegExp(`${HAIR}|${MADE_UP}|头发|发色|${ZH_MADE_UP}`, 'i')
const BESIDE =
  "h+m+|oh|something|at all|back|to|like|more of|of|fine|wait|no|nah|lol|ok|now|then|and|but|or|maybe|actually|please|that's|it's|still|way|an?|bit|little|much|in|不|要|换成|变成|还是|再|更|一?点|色|的|吧|了"
const TOO = `(?:too|a bit) (?:much|strong|heavy|bold|dark|light|bright|${HUE})|太[浓淡深浅]`
const TINT = `${TOO}|(?:more )?(?:(?:${SHADE}) )?(?:${HUE})(?:ish)?|${SHADE}|none|less|more|softer|bolder|stronger|longer|shorter|${ZH_COLOUR}|[深浅亮暗长短浓淡]`
const TINTED = new RegExp(
  `^(?:(?:${BESIDE})[,， ]*)*?(?<tint>${TINT})(?:[,， ]*(?:${BESIDE}))*[.!?。！？]*$`,
  'i',
)
/** "That's loads, tone it down." */
const TONED_DOWN = /\b(?:tone|dial) (?:it|that|them) (?:down|back)\b/i
const goesOn = (line: string) => TINTED.test(line) || TONED_DOWN.test(line)
/** What somebody wants who finds it too much so. */
const opposite = (tint: string) => (/light|bright|[淡浅]/i.test(tint) ? 'darker' : 'lighter')

const OPENS = '^(?:(?:and|now|ok|okay|also|yes|great|then|same (?:for|with)),? )*'
/** "And the trousers", "the coat too": in the colour that was named just before. */
const ALSO = new RegExp(
  [
    `${OPENS}(?<worn>(?:the|your) (?:trousers|pants|jeans|top|shirt|shoes))[ .?!]*$`,
    `${OPENS}(?:(?:the|your|an?|some) )?(?<piece>${PIECE}) (?:too|as well|to match)[ .?!]*$`,
    `${OPENS}match (?:the|your) (?<match>${PIECE})[ .?!]*$`,
  ].join('|'),
  'i',
)
const COLOURS = new RegExp(`\\b${HUE}\\b`, 'gi')
/** "The dress, not the shoes", "I meant your hair": the colour named before was for that. */
const MEANT = new RegExp(
  [
    `\\b(?:(?:i|we|s?he|they) means?t?|i said) (?:the|your) (?<meant>${PIECE}|hair)[ .!]*$`,
    `(?:^(?:no,? )*|\\bmeans?t? )(?:the|your) (?<first>${PIECE}|hair),? (?:\\w+,? )?not (?:the|your) (?:${PIECE}|hair)(?:[ .!]|lol|haha|please)*$`,
    `^(?:no,? )*(?:the|your) (?<said>${PIECE}|hair),? i me(?:an|ant)[ .!]*$`,
  ].join('|'),
  'i',
)
const meantIn = (line: string) => (/\b(?:mean|not)/i.test(line) ? MEANT.exec(line) : null)
/** Who has spoken of her hair still means it with a mere colour some lines later, but not with "wear red". */
const HAIR_STANDS = 2 // lines
const WEARS = /\b(?:wear|put on|try on|outfit|clothes|something|dress(?:ed)?|in)\b/i
const HAIR_BACK = /\b(?:back|again)\b/i
const WAS = new RegExp(`\\b(?:it|they|that|those) (?:was|were) (${HUE}) (?:before|earlier)\\b`, 'i')
const IT_BACK = /\b(?:put|have|change|bring|turn|get) (?:it|that) back\b/i
/** "Keep the coat. Put the blue dress back under it": whoever hands on the half would have the coat taken off. */
const PUTS_BACK = /\b(?:back|again)\b/i
const KEEPS = new RegExp(`\\b(?:keep|leave) (?:the|your|that|those) (?:[\\w-]+ )?${PIECE}\\b`, 'i')
const WAS_RIGHT = new RegExp(
  `\\b(${HUE}) (?:ones? )?(?:was|were|is|are) (?:right|better|nicer|fine|good|best)\\b`,
  'i',
)
const TAKEN_OFF = /\b(?:off|lose|ditch|remove|bin|without)\b/i
const HER_COLOUR = /\b(?:your|ur) (?:own|natural|real) colou?r\b/i
const OWN_COLOUR = /\b(?:own|natural|old|usual|normal|real) (?:colou?r|one|self)\b/i
/** "We're off to the opera. Put something on for it." */
const DYED = /\bdye (?:it|that)\b/i
const DRESSES =
  /^(?:please |then |now )*(?:get (?:changed|dressed|ready)|dress (?:up|the part)|change(?=[ .!]*$)|(?:wear|put on) something|put something|show me what you(?:'d| would) wear)\b|^(?:换(?:身|个|件)?衣服|穿得?(?:好看|漂亮|隆重)一?点|打扮)/i
const FOR_IT = /\bfor (?:it|that|this|the occasion)\b/i

/** The piece of her clothes that the user spoke of last, whoever answered: "I like your shoes. Make them white". */
export class SpokenOf {
  private thing = ''
  private at = 0
  /** It was to come off: the next colour is for something else. */
  private isOff = false
  /** Lines since then, besides those that only name a colour. */
  private lines = 0
  private newest = ''
  private before = ''
  /** Named last, as long as the lines go on about it. */
  private colour = ''
  /** The last wish came to nothing: "purple" is then still about the hat that she hasn't got. */
  refused = false

  constructor(private readonly now: () => number) {}

  hear(heard: string): void {
    const line = simplified(heard)
    if (line !== this.newest) this.before = this.newest
    if (line !== this.newest && !goesOn(line)) this.lines++
    this.newest = line
    if (!ALSO.test(line) && !meantIn(line)) this.colour = line.match(COLOURS)?.at(-1) ?? ''
    const thing = line.match(NAMED)?.at(-1)?.toLowerCase()
    // "Make it blonde" goes on about her hair.
    if (!thing && ONE.test(line)) this.lines = 0
    if (!thing) return
    this.isOff = TAKEN_OFF.test(line)
    this.thing = /^(?:blond|brunette|redhead|ginger)/.test(thing) ? 'hair' : thing
    this.at = this.now()
    this.lines = 0
  }

  /** A line with what it means in the place of "them" or "it", where they are to change. */
  named(said: string): string {
    const line = simplified(said)
    const isPart = line !== this.newest && this.newest.includes(line)
    const [keeps] = (isPart && PUTS_BACK.test(line) && KEEPS.exec(this.newest.replace(line, ' '))) || []
    return keeps ? `${line.replace(/[ .!]+$/, '')}, ${keeps}` : this.meant(line)
  }

  private meant(line: string): string {
    const { thing, at, lines, before, colour } = this
    // Nobody dyes a shirt.
    if (DYED.test(line)) return line.replace(DYED, 'dye your hair')
    const { worn, match, piece = worn ?? match } = ALSO.exec(line)?.groups ?? {}
    if (piece && colour) return `make ${worn ?? `the ${piece}`} ${colour}`
    const {
      said: after,
      meant = after,
      first = meant,
    } = meantIn(this.newest.endsWith(line) ? this.newest : line)?.groups ?? {}
    if (first && colour) return `make your ${first} ${colour}`
    const isPlain = promptTags(line).tags.size === 0
    // "What do you normally wear? Put that on", of which only the wish is handed on.
    const isHalf = this.newest.endsWith(line) && line.search(NAMED) < 0
    if (isHalf && asksForUsual({ kind: 'look', prompt: this.newest })) return this.newest
    const [occasion] = isPlain ? promptTags(before).tags : []
    if (occasion && FOR_IT.test(line)) return line.replace(FOR_IT, `for ${occasion}`)
    // "The dog needs his walk in this rain, get changed": whoever hands on half of a line leaves out what for.
    if (isPlain && isHalf && DRESSES.test(line)) return this.newest
    // "No, they were white before."
    const [, was] = WAS.exec(line) ?? []
    if (was && thing && this.now() - at < STANDS) return `make your ${thing} ${was}`
    if (HER_COLOUR.test(line)) return 'put your hair back'
    if (!thing || this.now() - at > STANDS || line.search(NAMED) >= 0) return line
    const ofHair = thing === 'hair' && lines <= HAIR_STANDS && isPlain ? hairIn(line) : ''
    if (ofHair) return ofHair
    if (thing === 'hair' && lines <= HAIR_STANDS && IT_BACK.test(line)) return 'put your hair back'
    if (this.isOff && line.search(COLOURS) >= 0) return line
    // "Nah, gold was right", of her shoes.
    const [, right] = (isFootwear(thing) && WAS_RIGHT.exec(line)) || []
    if (right) return `make your ${thing} ${right}`
    const isAsked = lines === 0 && (this.refused || NO_CLOTHES.test(thing) || isFootwear(thing))
    if (isAsked && TONED_DOWN.test(line)) return `less ${thing}`
    const { tint } = (isAsked && TINTED.exec(line)?.groups) || {}
    if (tint && isChinese(thing)) return `${thing}${line}`
    if (tint && /^(?:too|a bit) /i.test(tint)) return `make your ${thing} ${opposite(tint)}`
    if (/^none$/i.test(tint ?? '')) return `no ${thing}`
    if (tint) return /^(?:less|more)$/i.test(tint) ? `${tint} ${thing}` : `make your ${thing} ${tint}`
    if (!/(?<!s)s$/.test(thing)) return line.replace(ONE, `the ${thing}`)
    return line.replace(MANY, `the ${thing}`).replace(ONES, thing)
  }
}

const isFootwear = (thing: string) =>
  SHOES.test(thing) || garmentWishes(thing).some(({ kind }) => FOOTWEAR.has(kind))

/** What a line that names no more than a colour wants of her hair; empty for any other. */
function hairIn(line: string): string {
  const colour = WEARS.test(line) ? '' : (line.match(COLOURS)?.at(-1) ?? '')
  if (OWN_COLOUR.test(line) || (colour && HAIR_BACK.test(line)))
    return `put the ${colour} hair back`.replace('  ', ' ')
  return colour && `make the hair ${colour}`
}
