import { plain, withoutHesitation } from '../companion/normalize-request'

const LETTER = /[\p{L}\p{N}]/u

/**
 * A line that was heard before, as it reads now. A recogniser writes it anew once it is over, with capitals and marks and
 * without an "um": nothing new was said, and nothing of it is to be done again. What was really added, or heard wrongly,
 * stands behind what stays.
 */
export function rewritten(heard: string, text: string): string {
  const now = plain(text)
  if (coreOf(heard) === coreOf(now)) return heard
  let [i, j] = [0, 0]
  /** Where both lines end that say the same. */
  let same = [0, 0]
  while (i < heard.length && j < now.length) {
    if (!LETTER.test(heard[i])) i++
    else if (!LETTER.test(now[j])) j++
    else if (heard[i++].toLowerCase() === now[j++].toLowerCase()) same = [i, j]
    else break
  }
  return heard.slice(0, same[0]) + now.slice(same[1])
}

/** The words of a line without hesitation, "sit sit down" being "sit down". */
const coreOf = (line: string): string =>
  withoutHesitation(line)
    .toLowerCase()
    .replace(/[^\p{L}\p{N} ]/gu, '')
    .replace(/\b(\w+)(?: \1\b)+/g, '$1')
    .trim()
