import { namesClothes } from './clothes-words'
import { ordersHer } from './order-form'

/** What people say before they want something else after all: "wave, no wait, salute", "um no", "actually". */
const AFTER_ALL =
  /(?<!\b(?:and|then)[ ,]*)(?:^|[ ,.!?…]+)(?:(?:um+|uh+|er+|oh|like|but|or|sorry)[ ,.!…]+)*(?:no(?:pe)?|nah|wait|actually|i meant?|scratch that|on second thoughts?)\b(?:[ ,.!…]+(?:no|wait|actually|um+|uh+|er+|like|sorry|just|rather|maybe|i meant?))*[ ,.!…]+/gi

/** These never mean anything else, whatever comes after them: "roll over, no wait, beg". */
const SURELY = /\b(?:no[ ,.!]+wait|wait[ ,.!]+no|actually[ ,.!]+no|no[ ,.!]+actually|scratch that)\b/i
const TELLS = /^(?:not|never|i|you|he|she|we|they|it|its|that|this|there|what|why|who)\b/i
const OF_HERS = /\byour [a-z]+/i

/**
 * A line without the moves that are no longer wanted: of "wave, no wait, do a salute" only the salute. What she wears is
 * corrected piece by piece instead: in "a green dress, no, black" the dress stays.
 */
export function corrected(line: string): string {
  if (namesClothes(line)) return line
  for (const { 0: words, index } of [...line.matchAll(AFTER_ALL)].toReversed()) {
    const [before, after] = [line.slice(0, index), line.slice(index + words.length)]
    const isSure = SURELY.test(words) && before !== '' && !TELLS.test(after)
    // "Nod your head, no, shake it".
    if (isSure || (ordersHer(before) && ordersHer(after)))
      return after.replace(/\bit\b/i, (it) => OF_HERS.exec(before)?.[0] ?? it)
  }
  return line
}
