import { oneOf } from '../companion/phrases'
import { PIECE } from '../looks/garment-wishes'
import { COLOUR, GARMENT, ZH_COLOUR } from './clothes-words'

/** What asks nothing of her although it names clothes and poses: praise, stories, and questions about her ways. */

const SHOWN = oneOf(GARMENT, 'poses?|shoes|earrings|hair(?:style|do|cut)?|make-?up')
const LOVELY = [
  '(?:(?:so|such|really|very|super|truly) )*',
  '(?:nice|beautiful|pretty|cute|lovely|great|gorgeous|amazing|awesome|stunning)',
].join('')
const LOVELY_THING = `${LOVELY} (?:[\\w-]+ ){0,2}${SHOWN}`

/** "Cute dress", "that's a pretty dress", but not "a cute dress": whoever says that wants one. */
const PRAISE = oneOf(
  `(?:(?:(?:that|this|it)(?:'s| is| was)|what|such|you(?:'ve| have)(?: got)?|you(?:'re| are) wearing) an? )?${LOVELY_THING}`,
  'i (?:(?:really|just|do) )?(?:like|love|adore|hate) (?:your|that|this)|(?:love|like) your',
  `what an? (?:[\\w-]+ ){0,2}(?:${SHOWN}|way)|${COLOUR} is ${LOVELY}`,
  `(?:your|that|this|the) (?:[\\w-]+ ){0,2}${SHOWN} (?:(?:is|are|was) ${LOVELY}|looks? ${LOVELY}|suits you)`,
)

const TIME = '(?:yesterday|last \\w+|once|at \\w+|in (?:(?:the|that|my|a) )?\\w+|(?:this|that|every) \\w+),? '
const SOMEBODY = oneOf(
  'he|she|they|we|every(?:one|body)|some(?:one|body)|nobody|people|mom|mum|dad|grandma|grandpa|there',
  `(?:my|our|his|her|their|some|an?|the) (?!(?:[\\w-]+ ){0,3}${oneOf(SHOWN, 'ones?')}\\b)[\\w-]+(?: (?!to )[\\w-]+){0,2}?`,
)
/** "I wanted to see you dance" is a wish, and "I got you a dress" brings one. */
const DID =
  '(?:lost|won|met|saw|found|bought|broke|fell|felt|left|gave|took|made|came|spent|ran|slept|cried|hurt|threw|tried on|got(?! (?:you|to|any|an?)\\b)|(?!need\\b|(?:want|need|ask|hop|wish|lik|lov)ed)\\w+ed)'
const ACTS = oneOf(
  DID,
  "is|are|was|were|has|had|have|does|did|can|could|will|would|used|keeps?|kept|gets?|got|goes|went|'s",
  // "My friend wants you to dance" asks her.
  'says?|said|tells?|told|thinks?|thought|(?:asks?|wants?|likes?|loves?|makes?|made|lets?|taught)(?! (?:to see )?you\\b)',
  'wears?|wore|puts?|sits?|sat|stands?|stood|lies|lay|kneels?|knelt|dances?|jumps?|waves?|dresses',
)
/** "I want the blue one" asks for it, and so may whatever has a "you" in it: "I think you should sit down". */
const WISHES = oneOf(
  "(?:'d|'ll (?:take|have)| would| need| wanna| wish| hope| mean| meant| said| say| think| vote| choose| pick| take)\\b",
  // "I want to lie down" doesn't.
  ' (?:want|prefer|like|love)d?\\b(?! (?:\\w+ing|to)\\b)',
)
const I_DO = oneOf(
  `(?:i|we)(?:'m| am|(?:'ve| have|'d| had) been| was| were|(?: just)? ${DID})`,
  `(?:i|we)\\b(?!(?: (?:really|just|still|also|do|did))?${WISHES})(?!.*\\byou(?:r|rself)?\\b).+`,
)
/** Nobody's deeds, by whoever leaves himself out: "had to kneel in the mud", "sat in traffic", "imagine wearing a coat". */
const UNTOLD_BY = oneOf(
  "(?:had|have|got|need|gotta|going|used|trying|about) to|can't|couldn't|been|sat|stood|knelt|fell|went|wore|woke|spent|ended up",
  '[a-z]{2,}ed (?:the|an?|my|our|his|her|their|in|on|at|to|up|out|all|with|it|him|them|me|into|over|by)',
  "[a-z]{2,}ing\\b.* (?:is|was|are|makes?|made|hurts?|kills?|feels?|isn't|sucks?)",
  '(?:imagine|remember(?! (?:this|that) (?:one|look|outfit)\\b)|turns out|apparently|guess|thinking of)(?!.*\\byou(?:r|rself)?\\b)',
)
/** Whoever tells of an errand leaves himself out, and his things are no things of hers. */
const ERRAND = '(?:just )?(?:bought|lost|found|broke|spilled|tried on|ran into)\\b'
const HIS_OWN = `my (?:[\\w-]+ ){0,3}${SHOWN} (?:is|are|was|were|has|have|${DID})`
const WEATHER = "it(?:'s| is| was) .*\\b(?:today|outside|out there|in here|tonight|than)"
/** "My sister wore a red dress", "last night we sat by the lake". */
const YOU_DID =
  "you(?:'re| are| were) wearing|you (?:(?:just|already|really) )?(?:changed|took|wore|kept|forgot|were|looked)"
const STORY = oneOf(
  `(?:${TIME})?(?:${SOMEBODY} ?${ACTS}|${I_DO})`,
  ...[UNTOLD_BY, ERRAND, HIS_OWN, WEATHER, YOU_DID],
)

const PERSON =
  '[男女老小好前]?(?:妈妈?|爸爸?|妹妹?|姐姐?|哥哥?|弟弟?|奶奶|爷爷|朋友|同事|老板|老师|同学|孩子|老公|老婆|邻居|狗|猫)'
const CHINESE = oneOf(
  '你的.{0,8}(?:好看|漂亮|不错)',
  `(?:昨天|上次|以前|小时候)?(?:我?的?${PERSON}|他们?|她们?|大家|别人|有个?人)`,
  '(?:昨天|小时候|我(?:昨天|以前|每天|经常|正?在))',
)
const TALK = new RegExp(`^(?:${oneOf(PRAISE, STORY)}\\b|${CHINESE})`, 'i')

const EXCLAMATION = '(?:(?:wow|oh|ooh+|aw+|omg|yes|yeah|ha(?:ha)+|thanks|thank you|哇)[,!.，！]* *)*'
const ORDERS =
  '(?:put|wear|get (?:changed|dressed|ready|up)|change into|sit|lie|stand|kneel|dance|wave|take|show|give|strike|pose|come|turn)'
/** The first of what is said, up to a mark or to words that begin an order. Recognisers write few marks. */
const CLAUSE = new RegExp(
  `^${EXCLAMATION}(.+?)(?:[,.!?;，。！？；]+ *|$| (?=(?:but|now|then|please|(?:can|could|would|will) you)\\b)| so (?=${ORDERS}\\b))`,
  'i',
)
/** "I'm so bored dance for me", "it's cold in here put on a coat". "I'm going to dance" asks nothing. */
const WHY = new RegExp(
  [
    "^(?:(?:i'm|i am|we're|it's) (?:(?:so|really|very|too|a bit|getting) )*(?!not |just |about |gonna |always |still )\\w+(?<!(?<!freez|boil)ing|ly)",
    "|(?:my|our) \\w+(?:'s| is| are) (?:here|coming|watching)(?: over| round)?)",
    `(?: in here| outside| today| tonight| here| out there)? (?=${ORDERS}\\b(?!ing))`,
  ].join(''),
  'i',
)

/** What a sentence goes on with after such talk; empty when it is nothing else. */
export function afterTalk(sentence: string): string {
  const order = sentence.replace(WHY, '')
  if (order !== sentence) return order
  const [whole, clause] = CLAUSE.exec(sentence) ?? []
  if (!whole || !TALK.test(clause)) return sentence
  const rest = afterTalk(sentence.slice(whole.length).replace(/^but /i, ''))
  // "My mum has bought me a coat, a blue one" is still about hers.
  return MERE_COLOUR.test(rest) && TOLD.test(clause) ? '' : rest
}
const TOLD = new RegExp(`^(?:${STORY}\\b|${CHINESE})`, 'i')
const MERE_COLOUR = new RegExp(
  `^(?:(?:an?|the|in) )?${COLOUR}(?: ones?)?[ .!]*$|^${ZH_COLOUR}色?的?[。！]?$`,
  'i',
)

const WAYS = [
  // She is invited by "do you want to sit down", "do you mind sitting down", "do you know how to dance".
  '(?:do|did) you (?!want|wanna|mind|know how|think you c|feel like|have (?:it|that|them|any|some|another))',
  '(?:would|could|can) you (?:ever|rather|still|normally|usually|be (?!an?\\b))|(?:would|could) you\\b.* if ',
  // "Is there something warmer", "does it come in blue".
  '(?:is|are) (?!there\\b)|does (?!it come\\b)|(?:did|was|were|has|have) (?:you(?! got\\b)|it|he|she|they|we|i)\\b',
  '(?:what|how)(?! (?:about|if)\\b).*\\b(?:do|does|did|is|are|was) |(?:who|why(?! (?:not|don)))\\b',
  "what(?:'?s| is| are) (?:the )?(?:best|right|usual|proper)\\b",
  'when (?:do|did|does|is|are|was) |where |what (?:should|could|can) (?:i|we) ',
  "(?:would|does|do|did|will|could) (?!you\\b)[\\w' -]+ (?:suit|fit|look (?:good|nice) on) you",
].join('|')
const ZH_WAYS =
  '你(?:喜欢|平时|经常|常常|总是|一般|有没有|以前|每天|会不会(?![跳唱做摆])|为什么|什么时候|觉得)'
/** "Do you ever jump for joy", also without a question mark: nobody says one. */
const QUESTION = new RegExp(`^(?:(?:and|so|but|hey|ok|okay|well),? )*(?:${WAYS})|^${ZH_WAYS}`, 'i')

const WORDS = "(?:(?!(?:put|try|change|to)\\b)[\\w'-]+ )*"
const HAS_ON = [
  `(?:(?:what|which) ${WORDS})?(?:have you (?:got )?|do you have )${WORDS}on`,
  `(?:(?:what|which|why|whose) ${WORDS})?are you ${WORDS}wearing(?: ${WORDS}[\\w-]+)?`,
  `(?:tell me )?(?:what|which) ${WORDS}(?:you(?:'re| are) wearing|you(?:'ve| have) got on)`,
  // "Show me your dresses" wants to see others.
  `(?:show me|(?:let me|can i) see) (?:your|those) (?:new )?(?:${PIECE}|earrings)`,
  `what (?:colou?r|kind|sort|size) ${WORDS}(?:is|are) (?:your|that|this|those|these)(?: ${WORDS}[\\w-]+)?`,
].join('|')
const NOW =
  '(?: (?:today|tonight|(?:right )?now|at the moment|there|your feet|under(?:neath)?(?: [\\w ]+)?))?'
/** "What shoes have you got on", and nothing after it: "have you got something to put on" asks for clothes. */
const WORN = new RegExp(
  `^(?:(?:and|so|but|hey|oh|ok|okay|well|wow),? )*(?:${HAS_ON})${NOW}[ ?.!]*$|^(?:今天|现在)?你[^，。？穿]*穿(?:的是?|着|了)(?:什么|啥|哪)[^，。？]*[？?。]?$`,
  'i',
)

/** Whether a sentence only asks what she has on. */
export const asksWhatSheWears = (sentence: string): boolean => WORN.test(sentence)

/** Whether a sentence asks about her, where an order would ask something of her. */
export const asksAboutHer = (sentence: string): boolean =>
  QUESTION.test(sentence) || asksWhatSheWears(sentence)

/** Whether a line is nothing but talk: praise, a story, a question about her, or a word that asks back. */
export const isTalk = (sentence: string): boolean =>
  asksAboutHer(sentence) || afterTalk(sentence) === '' || /^[\w']+\?$/.test(sentence)
