import { isChinese } from '../companion/normalize-request'
import { oneOf } from '../companion/phrases'
import { PIECE } from '../looks/garment-wishes'
import { ordersHer } from './order-form'

/** A clause of what somebody says, with the words that hang on it. */
export interface SaidClause {
  readonly text: string
  /** Where in the line it stands. */
  readonly from: number
  readonly to: number
  /** It wants something of her; what doesn't is only told. */
  readonly asks: boolean
}

const DETERMINED = '(?:the|those|that|these|this|your|an?|my)\\b'
const AUXILIARY =
  "(?:am|is|are|was|were|have|has|had|do|does|did|can(?:not|'t)?|could|will|won't|would|shall|should|might|may|must|ought)(?:n't)?"
/** With these before it, no new clause begins: "what you wore", "the one I saved", "pretend I fell", "because it's late", "do I". */
const GOES_ON = oneOf(
  'pretend|imagine|suppose|what|which|who|whom|whose|how|where|when|why|whether|if|as|than|like|that|because|cause|cos|since|until|till|while|before|after|unless',
  "and|but|or|so|then|now|though|although|yet|well|oh|yes|no|ones?|all|first|next|also|maybe|thing|way|to|not|never|just|let|please|kindly|don't",
  AUXILIARY,
)
/** An order follows on none of these: "I'll sit down", "she has just come in", "he wouldn't even look at me", "a little wave". */
const NO_ORDER = oneOf(
  "[a-z]+'(?:s|ll|ve|d|m|re)|i|you|we|they|he|she|it|to|me|us|her|him|them|who",
  'also|always|really|even|ever|often|still|just|go|gonna|wanna|gotta',
  'an?|the|your|my|his|their|our|some|another|little|big|nice|quick|good|lovely',
)
const THINKS_ALOUD = '(?:no|ok|okay|wait|just|please|um+|uh+|er+m?|right|go on|actually|oh)'
/** Said on second thoughts, they need no more words: "no, wave". */
const MOVE =
  '(?:sit|stand|lie|kneel|dance|wave|smile|jump|bow|clap|nod|spin)(?= *(?:[.!?]|$)| (?:no|wait|actually|please|just|then)\\b)'
/** After a piece that is asked for it says which: "the dress you wore on Monday". */
const SUBJECT_AND_VERB = oneOf(
  // "Up we get" is one order.
  "(?!(?<=\\bup )we (?:get|go)\\b)(?:i|we|he|she|they)(?:'\\w+)? [a-z]",
  `(?:you|it|this|these|those|there|everyone|everybody|somebody|nobody) (?:(?:really|just|all|already|still|always|never) )?${AUXILIARY}\\b`,
  // "A dress that's warm" goes on.
  `(?=that(?:'s| ${AUXILIARY})\\b)(?<!\\b(?:something|anything|got|have|ones?|${PIECE}) )that`,
  "(?:you|it|there|what|who|here)'(?:s|re|ve|ll|d)\\b",
  '(?:it|that|this) (?:looks|looked|makes?|made|suits?|feels?|felt|goes|went)\\b',
  `you (?:look|looked|wore|seem|seemed|need|know)\\b`,
  `(?:my|his|her|their|our) [a-z-]+ (?:${AUXILIARY}|says?|said|thinks?|wants?|loves?|likes?|always|never|used|just)\\b`,
)
/** Nobody but her can be told or asked so. */
const ORDER = oneOf(
  "(?:can|could|would|will|won't|do|don't|have|are) (?:you|we)\\b(?! (?:don't|i|and|but)\\b)|(?:can|could|may|shall) i\\b|(?:is|are) there\\b",
  '(?:put|try|pop|slip|throw|kick|take|pull) (?:(?:it|that|them|those|the|your|an?|some|something|my|me)\\b|on\\b|off\\b)',
  '(?:wear|lose|remove|change|swap|switch|make|keep|leave|save|undo|find|give|show|get|turn|cross|raise|lift|bend|fold|hold|strike|do) (?:it|that|them|those|the|your|an?|some|something|me|us|into|to|back|up)\\b',
  "(?:sit|lie|stand|kneel|lean|come|step|go|get) (?:down|up|back|closer|still|straight|on|in|over|against)\\b|let(?:'s| me)\\b",
  '(?:sit|dance|wave|smile|clap|look|stay|do) (?:with|for|at|to|there|here|like|round|around)\\b|(?:blow|cheer) (?:me|us)\\b|stop (?:it|that)\\b',
  "(?:how|what) about\\b|please (?=[a-z])|(?:don't|didn't|can't) (?:want|need|like|think|mean)\\b",
)
const BEFORE = `(?<!\\b(?:${GOES_ON}),?)`
const JOINS =
  '(?:and|but|or|so|then|now|though|although|because|cause|cos|since|while|yet|only|well|actually)(?:,? (?:oh|well|then|now|please|just|actually|maybe|also|instead|dear|do))*'
/** Where one clause ends and the next begins. Speech has no marks, so that often only the words tell. */
const BETWEEN = new RegExp(
  [
    '[,;:.!?…]+ +| +[-–—]+ +',
    ` +(?=(?:but|because|although|though (?=[a-z])|whereas)\\b)`,
    ` +(?=(?:maybe|perhaps) (?!(?:i|he|she|they|we|it|you|not)\\b))| +(?=(?:just|only) ${DETERMINED})|(?<!\\b(?:${AUXILIARY}|but|and|or|so)) +(?=not (?:with|in) ${DETERMINED})`,
    ` +(?=${JOINS} (?:${oneOf(SUBJECT_AND_VERB, ORDER)}))`,
    "(?<!\\b(?:as|even)) +(?=if (?:there|it|that|you|i)\\b)|(?<!\\b(?:and|but|so|or|what|if|as)) +(?=i(?: should|'d| would) (?:(?:so|really|much|rather) )*(?:like|love|prefer|say)\\b)",
    // "Save that dress, will you?"
    "(?<=\\b(?:will|would|can|could) you) +(?=(?:don't|i|it|and|but)\\b)",
    `${BEFORE} +(?=${SUBJECT_AND_VERB})`,
    // "I don't need a lunge just sit down", "actually no lie down": whoever thinks aloud corrects himself on the way.
    `(?<!\\b(?:${NO_ORDER}|${AUXILIARY}|and|but|or|so)) +(?=(?:${THINKS_ALOUD} )+(?:${ORDER}|${MOVE}))`,
    // "Stop that stand up", "my back is killing me sit down": what was done to something is over.
    `(?<=\\b(?:stop|do|did|like|mean|meant|want|undo|say|said|know|[a-z]+ing|[a-z]+n't) (?:that|it|me|them|him|her)) +(?=${ORDER})`,
    `${BEFORE}(?<!\\b${NO_ORDER}) +(?=${ORDER})`,
  ].join('|'),
  'gi',
)

const OPENERS =
  'oh|ah|ooh|aw|ew+|ugh|well|but|and|so|ok|okay|no|nah|yes|yeah|hm+|um+|uh+|u+f+|phew|er+|ha|haha|lol|dear|love|just|maybe|perhaps|definitely|please|now|then|right|there|good|great|lovely|perfect|fair enough|not bad|blimey|thanks|thank you|only'
const OPENS = `^(?:(?:${OPENERS})\\b[ ,]*)*`
/** "Ha, right": it opens a line, and wants nothing. */
const ONLY_OPENS = new RegExp(`${OPENS}(?:not (?!${DETERMINED}).*)?$`, 'i')
/** Wishes that are no orders. "Not with those shoes" and "those have to go" want others. */
const WISHES = new RegExp(
  [
    `^(?:some|any)thing (?:\\w+er|more|less|else|different)\\b|${OPENS}not (?:with|in) [a-z]+s\\b`,
    '^without(?: (?:it|that|them))?[ .!]*$',
    `${OPENS}not (?:(?:with|in|over|under) )?${DETERMINED}`,
    "\\b(?:i|we)(?: should|'d| would) (?:(?:so|really|much|rather) )*(?:like|love|prefer)\\b",
    "\\byou (?:can't|cannot|can not|shouldn't|mustn't|don't want to) (?:possibly |really )?(?:wear|go out in|keep)\\b",
    '\\bi wonder (?:if|whether) you\\b|^(?:so |and |then )?(?!my\\b)(?:[\\w-]+ ){1,4}(?:please|pls)\\b|^(?:maybe|perhaps) (?!(?:i|he|she|they|we|it|you|not)\\b)',
    '\\bwhat (?:else |other )?(?:[a-z]+ )?(?:have you got|do you have|can you wear|would you wear)\\b',
    '\\b(?:has|have|need|needs|got) to (?:go|come off|be)\\b',
    '\\b(?:ought to|should|could|might) (?:be in|wear|have on|put on)\\b',
    `\\b(?:i|we) (?:should say|think|reckon|say|vote)\\b.*\\bwould (?:be|look|go|suit)\\b`,
  ].join('|'),
  'i',
)
const VERB = new RegExp(
  `^(?:that|this|it) \\w+[^s]s\\b|\\b(?:${AUXILIARY}|i|we|he|she|they|[a-z]+'(?:s|re|ve|ll|d|m)|says?|said|makes?|made|looks?|looked|thinks?|thought|wore|wears|loves|loved|likes|liked|feels?|felt|goes|went|got|gets|took|came|bought|told)\\b`,
  'i',
)
/** "You must be tired" is no advice. */
const DEDUCES = /^(?:[\w']+ ){0,3}you must (?:be|have)\b/i
const CONDITION = /^if\b/i
/** "I'll go and lie down", "he came in and sat down": the same does both. */
const ALSO = /^(?:and|or) (?!(?:now|please|can|could|would|will|may|how|what|have|is|are|i|we|you)\b)/i
const BY_SOMEBODY = /\b(?:i|we|he|she|they|to)\b/i
/** "The dress you wore yesterday" says which: it is no clause of its own. */
const SAYS_WHICH =
  /^(?:i|you|we|she)(?:'ve|'d)? (?!.*\b(?:it|that|them|those|you|me|one)\b)(?:[\w']+ ?){1,4}$/i
const NAMED = new RegExp(`\\b(?:the|that|those) (?:[\\w-]+ ){0,2}${PIECE}$`, 'i')

/**
 * What somebody says, clause by clause: where there are marks, and, as nobody speaks any, before a conjunction, a new
 * subject with its verb, or an order. What has no verb of its own hangs on the clause before it: "navy for preference".
 */
export function clausesSaid(typed: string): readonly SaidClause[] {
  const line = plain(typed)
  if (isChinese(line)) return [{ text: line, from: 0, to: line.length, asks: true }]
  const clauses: SaidClause[] = []
  let start = 0
  const end = (to: number, next: number) => {
    const said = line.slice(start, to)
    const text = said.trim()
    const from = start + said.indexOf(text)
    start = next
    // "Colour? No, take them off": she hears her own word again.
    const isEcho = /^\?/.test(line.slice(to)) && text.split(' ').length <= ECHO
    const last = clauses.at(-1)
    // "Red on red is too much. A black coat."
    const isNew =
      last !== undefined && /[.!]/.test(line.slice(last.to, from)) && NEW_THING.test(text) && !VERB.test(text)
    // "Camel and red, that's very autumnal" is only remarked on.
    if (last && REMARKS.test(text) && line[last.to] === ',' && !isWish(last.text))
      clauses[clauses.length - 1] = { ...last, asks: false }
    if (text)
      clauses.push({ text, from, to: from + text.length, asks: !isEcho && (isNew || asksIn(text, clauses)) })
  }
  for (const { 0: mark, index } of line.matchAll(BETWEEN)) end(index, index + mark.length)
  end(line.length, line.length)
  return clauses
}

/** Phones type curly apostrophes. */
const plain = (line: string) => line.replace(/[‘’]/g, "'")

const ECHO = 2 // words
const NEW_THING = /^(?:an?|the|some|your) /i
const REMARKS = /^(?:that|it|this|those|they)(?:'s|'re| is| are| looks?) (?!the (?:one|look)\b)/i
/** "Oh, with brown boots no." */
const DENIED = / (?:no|nope|nah)$/i
const isWish = (text: string) => ordersHer(text) || WISHES.test(text)

function asksIn(text: string, before: readonly SaidClause[]): boolean {
  if (DEDUCES.test(text) || DENIED.test(text)) return false
  const last = before.at(-1)
  if (last && !last.asks && ALSO.test(text) && BY_SOMEBODY.test(last.text)) return false
  if (isWish(text)) return true
  const owner = before.findLast((one) => one.asks || (VERB.test(one.text) && !CONDITION.test(one.text)))
  if (SAYS_WHICH.test(text) && owner && NAMED.test(owner.text)) return owner.asks
  return !VERB.test(text) && !ONLY_OPENS.test(text) && (owner?.asks ?? true)
}

/**
 * What a line asks of her, in its own words, without what is only told around it: "I'm off to bed, my feet hurt, put a
 * coat on" asks "put a coat on". The whole line where nothing in it has the form of an order or a wish, or only "do
 * that": then the rest tells what is meant.
 */
export function askedIn(typed: string): string {
  const line = plain(typed)
  const clauses = clausesSaid(line)
  const asked = clauses.filter(({ asks }) => asks)
  if (asked.length === 0 || asked.every(({ text }) => ONLY_REFERS.test(text))) return line
  return clauses.reduce((text, clause, i) => {
    if (!clause.asks) return text
    const before = clauses[i - 1]
    if (!text) return clause.text
    if (!before?.asks) return `${text}, ${clause.text}`
    // Whoever reads on hears where a new order begins.
    const isNext = line.slice(before.to, clause.from) === ' ' && STARTS.test(clause.text)
    return `${text}${isNext ? ', ' : line.slice(before.to, clause.from)}${clause.text}`
  }, '')
}
const STARTS = new RegExp(`^(?:${ORDER})`, 'i')

/** A line with a mark wherever a clause ends: speech has none. */
export function withMarks(line: string): string {
  const clauses = clausesSaid(line)
  return clauses
    .map(({ text, to }, i) => {
      const between = line.slice(to, clauses[i + 1]?.from)
      return text + (i + 1 < clauses.length && !between.trim() ? ', ' : between)
    })
    .join('')
}

const ONLY_REFERS =
  /\b(?:do|try) (?:that|it|this|the same|so)\b(?: for me)?(?: (?:please|now|then|too|dear))*[ .!?]*$/i
