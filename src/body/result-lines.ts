import { ackLine } from './ack-line'
import type { BodyPlan, PlanKind } from './body-plan'
import { askedOfClothes } from './said-of-clothes'
import { meansKnown } from './saved-looks'
import { worded } from './sentence'
import type { StyleResult } from './style-result'
import { asksForUsual } from './usual-clothes'

/**
 * What she says at once to a request outside a call; empty where she opens with a line of her own.
 * @param isAsAsked She has what was asked for, and not only what comes nearest: "kimono coming up" would be a lie.
 */
export function openingLine(plan: BodyPlan, isAsAsked = true): string {
  const { kind, lang, prompt = '' } = plan
  // She may have to keep it on.
  if ((kind === 'look' || kind === 'restyle') && askedOfClothes(prompt)?.off) return ''
  if (kind === 'look' && (meansKnown(plan) || asksForUsual(plan))) return worded(lang, 'Okay.', '好的。')
  switch (kind) {
    case 'show':
    case 'pick':
    case 'suggest':
    case 'consent':
      return ''
    case 'save':
      return worded(lang, 'Sure, saving it.', '好的，我来保存。')
    case 'photo':
      return worded(lang, 'Ooh, a photo! Let me pose.', '好，摆个姿势！')
    case 'act':
      return worded(lang, 'Watch this!', '看好了！')
    case 'restyle':
      return worded(lang, 'Sure, let me adjust it.', '好的，我改一下。')
    default:
      return ackLine(isAsAsked ? plan : { ...plan, prompt: '' })
  }
}

/** What a result was about, as the voice model and the agent know it. */
export type Control = 'motion-control' | 'pose-control' | 'photo' | 'look-control'

export function controlOf(kind: PlanKind | undefined): Control {
  if (kind === 'motion') return 'motion-control'
  if (kind === 'pose' || kind === 'act') return 'pose-control'
  return kind === 'photo' ? 'photo' : 'look-control'
}

/** A result for the voice model, which says it in words of its own. */
export function verifiedResult(kind: PlanKind, { ok, text }: Pick<StyleResult, 'ok' | 'text'>): string {
  const trouble = ok ? '' : 'It did not work. '
  return `Verified ${controlOf(kind)} result: ${trouble}${text}${instruction(kind, ok)} Do not repeat the action.`
}

function instruction(kind: PlanKind, ok: boolean): string {
  if (kind === 'show' || kind === 'suggest' || (kind === 'pick' && !ok)) {
    return ' Ask the user this, briefly, in your own words, in the user’s language.'
  }
  return ok
    ? ' Say this briefly in your own words, in the user’s language.'
    : ' Say so politely and briefly, and offer the closest option it names.'
}
