/**
 * Questions about a subject, as others ask them of a friend: advice, plans and stories. What she says of a dance then
 * is mostly no dance.
 */
const ASKS_ABOUT = new RegExp(
  [
    '^(?:(?:and|so|but|hey|ok|okay|well|hm+),? )*(?:(?:how|what|when|(?:where|why)(?! are(?:n.t)? you\\b)|who|which)\\b',
    "(?!'s up| (?:about|not|if)\\b| (?:don't|can|could|will) you\\b(?! do\\b))",
    '|(?:any|tell me|do you (?:like|think|ever|usually|often|have)|are you|will you|did you|have you|should (?:i|we))\\b)',
    '|if (?:you|i|we) (?:were|had|could|won|lost|found)\\b',
    '|怎么|什么|哪|计划|打算',
  ].join(''),
  'i',
)
/** "What are you doing this summer", "tell me about your sister": whatever she answers, it isn't here and now. */
const ELSEWHERE = new RegExp(
  [
    '\\b(?:(?:next|last|this) (?!one|time|song|dance|move|pose|trick)\\w+|tomorrow|yesterday|tonight|later|some ?day|one day',
    '|tell me|story|weekends?|holidays?|vacation|birthday|party|wedding|in (?:january|february|march|april|may|june|july|august|september|october|november|december)|on (?:mon|tues|wednes|thurs|fri|satur|sun)day|plans?|resolutions?|bucket list)\\b|明年|明天|昨天|下周|周末|以后|故事|假期|计划|打算',
  ].join(''),
  'i',
)
/** She does it before the user's eyes. */
const SHOWS =
  /\b(?:show you|show me|watch|look|here(?:'s| is| i go| we go)|(?:for|to|at) you|right now|like this|ta-?da)\b|给你|看我|现在/i

/** Whether her reply only tells of what the user has asked about. */
export const onlyTells = (user: string, reply: string): boolean => ASKS_ABOUT.test(user) && !SHOWS.test(reply)

/** Whether the user has asked about another time, or for a story. */
export const isElsewhere = (user: string): boolean => ELSEWHERE.test(user)
