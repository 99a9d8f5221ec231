import { consentOf } from '../../src/body/consent'
import { normalizeRequest } from '../../src/companion/normalize-request'

/** What went before a line of the user's. */
export interface Before {
  /** The last line that she did something for. */
  readonly order: string
  /** What she said last. */
  readonly answer: string
}

const REPEATS =
  /^(?:(?:ok|okay|now|and|yes|please),? )*(?:do (?:it|that) )?(?:(?:once|one) more(?: time)?|again|encore)$/
/** Any other one, where her page looks for another of the same kind. */
const ANY_OTHER_POSE =
  /^(?:(?:ok|okay|now|and|do|try|strike|show me|give me),? )*(?:another|a (?:different|new)|one more|(?:the )?next) pose$/
const OFFERS_TO_SAVE = /save it to My \w+\?$/

/** A line as it is meant after those before it: "again" is the last order, and "yes" may be "save it". */
export function inContext(line: string, { order, answer }: Before): string {
  const request = normalizeRequest(line)
  if (order && REPEATS.test(request)) return order
  if (ANY_OTHER_POSE.test(request)) return 'strike a pose'
  return OFFERS_TO_SAVE.test(answer) && consentOf(line) === 'yes' ? 'save it' : line
}
