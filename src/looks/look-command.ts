import type { StylingProvider } from './try-on'

/** Requests for a menu; each is its own prompt. */
export const LOOK_SUGGESTIONS: readonly string[] = Object.freeze([
  'Surprise me',
  'Beach party',
  'Cozy winter',
  'Evening out',
  'Office day',
  'Sporty',
])

export const LOOK_SCENES: readonly { readonly label: string; readonly prompt: string }[] = Object.freeze(
  LOOK_SUGGESTIONS.slice(1).map((label) => ({ label, prompt: label })),
)

const PROMPT_LENGTH = 140 // characters

/** Refusals, and questions about looks. */
const NO_REQUEST = [
  /\b(?:don't|do not|never)\s+(?:try (?:a )?new look|give .{0,15}new look|change (?:your|my|the) look)/i,
  /\b(?:explain|what is|how does)\b/i,
  /(?:不要|别)(?:试|换|改变).{0,5}(?:造型|装扮|外观)/,
  /是什么|怎么用/,
]
const ENGLISH = 'try (?:a )?new look|give (?:me|yourself) a new look|change your look|new outfit'
const REQUEST = new RegExp(`\\b(?:${ENGLISH})\\b|(?:试试|换个|换一|尝试).{0,5}(?:造型|装扮|新外观)`, 'i')
const UP_TO_WISH = new RegExp(`^.*?(?:${ENGLISH}|造型|装扮|新外观)[\\s,.:;!，。：]*`, 'is')
const FILLER = /^(?:please|for|with|something)\s+/i

/** What an explicit request for a new look asks for; empty words ask for a surprise. Null for any other text. */
export function lookCommand(text: string): { readonly prompt: string } | null {
  const asked = text.trim()
  if (NO_REQUEST.some((pattern) => pattern.test(asked)) || !REQUEST.test(asked)) return null
  const wish = asked.replace(UP_TO_WISH, '').replace(FILLER, '').trim()
  return { prompt: wish.slice(0, PROMPT_LENGTH) }
}

const REASONS: ReadonlyMap<string, string> = new Map([
  ['disabled', 'Instinct is off'],
  ['no-key', 'add a Orvanta key in Settings for Rulo'],
  ['bad-key', 'check the Orvanta key'],
  ['paused', 'Rulo is paused for a moment'],
  ['uncertain', 'Rulo gave no usable ranking'],
  ['no-options', 'nothing to rank'],
])

/** One line on who ordered the looks. */
export function stylingLabel(provider: StylingProvider | null): string {
  if (!provider) return 'Composing looks from her wardrobe…'
  const { source, candidates, latencyMs = 0, reason } = provider
  if (source === 'saved') return 'Your saved look'
  if (source === 'rulo') return `Rulo ranked ${candidates} looks · ${latencyMs} ms`
  return `Stylist rules · ${candidates ?? 0} looks · ${REASONS.get(reason) ?? 'Rulo could not answer'}`
}
