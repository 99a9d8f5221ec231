import { HUE } from '../../src/body/clothes-words'

/** What leads into a clause and wants nothing. */
const OPENS =
  '^(?:(?:and|but|so|because|though|then|maybe|oh|ooh|och|ah|aw+|aye|well|yes|yeah|no|now|there|ok|okay|right|ha(?:ha)*|lol|wow|see|never mind|no bother|not to worry)[,.!]* )*'
/** What a remark may be about: her, what she did, what she wears, a colour. */
const SUBJECT = `(?:it|that|this|they|those|these|you|everything|${HUE}|(?:the|your|them|this|these|those|that) (?:\\w+ )?\\w+)`
const PRAISE = [
  'nice|lovely|beautiful|gorgeous|pretty|cute|stunning|great|good|perfect|amazing|wonderful|excellent|brilliant|splendid',
  'handsome|fabulous|smart|stylish|elegant|cool|charming|acceptable|correct|classy|chic|smashing|fab|spot on',
].join('|')
const TELLS = new RegExp(
  [
    `${OPENS}(?:`,
    [
      `${SUBJECT}(?:['’](?:s|re|ve)| is| are| was| were| looks?| looked| suits?| suited| feels?| felt| never| always| takes| makes| goes| reminds) \\w`,
      '(?:i (?:really |just |do |so )*)?(?:love|like|loving) (?:it|that|this|the|your|those|how)\\b',
      `(?:(?:so|very|really|quite|such an?|what an?|how) )*(?:${PRAISE})\\b(?: [\\w-]+)?(?=\\W*$)`,
      // "Nicer shoes" are asked for.
      'better(?=\\W*$)|(?:(?:so )?much|way|far|loads) (?:better|nicer|comfier|lovelier|smarter|prettier)(?=\\W*$)',
    ].join('|'),
    ')[^,;.!?]*[.! ]*$',
  ].join(''),
  'i',
)
/** With one of these it asks for something all the same: "that's too long", "the red looked better". */
const ASKS = new RegExp(
  [
    '\\b(?:(?:was|were|looked|suited)\\b.*\\b(?:better|nicer|more|best)',
    "please|pls|then|instead|too|not|but|ones?|off|lot|\\w+n['’]?t|less|enough|again|other|another|wrong|same|rather|prefer",
    'before|earlier|previous|original|first|second|third|last|should|could|would|can|needs?|want|put|wear|try|make|give',
    'change|take|show|let|go|do|bit|back|keep|stay|stop|what|who|where)\\b',
  ].join('|'),
  'i',
)
const QUESTION = '(?:what|which|who|where|when|why|how|is|are|do|does|did)'
const WISHES = new RegExp(`^(?!${QUESTION}\\b)(?:[\\w'’-]+ ){1,5}(?:then|please|pls|instead)\\W*$`, 'i')

const I_DO =
  "(?:i|we)(?:['’](?:ll|m|ve)| (?:will|am|was|were|have|had|should|might|used|teach|went|got|did|do))\\b"
const THEY_DO =
  '(?:he|she|they|(?:my|his|her|our|their) (?:\\w+ )?\\w+) (?!wants?|says?|and|would|needs|asks|likes|wonders)(?:\\w+s|\\w+ed|will|can|has|had|is|was|did|were)\\b'
const OF_HER =
  "you|u|your|ur|see|(?<=(?:i|we|would|['’]d) )like|love|want|look|hear|take|pick|go|need|rather|prefer|say|have|votes?"
const REST = `(?!.*\\b(?:${OF_HER})\\b)[^,.;!?]*$`
const MINE = new RegExp(`${OPENS}${I_DO}${REST}`, 'i')
const OTHERS = new RegExp(`${OPENS}${THEY_DO}${REST}`, 'i')

/** Whether a clause tells what the user does or did: "I was hanging up the washing". */
export const isOfUser = (clause: string): boolean => MINE.test(clause)

/** "I'd wear that in a heartbeat". */
const THEIR_CLOTHES =
  /\b(?:i|we|he|she|they)(?:['’](?:d|ll|m|ve|s|re))?(?: \w+)? (?:wear|wore|wearing|worn)\b(?!.*\b(?:you|your|u|ur|yourself)\b)[^,.;!?]*$/i

/** Whether a clause tells what somebody else does or wears, and nothing of her: "my boss dances exactly like that". */
export const isOfOthers = (clause: string): boolean => OTHERS.test(clause) || THEIR_CLOTHES.test(clause)

/** Whether she is to leave what she is about to do: "no wait, don't". */
export const forbids = (clause: string): boolean => /\b(?:don['’]?t|do not)\W*$/i.test(clause)

/** "Is that all you've got?" wants more. */
const WONDERS =
  /^(?:and |so |oh |wait )?(?:is|are) (?:that|this|it|those|these|they) (?!it\b|all\b|everything|the lot|your\b)[^,.;!?]*\?*$/i

/**
 * Whether a clause says how something is, or wonders, and wants no more: "that's more like it", "nice earrings", "navy never
 * dates", "are those new".
 */
export const isRemark = (clause: string): boolean =>
  (TELLS.test(clause) && !ASKS.test(clause)) || WONDERS.test(clause)

/** Whether a clause only leads over to the next: "and now, before I go, …". */
export const leadsOver = (clause: string): boolean =>
  /^(?:(?:and|so|but|well|ok|okay|now|then|right|anyway|listen)\b[ ,]*)+$/i.test(clause)

/** Whether a few words end as wishes do: "the black ones then". */
export const endsAsWish = (words: string): boolean => WISHES.test(words)
