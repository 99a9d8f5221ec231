import { garmentWishes } from '../looks/garment-wishes'
import { promptTags } from '../looks/prompt-tags'
import type { BodyPlan } from './body-plan'

/** How a sentence that a pause cut in two is put together again. */

/** A line that stops mid-sentence. */
const DANGLING = new RegExp(
  [
    '(?:\\b(?:to|into|in|an?|the|with|like|some|and|or|of|for|your|my|maybe|something|um+|uh+|er+)',
    '|换[成上]|[变改]成|穿上|[换穿成的]|一[个件条套身])[\\s,，.…-]*$',
  ].join(''),
  'i',
)
const LOOKISH = /\b(?:theme|style|outfit|look)\b|风|主题/i

export const isDangling = (text: string): boolean => DANGLING.test(text)

/** Two lines as one. Chinese needs no blank between them. */
export function joined(before: string, after: string): string {
  const [a, b] = [before.trim(), after.trim()]
  const chinese = /[\u3400-\u9fff]$/.test(a) && /^[\u3400-\u9fff]/.test(b)
  return `${a}${chinese ? '' : ' '}${b}`.replace(/\s+/g, ' ')
}

/** The occasions, colours and kinds of garment that a text names. */
export function wishesIn(text: string): ReadonlySet<string> {
  const { tags, colors } = promptTags(text)
  return new Set([...tags, ...colors, ...garmentWishes(text).map(({ kind }) => kind)])
}

/** Whether a line may finish a look that is under way. "Thanks" doesn't. */
export const lookWords = (text: string): boolean => wishesIn(text).size > 0 || LOOKISH.test(text)

/** Plans about looks. Only they wait for, or take in, the rest of their sentence. */
export const isAboutLooks = ({ kind }: BodyPlan): boolean =>
  kind === 'look' || kind === 'restyle' || kind === 'show'

/** Whether a look's words stop before they say what to wear. */
export function isUnfinished(text: string, plan: BodyPlan): boolean {
  if (!isAboutLooks(plan) || plan.another) return false
  if (isDangling(text)) return true
  const { style, colour, garment } = plan.slots ?? {}
  return plan.kind === 'look' && !style && !colour && !garment && wishesIn(plan.prompt || text).size === 0
}
