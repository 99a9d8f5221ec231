/*
 * Finds the clause of a line that asks her to greet somebody or tell them something, and turns it
 * into words said straight to that person. The line is split at its seams, and the first clause
 * that fits a request form gives the words and perhaps whom they are for. Those words are turned
 * from "he" to "you", and a name is added where one is known. What the other clauses say is handed
 * back, so that it can still be acted on.
 */
import { normalizeRequest } from '../../src/companion/normalize-request'
import { capital } from './answers'
import { SEAMS } from './hear'

/**
 * Kept as text, since two of the forms below build it in. The `\b` that follows it there keeps
 * "hi" from matching the start of "his".
 */
const WISH = [
  'hi|hiya|hello|hey|bye(?:[- ]bye)?|good ?bye|good (?:night|morning|evening|luck)|goodnight|happy \\w+(?: day)?',
  'merry christmas|luck|congrat\\w*|well done|thank(?:s| you)|sorry|get well soon|all the best|welcome(?: home)?|bravo',
].join('|')
/** "My friend Leo" is Leo. */
const WHOM =
  '(?:(?:my|our|his|her) [\\p{L}-]+ (?=[\\p{L}-]+$))?(?<whom>(?!(?:me|us|an?|that|it|in|and|now|again|please|some\\w*|any\\w*|back|too|first|nicely|properly|politely|loudly)\\b)(?:(?:my|our|the|his|her) )?[\\p{L}-]+)'
/**
 * Tried in order, and the first that fits counts. None has the `g` flag, so `test` and then `exec`
 * both begin at the start.
 */
const REQUESTS = [
  `^(?:say|shout) (?:an? )?(?:big )?(?<words>${WISH})\\b(?: (?:to|for))?(?: ${WHOM})?`,
  `^(?:wish|tell) ${WHOM} (?:an? |the )?(?:very )?(?<words>${WISH})\\b`,
  `^tell ${WHOM} (?:that )?(?<words>(?:he|she|they)(?:'s|'re|s| is| are| looks?| did| was| were) .+|to (?!me\\b).+)`,
  '^(?<words>happy (?:new year|easter|holidays|(?!birth)\\w+day)|merry christmas|(?:新年|圣诞|春节|节日|中秋|周末)快乐)(?: \\w+)?$',
  '^(?:[跟和向对给祝](?<whom>.{1,6}?)(?:说一?[声句]?)?|说一?[声句]?)(?<words>你好|再见|晚安|早安|加油|谢谢|恭喜|.{2}快乐|好运)',
].map((request) => new RegExp(request, 'iu'))

/** "Her name's Linda": "my mum" is not her mum. */
const NAME = /\b(?:name'?s|name is|called) (?<name>\p{L}+)|叫(?<named>\p{L}{1,4})/iu
/**
 * Tested on the words as they were asked for: "hiya" greets, "good morning" and "well done" don't.
 */
const HELLO = /^(?:hi|hello|hey|bye|good ?bye|你好|再见)/i

/** Said to him, what is said of him: "he's great" becomes "you're great". */
const TO_HIM: readonly (readonly [RegExp, string])[] = [
  [/^to /i, ''],
  [/\b(?:he|she|they)(?:'s|'re|s| is| are)\b/gi, 'you’re'],
  [/\b(?:he|she|they) was\b/gi, 'you were'],
  [/\b(?:he|she|they) (look|did|were)s?\b/gi, 'you $1'],
  [/\b(?:his|her|their)\b/gi, 'your'],
  [/^luck$/i, 'good luck'],
]

/** What she is to say to somebody, as in "wish Leo a happy birthday", and what the other clauses ask of her. */
export function passedOn(
  line: string,
): { readonly say: string; readonly rest: string; readonly greets: boolean } | null {
  const clauses = line.split(SEAMS)
  // A second request stays among the other clauses, in `rest`.
  for (const clause of clauses) {
    const request = normalizeRequest(clause)
    const { whom = '', words = '' } = REQUESTS.find((form) => form.test(request))?.exec(request)?.groups ?? {}
    if (!words) continue
    // All clauses are searched, as the name may be told beside the request.
    const { name, named } = NAME.exec(clauses.join())?.groups ?? {}
    // A name told outright wins over `whom`, which must be a single word: "leo" is called by it,
    // "my mum" isn't.
    const called = name ?? named ?? (/^(?!him$|her$|them$)[a-z-]+$/.test(whom) ? whom : '')
    const said = TO_HIM.reduce((text, [his, yours]) => text.replace(his, yours), words)
    const others = clauses.filter((other) => other !== clause && !NAME.test(other))
    // "hi" and "leo" are joined by a space, "happy birthday" and "leo" by a comma.
    return {
      say: `${[capital(said), ...(called ? [capital(called)] : [])].join(/\s/.test(said) ? ', ' : ' ')}!`,
      rest: others.join(', '),
      greets: HELLO.test(words),
    }
  }
  return null
}
