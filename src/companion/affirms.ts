const YES = new RegExp(
  `^(?:(?:hm+|ooh|oh|well|ha(?:ha)*)[,!.]? ?)?(?:(?:${[
    'yes|yeah|yep|yup|sure|of course|absolutely|okay|ok|alright|all right|you got it|definitely|certainly',
    "gladly|(?:with|my) pleasure|here (?:(?:i|we) go|goes)|let's go|let's do it|watch (?:this|me)|coming (?:right )?up",
    "(?:i'd (?:love|be (?:happy|glad|delighted))|(?:i'm )?(?:happy|glad)) to|why not",
  ].join('|')})\\b|好的|好[呀啊嘞]|当然|没问题|来了|[好行](?:$|[,!~、。 ]))`,
  'i',
)
const RESERVED = new RegExp(
  `\\?|\\b(?:${[
    'if|would you|do you want|want me to|later|another time|maybe|not (?:right )?now|tomorrow|but',
  ].join('|')})\\b|如果|等一下|以后`,
  'i',
)

/** A plain yes: no question, no condition, no "but". */
export const affirms = (reply: string): boolean => YES.test(reply) && !RESERVED.test(reply)

const REQUEST =
  /^ *(?:(?:can|could|would|will) (?:you|u)|please|show me|do it|let's)\b|\b(?:again|backwards|one more time)\b/i
const DANCE_MOVES = /\b(?:wiggl|sway|groov|spin|twirl|bounc|shimm|boogi)/gi

/** A yes to a request, with a string of dance moves: "Sure! Watch me wiggle and spin!" */
export function isDancedYes(user: string, reply: string): boolean {
  if (!affirms(reply) || !REQUEST.test(user)) return false
  return new Set(reply.toLowerCase().match(DANCE_MOVES)).size > 1
}
