const YES = new RegExp(
  [
    '^(?:yes|yeah|yep|yup|sure|okay|ok|go ahead|go for it|please do|please|do it|why not',
    "|sounds (?:good|great|lovely)|let'?s do it|absolutely|of course",
    '|好[啊的呀吧]?|可以[啊的]?|行啊?|嗯+|换吧|来吧|去吧|当然)(?![a-z])',
    '[\\s,.!。！，]*(?:please|thanks|thank you|谢谢)?[\\s.!。！]*$',
  ].join(''),
  'i',
)
const NO =
  /^(?:(?:nope|no|nah|not now|maybe later|i'?m good|leave it|keep it|keep this|keep them|keep those)(?![a-z])|不(?!错)|算了|先不|下次吧)/i

/** "Actually, no". */
const LEAD = /^(?:(?:ok|okay|actually|well|hmm+|um+|uh+|oh|ah|sorry|thanks|thank you|嗯|呃)[,，.… ]+)+/i
const answerIn = (sentence: string): string => sentence.trim().replace(LEAD, '')

/** Nothing but a no. */
const DECLINES = /^(?:no|nope|nah|不用?了?)[\s,，]*(?:thanks|thank you|谢谢?)?[\s.!。！]*$/i

export const declines = (sentence: string): boolean => DECLINES.test(answerIn(sentence))

/** The answer that a sentence gives to an offer. Null when it is about something else. */
export function consentOf(sentence: string): 'yes' | 'no' | null {
  const said = answerIn(sentence)
  if (YES.test(said)) return 'yes'
  return NO.test(said) ? 'no' : null
}
