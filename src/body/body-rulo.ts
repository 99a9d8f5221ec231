import { garmentWishes } from '../looks/garment-wishes'
import { ACT_POSE, personalFeeling } from './acted-feelings'
import { type BodyPlan, poseSettled } from './body-plan'
import { langOf, promptOf, sentenceOf } from './sentence'
import type { BodyDecision } from './styling-decisions'

/** What the decision service makes of a sentence, with her own pose where it chose one. */
export interface HeardDecision extends BodyDecision {
  readonly preset?: string
  readonly presetLabel?: string
}

const MINIMUM = 0.6 // probability

/** A plan from the decision service's answer. Null when the answer isn't sure, or means talk. */
export function ruloPlan(
  text: string,
  decision: HeardDecision | null | undefined,
  { minimum = MINIMUM } = {},
): BodyPlan | null {
  const sentence = sentenceOf(text)
  if (!decision || decision.probability < minimum || personalFeeling(sentence)) return null
  const asked = wanted(decision)
  if (!asked) return null
  return {
    prompt: promptOf(sentence),
    lang: langOf(sentence),
    source: 'rulo',
    explicit: false,
    confidence: decision.probability,
    ...asked,
  }
}

function wanted(decision: HeardDecision): BodyPlan | null {
  const { wants, style, colour, garment, direction, act, pose, preset } = decision
  const slots = { style, colour, garment }
  switch (wants) {
    case 'look':
      return { kind: 'look', slots }
    case 'restyle':
      return direction ? { kind: 'restyle', direction, slots } : { kind: 'look', slots }
    case 'show':
      return { kind: 'show', slots: { style, colour } }
    case 'pose':
      return posed(decision)
    case 'act':
      if (act) return { kind: 'act', act, library: pose }
      return preset || pose ? posed(decision) : null
    case 'photo':
    case 'back':
    case 'motion':
      return { kind: wants }
    default:
      return null
  }
}

function posed({ preset, presetLabel = '', pose, act }: HeardDecision): BodyPlan {
  if (preset) return { kind: 'pose', preset, presetLabel }
  return { kind: 'pose', library: pose || ACT_POSE.get(act) || '' }
}

/** One plan from the rules' and the decision service's. Where the words are explicit they decide what is asked. */
export function combine(rules: BodyPlan | null, rulo: BodyPlan | null): BodyPlan | null {
  if (!rulo) return rules
  if (rules?.explicit) return settledBy(rules, rulo)
  if (rulo.kind === 'motion') return rules?.kind === 'pose' ? null : rules
  return rules?.kind === rulo.kind ? { ...rules, ...rulo, source: 'both' } : rulo
}

/** An explicit pose that nobody has chosen yet takes the one that the service chose. */
function settledBy(rules: BodyPlan, { kind, preset, presetLabel = '', library }: BodyPlan): BodyPlan {
  if (poseSettled(rules) || (kind !== 'pose' && kind !== 'act')) return rules
  if (preset) return { ...rules, preset, presetLabel, source: 'both' }
  return library ? { ...rules, library, source: 'both' } : rules
}

const PROMPT_LENGTH = 140 // characters that the look engine reads

/** Styles and garments that the look engine knows by another word than their own. */
const ENGINE_WORDS: ReadonlyMap<string, string> = new Map([
  ['street', 'street edgy'],
  ['swimwear', 'swimsuit'],
  ['pants', 'trousers'],
])
const wordFor = (slot = '') => ENGINE_WORDS.get(slot) ?? slot

/** A plan's request to the look engine: the user's words, and what the decision service heard in them. */
export function lookPrompt({ prompt = '', slots = {} }: BodyPlan): string {
  const { style, colour, garment } = slots
  const said = prompt.trim()
  const heard = [colour, garmentWishes(said).length > 0 ? '' : wordFor(garment), wordFor(style)].filter(
    Boolean,
  )
  return (heard.length > 0 ? `${said} · ${heard.join(' ')}` : said).slice(0, PROMPT_LENGTH)
}
