import { HUE } from '../../src/body/clothes-words'

/** What a remark may be about: her, what she did, what she wears, a colour. */
const SUBJECT = `(?:it|that|this|they|those|these|you|everything|${HUE}|(?:the|your|them|those|that) (?:\\w+ )?\\w+)`
const PRAISE = [
  'nice|lovely|beautiful|gorgeous|pretty|cute|stunning|great|good|perfect|amazing|wonderful|excellent|brilliant|splendid',
  'handsome|fabulous|smart|stylish|elegant|cool|charming|acceptable|correct|classy|chic',
].join('|')
const TELLS = new RegExp(
  [
    '^(?:(?:and|but|so|because|though|oh|ooh|ah|aw+|och|aye|well|yes|yeah|no|now|there|ok|okay|right|ha(?:ha)*|wow|see),? )*(?:',
    [
      `${SUBJECT}(?:['’](?:s|re)| is| are| was| were| looks?| looked| suits?| suited| never| always) \\w`,
      '(?:i (?:really |just |do |so )*)?(?:love|like|loving) (?:it|that|this|the|your|those|how)\\b',
      `(?:(?:so|very|really|quite|such an?|what an?|how) )*(?:${PRAISE})\\b(?: [\\w-]+)?$`,
      // "Nicer shoes" are asked for.
      '(?:(?:so )?much|way|far|loads) (?:better|nicer|comfier|lovelier|smarter|prettier)$',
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

/** Whether a clause says how something is, and wants no more: "that's more like it", "nice earrings", "navy never dates". */
export const isRemark = (clause: string): boolean => TELLS.test(clause) && !ASKS.test(clause)

/** Whether a few words end as wishes do: "the black ones then". */
export const endsAsWish = (words: string): boolean => WISHES.test(words)
