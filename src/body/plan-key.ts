import type { BodyPlan } from './body-plan'
import { lookPrompt } from './body-rulo'

const FILLERS = new RegExp(
  [
    '\\b(?:please|pls|right now|now|for me|okay|ok|so|um+|uh+|like|just|then|thanks|thank you|a bit|maybe)\\b',
    '|[吧呢啊呀嘛哦噢嗯了]|一下',
  ].join(''),
  'g',
)

/** A text without fillers and marks, so that the same request said twice reads the same. */
export const normalized = (text: string): string =>
  text
    .toLowerCase()
    .replace(FILLERS, ' ')
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim()

/** What a plan asks for: equal keys, equal requests. Empty without a plan. */
export function planKey(plan: BodyPlan | null): string {
  if (!plan) return ''
  const { kind, direction, from = 'now', act, library = '', slots = {} } = plan
  switch (kind) {
    case 'look':
      return `look|${normalized(lookPrompt(plan))}`
    case 'restyle':
      return `restyle|${direction}|${from}|${normalized(lookPrompt(plan))}`
    case 'pose':
      return poseKey(plan)
    case 'act':
      return `act|${act}|${library}`
    case 'show':
      return `show|${slots.style ?? ''}|${slots.colour ?? ''}`
    default:
      return kind
  }
}

function poseKey({ preset, mine, mineMissing, library, prompt = '' }: BodyPlan): string {
  if (preset !== undefined) return `pose|preset|${preset}`
  if (mine !== undefined) return `pose|mine|${mine}`
  if (mineMissing) return 'pose|mine-missing'
  return library ? `pose|${library}` : `pose-words|${normalized(prompt)}`
}
