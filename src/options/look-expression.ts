import type { ChannelWeights } from '../renderer/face/face-channels'
import type { FeltExpression } from '../renderer/slots'
import { ramp, unit } from '../skeleton/easing'
import { besideSpeech } from '../skeleton/speech-presence'
import type { ExpressionChoice } from './character-library'
import type { LookSelection } from './look-selection'

/** The expressions that every character may offer whose face can show them. */
export const expressionChoices: readonly ExpressionChoice[] = Object.freeze<ExpressionChoice[]>([
  { id: 'neutral', label: 'Neutral', weights: {} },
  {
    id: 'smile',
    label: 'Gentle smile',
    weights: { mouthSmileLeft: 0.55, mouthSmileRight: 0.55, cheekSquintLeft: 0.15, cheekSquintRight: 0.15 },
  },
  {
    id: 'happy',
    label: 'Happy',
    weights: {
      mouthSmileLeft: 0.8,
      mouthSmileRight: 0.8,
      cheekSquintLeft: 0.3,
      cheekSquintRight: 0.3,
      eyeSquintLeft: 0.15,
      eyeSquintRight: 0.15,
    },
  },
  { id: 'open-smile', label: 'Open smile · original', weights: { portraitSmile: 1 } },
  { id: 'laugh', label: 'Laugh · original', weights: { portraitLaugh: 1 } },
  { id: 'grin', label: 'Toothy grin · original', weights: { portraitGrin: 1 } },
  {
    id: 'surprised',
    label: 'Surprised',
    weights: { eyeWideLeft: 0.55, eyeWideRight: 0.55, browInnerUp: 0.6, jawOpen: 0.25 },
  },
  {
    id: 'thoughtful',
    label: 'Thoughtful',
    weights: { browInnerUp: 0.25, mouthPucker: 0.2, browDownRight: 0.2 },
  },
  {
    id: 'sad',
    label: 'Sad',
    weights: { browInnerUp: 0.6, mouthFrownLeft: 0.55, mouthFrownRight: 0.55 },
  },
  {
    id: 'angry',
    label: 'Angry',
    weights: { browDownLeft: 0.65, browDownRight: 0.65, noseSneerLeft: 0.25, noseSneerRight: 0.25 },
  },
  {
    id: 'wink-left',
    label: 'Wink · left',
    weights: { eyeBlinkLeft: 1, mouthSmileLeft: 0.4, mouthSmileRight: 0.4 },
  },
  {
    id: 'wink-right',
    label: 'Wink · right',
    weights: { eyeBlinkRight: 1, mouthSmileLeft: 0.4, mouthSmileRight: 0.4 },
  },
])

/** The channels that the chosen look has to itself. Blinks and gaze keep theirs. */
const MOOD_CHANNELS = Object.freeze([
  'mouthSmileLeft',
  'mouthSmileRight',
  'mouthFrownLeft',
  'mouthFrownRight',
  'cheekSquintLeft',
  'cheekSquintRight',
  'browInnerUp',
  'browOuterUpLeft',
  'browOuterUpRight',
  'browDownLeft',
  'browDownRight',
  'noseSneerLeft',
  'noseSneerRight',
  'smile',
  'sorrow',
  'angry',
  'eyeWideLeft',
  'eyeWideRight',
])

const USUAL_STRENGTH = 0.7
/** What a look wants shut is shut from the usual strength on: short of that a wink looks drowsy. */
const LID = /^eyeBlink/
/**
 * Between these presences of a feeling such a lid opens or shuts. No feeling stays as faint: giving way evenly, a wink
 * stood half open until the last of a smile had gone.
 */
const FAINT = Object.freeze([0.17, 0.12] as const)
/** What speech leaves of a mouth that the look has set. */
const SPOKEN = 0.25

/** How closed her eyes are, 0 to 1. */
export const blinkOf = (weights: ReadonlyMap<string, number>): number =>
  Math.max(weights.get('eyeBlinkLeft') ?? 0, weights.get('eyeBlinkRight') ?? 0, weights.get('blink') ?? 0)

/** How strongly a look wants its expression, 0 to 1. */
export const strengthOf = (asked: string | undefined): number =>
  unit(asked === undefined ? USUAL_STRENGTH : Number(asked))

/** Expressions whose eyes leave the viewer, and for where: fractions of the distance, to the right and up. */
const GLANCES: ReadonlyMap<string, Glance> = new Map([['thoughtful', { x: 0.34, y: 0.3 }]])

interface Glance {
  readonly x: number
  readonly y: number
}

/**
 * Where a look's expression takes her eyes off the viewer, if anywhere. What she feels or says is for whoever watches:
 * the more it is `present`, 0 to 1, the more she looks at them.
 */
export function glanceOf(
  { expression, expressionStrength }: LookSelection,
  present: number,
): Glance | undefined {
  const glance = GLANCES.get(expression ?? '')
  if (!glance) return undefined
  const size = Math.min(1, strengthOf(expressionStrength) / USUAL_STRENGTH) * (1 - unit(present))
  return { x: glance.x * size, y: glance.y * size }
}

/**
 * Lays a look's expression over the moods in `weights`. What she feels is never erased and, the more
 * it is present, takes over from the look. `speech` is how much her speech has her mouth, 0 to 1.
 */
export function wearExpression(
  weights: Map<string, number>,
  preset: ExpressionChoice | undefined,
  strength: number,
  speech: number,
  { channels, presence }: FeltExpression,
): void {
  for (const channel of MOOD_CHANNELS) {
    const felt = Object.hasOwn(channels, channel) ? channels[channel] : 0
    if (felt > 0) weights.set(channel, Math.min(1, felt))
    else weights.delete(channel)
  }
  const shown = strength * (1 - unit(presence))
  const shut = ramp(unit(presence), FAINT)
  for (const [channel, amount] of Object.entries(preset?.weights ?? {})) {
    const ofMouth = preset?.region === 'mouth' || /^(mouth|jaw)/.test(channel)
    // Read anew for each: a wink's own lid counts for the channels after it.
    const open = preset?.region === 'eyes' ? 1 - blinkOf(weights) : 1
    const shuts = amount >= 1 && LID.test(channel)
    const worn = shuts ? shut * Math.min(1, strength / USUAL_STRENGTH) : shown
    const value = amount * worn * (ofMouth ? besideSpeech(speech, SPOKEN) : 1) * open
    weights.set(channel, Math.max(weights.get(channel) ?? 0, value))
  }
}

/** What else a chosen face has to itself between two blinks: sorrow that pants looks glad. */
const MOUTH_AND_LIDS = /^(mouth|jaw|tongue|eyeBlink)/

/**
 * What is left of an idle gesture beside the look with this expression: its face stays as it was chosen, and she goes
 * on breathing and tilting her head.
 */
export function idleBesideLook(gesture: ChannelWeights, expression = 'neutral'): ChannelWeights {
  if (expression === 'neutral') return gesture
  const ofFace = (channel: string) => MOOD_CHANNELS.includes(channel) || MOUTH_AND_LIDS.test(channel)
  return Object.fromEntries(Object.entries(gesture).filter(([channel]) => !ofFace(channel)))
}
