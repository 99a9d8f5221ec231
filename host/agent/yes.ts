import { consentOf } from '../../src/body/consent'
import { clausesOf, seamsIn } from './seams'

const SIGHS = '(?:(?:oh|ooh|aw+|ah|mm+|h+m+|hell|well|haha|lol|omg|right|you know what)[ ,.!]+)*'
const YES = 'yes|yeah|yea|yep|yup|yh|ya|aye'
/** Whoever says so wants it, whatever follows: "ooh yes please that's smart". */
const EAGER = [
  `please(?= *(?:$|[,.!]|love|do\\b(?! (?:an?|the|your)\\b)))|(?:${YES}|ok|okay) (?:please|pls)|go on|go ahead|go for it|do it|do that|bet|why not`,
  "deffo|definitely|absolutely|of course|sure|let['’]?s see|let me see|lemme see|show me|i['’]d (?:love|like) (?:that|it|to)|that['’]d be|if you like",
].join('|')
/** Before praise it is a yes; amid a story it only leads on: "yeah I was at work". */
const THEN_PRAISE =
  " *(?:$|[,.!]|(?:that|it|this|these|those|they)(?:['’]?s|['’]?re| is| are| looks?)?\\b|i (?:love|like)\\b|love)"
const AGREES = new RegExp(
  `^\\W*${SIGHS}(?:(?:${YES}|ok|okay|alright)[ ,.!]+)*(?:(?:${EAGER})(?![a-z])|(?:${YES})(?=${THEN_PRAISE}))`,
  'i',
)
const BUT = /\b(?:but|no|nope|nah|(?<!why )not|wait|hate|ugly|awful)\b/i

/** Whether a line says yes to what she has asked, whatever else it says: "aye go on, my sister had one like that". */
export function agrees(line: string): boolean {
  const [first, second = ''] = clausesOf(line, seamsIn(line))
  return consentOf(line) === 'yes' || (AGREES.test(line) && !BUT.test(`${first} ${second}`))
}
