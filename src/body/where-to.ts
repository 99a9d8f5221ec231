import { oneOf } from '../companion/phrases'
import { namesClothes } from './clothes-words'
import { asksToRelax } from './let-go'
import { ordersHer } from './order-form'
import { conceptsOf, takesPlace } from './pose-concepts'
import { content } from './pose-words'

const OPENING = '^(?:(?:but|hey|oh|um+|so|and|well|ok|okay|now|please|just),? )*'
/** To the end of that part of the sentence. */
const CLAUSE = '[^,.;!?]*?(?=[,.;!?]| (?:and|so|but|then|to|just) |$)'
/** Words before what she is to leave: "from the chair", "stop kneeling". */
const LEAVES = oneOf(
  'from|off(?: of)?|out of|instead of|(?:rather )?than|(?:tired|sick) of|without',
  "stop|quit|no more|enough|not|don't|dont|do not|no need to",
)
/** Words before how she is already: "you are still standing, …". */
const IS = oneOf(
  "(?<!\\b(?:like|if|though) )you(?:'re| are|'ve been| have been| were| must be)(?! (?:going|able|allowed|free|welcome|supposed) to\\b)",
  "why are you|you (?:can't|cannot|shouldn't|needn't|(?:don't|do not) (?:have|need) to)",
)
const LEFT = new RegExp(
  [
    `(?:\\b(?:and|but|so|no|i|we) )*\\b(?:${LEAVES}|${IS})\\b${CLAUSE}`,
    '从[^，。,.]{1,5}?(?=站|坐|躺|跪|蹲|趴|起)|(?:(?:别|不要|不用|停止)再?|你?(?:还|都|一直|已经)在?)[^，。,. ]+(?=[，。,. ])',
  ].join('|'),
  'gi',
)
/** "Get up from there": wherever that is. */
const UP_FROM = new RegExp(`(?<=\\bup) (?:from|off|out of)\\b${CLAUSE}`, 'i')
/** She is to leave it, and nobody says for what. "Stop lying" may be about the truth. */
const ONLY_LEFT = new RegExp(
  [
    `${OPENING}(?:(?:why are you|you(?:'re| are)) still|(?:stop|quit)(?! (?:it|that|this)\\b)|no more|enough|get (?:off|out of))\\b`,
    `(?! lying(?! (?:down|there|on|in)\\b)) (${CLAUSE})[,.!? ]*(.*)$`,
  ].join(''),
  'i',
)

/** "Sit down, no wait, lie down": what was said before it no longer counts. */
const SECOND_THOUGHT =
  /^(?:.*\w.*\b)?(?:no|nah|wait|actually|scratch that|stop (?:it|that)|i (?:said|mean|meant))\b[ ,.]*(?:(?:just|stop (?:it|that))\b[ ,.]*)*(?=\w)/i

/** "Lie down and don't move": only the first of it is to be done. */
const AND_NOTHING_ELSE =
  /(?<=\w),? (?:(?:and|but) )?(?:don't|dont|do not|never)(?!.*\b(?:just|but|instead)\b) [^,.;!?]+(?=[.!?]*$)/i

function lastWord(sentence: string): string {
  const last = sentence.replace(SECOND_THOUGHT, '')
  const isWish =
    last !== sentence && ordersHer(last) && (conceptsOf(last).length > 0 || !namesClothes(sentence))
  const wish = isWish ? last : sentence
  const done = wish.replace(AND_NOTHING_ELSE, '')
  return conceptsOf(done).length > 0 && !namesClothes(wish) ? done : wish
}

/**
 * A sentence without the posture that she is to leave, or is in already: "stand up from the chair", "you're still
 * standing, have a seat". Where that is all it says, it means the other one. Of second thoughts the last one counts.
 */
export function whereTo(said: string): string {
  const sentence = lastWord(said)
  const [, only = '', more = ''] = ONLY_LEFT.exec(sentence) ?? []
  if (takesPlace(only) && content(only).length < 3 && (!more || asksToRelax(more))) {
    return conceptsOf(only).includes('stand') ? 'sit down' : 'stand up'
  }
  const leaves: string[] = []
  const wanted = sentence.replace(UP_FROM, '').replace(LEFT, (part) => {
    const concepts = conceptsOf(part)
    leaves.push(...concepts)
    return concepts.length > 0 ? ' ' : part
  })
  // "A lunge? I don't need a lunge, just sit down."
  const isNamedTwice = conceptsOf(wanted).some((id) => leaves.includes(id))
  const last = sentence.split(LEFT).at(-1)!
  const left = isNamedTwice && conceptsOf(last).some((id) => !leaves.includes(id)) ? last : wanted
  if (left === sentence) return sentence
  const wish = left.replace(/^[ ,.;!?，。]*(?:(?:and|so|but|then|to)\b *)?|(?<= ) +/gi, '').trim()
  const concepts = conceptsOf(wish)
  if (concepts.length === 0 && content(wish).length === 0) return sentence
  if (concepts.join() !== 'stand') return wish
  // Many things stand. After what she leaves it is she who does.
  return /\bstand/i.test(wish) || content(wish).length > 1
    ? wish.replace(/\bstand(?:ing)?\b(?! up\b)/i, 'stand up')
    : 'stand up'
}
