import { smoothstep } from '../skeleton/easing'
import { besideSpeech } from '../skeleton/speech-presence'
import type { ClipExpression, MotionAction } from './avatar3d-motion'
import { clipSeconds } from './clip'
import type { ClipFace } from './motion-library'
import { armWeight } from './show-clip'

/** Seconds. */
const FACE = Object.freeze({ in: 0.35, out: 0.5 })
const MOST_CHANNELS = 24
/** Speech owns the mouth. */
const WHILE_SPEAKING = 0.25

/**
 * The face that a clip's entry asks for, faded in and out with the clip. `seconds` is clip time and
 * `speech` how much her speech has her mouth, 0 to 1.
 */
export function faceOf(
  action: MotionAction,
  face: ClipFace | undefined,
  seconds: number,
  speech: number,
): ClipExpression {
  const gain = presence(action, seconds)
  const mood = (value: unknown) => amount(value) * gain
  const expression: ClipExpression = {
    smile: mood(face?.smile),
    sad: mood(face?.sad),
    surprise: mood(face?.surprise),
    anger: mood(face?.anger),
  }
  const shown = besideSpeech(speech, WHILE_SPEAKING) * within(face?.spans, seconds)
  const channels = Object.entries(face?.channels ?? {})
    .filter(([, value]) => amount(value) > 0)
    .slice(0, MOST_CHANNELS)
    .map(([name, value]) => [name, mood(value) * shown])
  return channels.length ? { ...expression, channels: Object.fromEntries(channels) } : expression
}

function presence({ arm, clip, loop }: MotionAction, seconds: number): number {
  if (arm) return armWeight(arm, seconds)
  const out = loop ? 1 : smoothstep((clipSeconds(clip) - seconds) / FACE.out)
  return smoothstep(seconds / FACE.in) * out
}

/** How much shows of channels that a clip wears for parts of it only. */
function within(spans: ClipFace['spans'], seconds: number): number {
  if (!Array.isArray(spans)) return 1
  let most = 0
  for (const { from, to } of spans)
    most = Math.max(most, smoothstep((seconds - from) / FACE.in) * smoothstep((to - seconds) / FACE.out))
  return most
}

/** A weight from the library file: 0 to 1, and 0 for what is no number. */
function amount(value: unknown): number {
  return typeof value === 'number' && Number.isFinite(value) ? Math.min(1, Math.max(0, value)) : 0
}
