import { oneOf } from '../companion/phrases'
import { asNouns, besideClothes, FOOTWEAR, garmentWishes, PIECE, SHOES } from '../looks/garment-wishes'
import { MADE_UP } from '../looks/prompt-tags'
import { HUE, SHADE } from './clothes-words'
import { LOOKISH } from './plan-phrases'
import { askedIn, clausesSaid } from './said-clauses'
import { wishesIn } from './unfinished'

const HERS = '(?<!\\b(?:my|his|our|their|her) (?:[\\w-]+ )?)'
const NAMED = new RegExp(`${HERS}\\b${oneOf(PIECE, 'earrings|hair', MADE_UP)}\\b`, 'gi')
/** Of one piece, or of a pair. */
const ONE = /\b(?:(?<of>it|that)|one)\b(?! (?:is|was|would|for)\b)/i
const PAIR = /\b(?:(?<of>them|those|these|they)|ones)\b(?! (?:are|were|would)\b)/i
const isPair = (piece: string) => /(?<!s)s$/i.test(piece)
const SHOWN = new RegExp(`\\b(?:your|that|those|this|these) (?:[\\w-]+ ){0,3}${PIECE}\\b`, 'i')
const COLOUR = new RegExp(`\\b${oneOf(HUE, SHADE)}\\b`, 'i')
const COLOURS = new RegExp(COLOUR, 'gi')
/** "Pink, or no, blue": the last counts. */
const CORRECTED = new RegExp(
  `\\b(?:${HUE})(?:,? (?:or|um+|uh+|wait|actually|no|make it))*,? no,? (?=(?:${oneOf(HUE, SHADE)})\\b)`,
  'gi',
)
/** "Have you not got a skirt?" wants one. */
const NOT_GOT = /\b(?:have you not|haven't you) got\b|\b(?:do you not|don't you) have\b/i
const WONDERS = /\bi wonder (?:if|whether) you (?:have|had|'ve got)\b/i
const PREFERABLY =
  / (?:for preference|ideally|preferably|if (?:possible|you(?: have|'ve got) (?:one|any|them|it)))\b/i
/** Said of what is worn over the rest, it names no top. */
const TO_SLIP_ON = / you (?:could|can) (?:slip|pop|put|throw) on(?: over (?:the top|it|that))?\b/i
/** "Where have your earrings gone?" */
const GONE = new RegExp(
  `\\bwhere(?:'ve|'s|'d| have| are| is| did) ((?:your|the|those) (?:${PIECE}|earrings))(?: (?:gone|go))?\\b`,
  'i',
)
/** As people write and speak, by what is meant. */
const SPELT: readonly (readonly [RegExp, string])[] = [
  [/\b(?:ur|yer)\b/gi, 'your'],
  [/\b(?:summat|summink|sumthing|smth)\b/gi, 'something'],
  [/\bowt\b/gi, 'anything'],
  [/\bnot (?:quite|nearly|really) (?=(?:so|as|that)\b)/gi, 'not '],
  [/\b(?:don't|do not) (?:much |really )?care for\b/gi, "don't like"],
  [/\b(that|what|there|here|he|she|who)s\b(?= )/gi, "$1's"],
  [/,? (?:if you please|if you (?:don't|wouldn't) mind|if you would)\b/gi, ''],
  // Of a colour nobody needs to hear that it is "a nice one".
  [new RegExp(`\\b(?:nice|lovely|pretty|proper|good) (?=(?:${HUE})\\b(?! \\w))`, 'gi'), ''],
  // "My husband prefers you in blue", which is no "dress in blue".
  [
    new RegExp(
      `\\b(?:[\\w']+ ){0,4}(?:likes?|loves?|prefers?|see|want|picture|imagine) you in (?=(?:${HUE})\\b)`,
      'gi',
    ),
    'in ',
  ],
  [/\b(?:what|how about) if you wore\b/gi, 'wear'],
  [
    new RegExp(
      `^(?:i (?:think|reckon) |maybe )?(${HUE})(?:'ll| would| might| could| will) \\w+\\b[^,.;!?]*`,
      'gi',
    ),
    'in $1',
  ],
  // "A hat would be sensible", "some boots wouldn't go amiss".
  [
    new RegExp(`\\b((?:an?|some) (?:[\\w-]+ )?${PIECE}) (?:would|wouldn't|might|could)\\b[^,.;!?]*`, 'gi'),
    'put on $1',
  ],
]
const TO_THAT = /\bback to (?:that|it|those|them)\b(?! \w+)|\b(?:put|bring) (?:it|that|them) back(?! on)\b/i
/** "Black at a wedding, are you mad, try dark green": what was said of a colour before is no wish for it. */
const RATHER = new RegExp(
  `^.*\\b(?:${HUE})\\b.*?\\b(?=(?:try|how about|what about|make it|go for|i said|i meant?)\\b(?!.*\\b${PIECE}\\b).*\\b(?:${HUE})\\b)`,
  'i',
)
const OF_THAT_KIND = /\bsomething (?:(flat\w*|low\w*)|\w+er|more \w+|less \w+|else|different)(?=[ .!]*$)/i
const isFootwear = (piece: string) =>
  SHOES.test(piece) || garmentWishes(piece).some(({ kind }) => FOOTWEAR.has(kind))
/** What is told then is the scene: "play somebody rich, you've just inherited it all". */
const ACTS =
  /\b(?:pretend|imagine|act (?:it|out|like|as)|(?:play|act) (?:me |us )?(?:an?|the|somebody|someone) (?!\w* ?(?:song|game|video|film))|an? scene)\b/i
/** "No no off, I said off": all before it was said in vain. */
const SAID = /^.*\bi said (?=(?:\w+ ){0,2}off\W*$)/i
const SEES = /\b(?:see|try|have|put) (?:it|that|one|them|those) on (?:you|her)\b/i
const COLOURED = new RegExp(`\\b(${HUE}) (${PIECE}|hair)\\b`, 'i')
const DRESSES = /\b(?:something|anything|dress|ready)\b/i

/**
 * A line as what it asks of her, for whoever reads it as a wish. What is told around that only says what is meant: the
 * piece that a colour is for, and the party or the cold that she is to dress for.
 */
export function wishIn(text: string): string {
  const said = withoutPurpose(text)
  const isOfSeveral = (said.match(COLOURS)?.length ?? 0) > 1
  const [before = ''] = (isOfSeveral && RATHER.exec(said)) || []
  const line = SPELT.reduce(
    (text, [spelt, meant]) => text.replace(spelt, meant),
    before.search(NAMED) < 0 ? said.slice(before.length) : said,
  )
    .replace(CORRECTED, '')
    .replace(SAID, '')
    .replace(GONE, 'put $1 back on')
    .replace(NOT_GOT, 'have you got')
    .replace(WONDERS, 'could you wear')
    .replace(TO_SLIP_ON, '')
    .replace(PREFERABLY, '')
  const asked = askedIn(line)
  if (ACTS.test(asked)) return line
  if (asked === line || asNouns(asked).search(NAMED) >= 0) return asked
  const told = clausesSaid(line).filter(({ asks }) => !asks)
  const around = told.map(({ text }) => asNouns(text)).join(', ')
  const pieces = around.match(NAMED) ?? []
  // "I liked the navy more, go back to that."
  if (TO_THAT.test(asked) && (pieces.length > 0 || COLOUR.test(around))) return line
  // "I always wanted auburn hair, may I see it on you?"
  const [, colour, piece] = SEES.test(asked) ? (COLOURED.exec(around) ?? []) : []
  if (colour && piece && !COLOUR.test(asked)) return `make your ${piece} ${colour}`
  if (COLOUR.test(asked)) {
    const one = pieces.findLast((piece) => (isPair(piece) ? PAIR : ONE).test(asked))
    if (one)
      return asked.replace(isPair(one) ? PAIR : ONE, (...found) => (found.at(-1).of ? `the ${one}` : one))
    const isShown = SHOWN.test(around) && !ONE.test(asked) && !PAIR.test(asked)
    return isShown ? asked.replace(COLOUR, `$& ${pieces.at(-1)}`) : asked
  }
  // "Those shoes'll kill you, something flatter."
  const shoes = pieces.findLast(isFootwear)
  if (shoes && OF_THAT_KIND.test(asked))
    return asked.replace(OF_THAT_KIND, (_, flat) => (flat ? 'flats' : 'different shoes'))
  if (wishesIn(asked).size > 0 || !(LOOKISH.test(asked) || DRESSES.test(asked))) return asked
  if (pieces.length === 0 && !COLOUR.test(around)) return line
  const occasions = told
    .map(({ text }) => besideClothes(text).replace(COLOURS, ' '))
    .filter((text) => wishesIn(text).size > 0)
  return [...occasions, asked].join(', ')
}

/** "The jeans in black, so the muck doesn't show": what for is no part of the wish. */
const PURPOSE =
  /,? so (?:that )?(?:the|it|they|i|we|my|your|he|she|nobody|everyone|people) (?!should|must|need|want|guess|think).*$/i
function withoutPurpose(text: string): string {
  const wish = text.replace(PURPOSE, '')
  return clausesSaid(wish).some(({ asks, text }) => asks && (COLOUR.test(text) || text.search(NAMED) >= 0))
    ? wish
    : text
}
