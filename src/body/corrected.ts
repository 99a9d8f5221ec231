import { namesClothes } from './clothes-words'
import { ordersHer } from './order-form'

/** What people say before they want something else after all: "wave, no wait, salute", "um no", "actually". */
const AFTER_ALL =
  /(?<!\b(?:and|then)[ ,]*)(?:^|[ ,.!?…]+)(?:(?:um+|uh+|er+|oh|like|but|or|sorry)[ ,.!…]+)*(?:no(?:pe)?|nah|wait|actually|i mean|scratch that|on second thoughts?)\b(?:[ ,.!…]+(?:no|wait|actually|um+|uh+|er+|like|sorry|just|rather|maybe|i mean))*[ ,.!…]+/gi

/**
 * A line without the moves that are no longer wanted: of "wave, no wait, do a salute" only the salute. What she wears is
 * corrected piece by piece instead: in "a green dress, no, black" the dress stays.
 */
export function corrected(line: string): string {
  const [last] = [...line.matchAll(AFTER_ALL)]
    .filter(({ 0: words, index }) => {
      const [before, after] = [line.slice(0, index), line.slice(index + words.length)]
      return !namesClothes(line) && ordersHer(before) && ordersHer(after)
    })
    .toReversed()
  return last ? line.slice(last.index + last[0].length) : line
}
