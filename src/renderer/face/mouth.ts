import { approach, unit } from '../../skeleton/easing'
import type { Avatar3D } from '../avatar3d'
import type { FrameState } from '../frame-state'
import {
  addChannels,
  type FaceChannel,
  type FaceWeights,
  setChannel,
  VISEMES,
  type Viseme,
  visemeChannel,
} from './face-channels'

type Recipe = Readonly<Partial<Record<FaceChannel, number>>>

/** The face shapes that stand in for a viseme the rig has no morph for. */
export const VISEME_RECIPES: Readonly<Record<Viseme, Recipe>> = Object.freeze({
  sil: {},
  PP: { mouthClose: 0.55, mouthPressLeft: 0.5, mouthPressRight: 0.5, jawOpen: 0.04 },
  FF: { mouthRollLower: 0.65, mouthFunnel: 0.1, jawOpen: 0.08 },
  TH: { jawOpen: 0.16, tongueOut: 0.45, mouthStretchLeft: 0.1, mouthStretchRight: 0.1 },
  DD: { jawOpen: 0.2, mouthStretchLeft: 0.15, mouthStretchRight: 0.15 },
  kk: { jawOpen: 0.26 },
  CH: { jawOpen: 0.14, mouthFunnel: 0.35, mouthPucker: 0.2 },
  SS: {
    jawOpen: 0.1,
    mouthStretchLeft: 0.35,
    mouthStretchRight: 0.35,
    mouthSmileLeft: 0.1,
    mouthSmileRight: 0.1,
  },
  nn: { jawOpen: 0.15, mouthStretchLeft: 0.1, mouthStretchRight: 0.1 },
  RR: { jawOpen: 0.2, mouthFunnel: 0.35, mouthPucker: 0.15 },
  aa: { jawOpen: 0.72, mouthStretchLeft: 0.08, mouthStretchRight: 0.08 },
  E: {
    jawOpen: 0.36,
    mouthStretchLeft: 0.4,
    mouthStretchRight: 0.4,
    mouthSmileLeft: 0.15,
    mouthSmileRight: 0.15,
  },
  ih: {
    jawOpen: 0.2,
    mouthSmileLeft: 0.3,
    mouthSmileRight: 0.3,
    mouthStretchLeft: 0.2,
    mouthStretchRight: 0.2,
  },
  oh: { jawOpen: 0.5, mouthFunnel: 0.6, mouthPucker: 0.2 },
  ou: { jawOpen: 0.24, mouthPucker: 0.8, mouthFunnel: 0.5 },
})

/** How far each vowel opens the jaw, beside "aa". */
const VOWEL_JAW: Readonly<Partial<Record<Viseme, number>>> = Object.freeze({
  aa: 1,
  E: 0.5,
  ih: 0.35,
  oh: 0.75,
  ou: 0.4,
})

/** Time constants of a mouth shape that comes and goes, ms. The detector's shapes are timed, the others guessed. */
const EASE = Object.freeze({ 'audio-model': { in: 22, out: 32 }, fallback: { in: 38, out: 64 } })
const INTENSITY_EASE = 60 // ms

const QUIETEST = 0.58 // articulation of the softest voice
/** How far the faintest vowel opens her mouth, beside a stressed one. */
const MUMBLED = 0.4
const BOLD = 1.1 // vowels are shown larger than life
const SMALL_PICTURE = Object.freeze({ from: 850, to: 300 }) // her height on screen, pixels
const SMALL_BOOST = 0.22
const JAW = Object.freeze({ usual: 0.065, smallBoost: 0.17 })
const UNSEEN = 0.002

type Speaker = Pick<Avatar3D, 'visemeWeights' | 'smooth'> & {
  readonly channels: { has(channel: string): boolean }
}

/**
 * Adds her speech to the face. Every viseme eases on its own, so that a fast run of them blends
 * through real shapes in between. `elapsed` in ms, `height` is hers on the screen in pixels.
 */
export function moveMouth(
  speaker: Speaker,
  weights: FaceWeights,
  state: Partial<FrameState>,
  elapsed: number,
  height: number,
): void {
  const { visemeWeights, smooth, channels } = speaker
  smooth.intensity = approach(smooth.intensity, unit(state.intensity), elapsed, INTENSITY_EASE)
  const articulation = QUIETEST + (1 - QUIETEST) * smooth.intensity
  const boost = unit((SMALL_PICTURE.from - height) / (SMALL_PICTURE.from - SMALL_PICTURE.to))
  // On the plain voice level the weights themselves tell how loud she is.
  const stress = state.lipSyncSource ? MUMBLED + (1 - MUMBLED) * smooth.intensity ** 2 : 1
  const vowelGain = Math.min(1, stress * (BOLD + SMALL_BOOST * boost))
  const ease = EASE[state.lipSyncSource ?? 'fallback']
  for (const viseme of VISEMES) {
    const target = wanted(state, viseme)
    const before = visemeWeights[viseme]
    visemeWeights[viseme] = approach(before, target, elapsed, target > before ? ease.in : ease.out)
  }

  // Lips that meet or touch her teeth do so wholly, however softly she speaks. The vowel that still fades gives way:
  // it would hold them some millimetres apart, and nobody would see a "p".
  const free = 1 - unit(visemeWeights.PP + visemeWeights.FF)
  let openVowels = 0
  for (const viseme of VISEMES) {
    const weight = visemeWeights[viseme]
    if (viseme === 'sil' || weight < UNSEEN) continue
    const jaw = VOWEL_JAW[viseme]
    const held = viseme === 'PP' || viseme === 'FF'
    const shown = held ? weight : weight * free * (jaw === undefined ? articulation : vowelGain)
    if (channels.has(visemeChannel(viseme))) {
      setChannel(weights, visemeChannel(viseme), shown)
      openVowels += (jaw ?? 0) * shown
    } else addChannels(weights, VISEME_RECIPES[viseme], shown)
  }
  if (state.speaking) setChannel(weights, 'jawOpen', openVowels * (JAW.usual + JAW.smallBoost * boost))
}

function wanted({ viseme, visemeWeights }: Partial<FrameState>, of: Viseme): number {
  if (visemeWeights) return unit(visemeWeights[of])
  return viseme === of && of !== 'sil' ? 1 : 0
}
