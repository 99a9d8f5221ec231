import { normalizeRequest, plain } from '../companion/normalize-request'
import { oneOf, phrases } from '../companion/phrases'
import { asksHer } from './asks-her'

const HANDS = '(?:(?:your|the|those|both) )?(?:(?:left|right) )?(?:hands?|arms?)'
const RELAXES = new RegExp(
  [
    "^(?:(?:thanks|thank you|ok|okay|great|perfect|good|now|and|you can|just|that's (?:enough|it)),? )*",
    oneOf(
      'relax|at ease|rest|let go|loosen up|unfreeze|(?:stand|act|be) (?:normal(?:ly)?|naturally)|stand straight',
      '(?:stop|no more) posing|(?:stop|drop|end|leave|let go of) (?:the|that|this|your) pose',
      `(?:put )?${HANDS} (?:(?:back )?down|(?:by|at|to) your sides?)|(?:put down|lower|drop) ${HANDS}`,
    ),
    '(?: now| again)?$|^(?:把?手放下来?|放下手)$',
  ].join(''),
)

/** Whether a line ends whatever pose she is in. */
export const asksToRelax = (line: string): boolean => RELAXES.test(normalizeRequest(line))

/** Whether a line asks her to stay in it. */
export const asksToHoldPose = (line: string): boolean => HOLDS.test(line)

const HOLDS = phrases(
  oneOf(
    '(?:hold|holding|stay in) (?:that|this|the|your) (?:pose|position)',
    '(?<=^(?:(?:ok|okay|now|please),? )*)(?:freeze|hold still|stay (?:still|like that))(?=[ .!]*(?:please)?[ .!]*$)',
  ),
  '(?:保持|别动).{0,4}姿势',
)

const OTHERS = phrases(
  "(?:i|we|he|she|they|it|there)(?:'\\w+)?|my|our|his|their|who|people|nobody|everyone",
  '[我咱他它]',
)
const HERSELF = phrases("you(?:'\\w+)?|your|that(?:'s| is| was| looks)|it suits", '你')
const FILLERS = /,? ?\byou (?:know|see)\b(?! (?:what|how|that)\b),?/gi

/**
 * Whether a line is about something else than her. Whoever asks for a step back, a smile or a photo, or only says "lovely",
 * still looks at the pose that she is in.
 */
export function turnsFromHer(line: string): boolean {
  const said = plain(line).replace(FILLERS, '')
  return OTHERS.test(said) && !HERSELF.test(said) && !asksHer(said)
}
