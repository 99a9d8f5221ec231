import { classifyBody } from './body-intent'
import type { BodyPlan } from './body-plan'
import { namesClothes } from './clothes-words'
import { consentOf } from './consent'
import { asksNothing, LOOKISH, NEGATION } from './plan-phrases'
import { sentenceOf, toldByRules } from './sentence'
import { namesPlace, ordinalOf } from './show-picks'
import { afterTalk } from './small-talk'
import { wishesIn } from './unfinished'

const LONGEST = 40 // characters

/** "Propped on an elbow" tells how she is to be. Where nobody is asked for anything it would be somebody's story. */
const DESCRIBED = /^[a-z]+ed\b(?!.*\b(?:i|we|he|she|they|my|our|his|her|their)\b)/i

/** "The pink one", "I did like the second one best", of several that somebody has seen. */
export const picksOne = (sentence: string): boolean =>
  (namesPlace(sentence) && wishesIn(sentence).size === 0) ||
  /^(?:(?:no|ok|okay|maybe|i(?:'ll| will)? (?:like|take|want|prefer))\b,? *)*the [\w-]+ one(?: please)?[ .!]*$/i.test(
    sentence,
  )

/**
 * The plan of a line that only answers, for when nothing is asked any more: "no", "yes please", "the second one", "save
 * it". It changes nothing she wears, where any other line would be a wish. Null for a line that is no answer.
 */
export function lateAnswer(text: string): BodyPlan | null {
  const sentence = sentenceOf(text)
  if (sentence && !DESCRIBED.test(sentence) && afterTalk(sentence) === '')
    return { ...toldByRules(sentence), kind: 'consent', answer: 'no', target: 'pose' }
  if (asksNothing(sentence)) {
    const isOfClothes = NEGATION.test(sentence) && (LOOKISH.test(sentence) || namesClothes(sentence))
    return { ...toldByRules(sentence), kind: 'consent', answer: 'no', target: isOfClothes ? 'look' : 'pose' }
  }
  if (picksOne(sentence)) return { ...toldByRules(sentence), kind: 'pick' }
  if (!sentence || sentence.length > LONGEST || wishesIn(sentence).size > 0 || namesClothes(sentence))
    return null
  const said = toldByRules(sentence)
  const { kind } = classifyBody(sentence, { preview: 'look' }) ?? {}
  if (kind === 'save') return { ...said, kind }
  if (ordinalOf(sentence) !== null) return { ...said, kind: 'pick' }
  const answer = kind === 'discard' ? 'no' : consentOf(sentence)
  return answer && { ...said, kind: 'consent', answer }
}
