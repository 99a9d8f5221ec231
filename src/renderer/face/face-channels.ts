import type { Mesh } from 'three'

/** One morph target that a face channel drives. */
export interface ChannelTarget {
  readonly mesh: Mesh
  /** The target's index among the mesh's morph targets. */
  readonly index: number
}

/** Face channel name to weight, 0..1. */
export type ChannelWeights = Readonly<Record<string, number>>

/** The weights one frame's face is gathered in, by channel name. */
export type FaceWeights = Map<string, number>

/** The mouth shapes of speech. "sil" is silence and never moves anything. */
export const VISEMES = Object.freeze([
  'sil',
  'PP',
  'FF',
  'TH',
  'DD',
  'kk',
  'CH',
  'SS',
  'nn',
  'RR',
  'aa',
  'E',
  'ih',
  'oh',
  'ou',
] as const)

export type Viseme = (typeof VISEMES)[number]

/** The channel that holds a viseme's own morphs. */
export const visemeChannel = (viseme: Viseme): string => `viseme:${viseme}`

/**
 * Each face channel with the morph names accepted for it, in lower case, best first:
 * the spellings of ARKit, VRChat and VRM exports, and plain words.
 */
export const CHANNEL_ALIASES = Object.freeze({
  eyeBlinkLeft: [
    'eyeblinkleft',
    'vrc.blink_left',
    'blink_l',
    'blink_left',
    'blinkleft',
    'fcl_eye_close_l',
    'eye_close_l',
    'eyeclose_l',
  ],
  eyeBlinkRight: [
    'eyeblinkright',
    'vrc.blink_right',
    'blink_r',
    'blink_right',
    'blinkright',
    'fcl_eye_close_r',
    'eye_close_r',
    'eyeclose_r',
  ],
  blink: ['blink', 'fcl_eye_close', 'eyesclosed', 'eyes_closed'],
  eyeLookUpLeft: ['eyelookupleft'],
  eyeLookDownLeft: ['eyelookdownleft'],
  eyeLookInLeft: ['eyelookinleft'],
  eyeLookOutLeft: ['eyelookoutleft'],
  eyeLookUpRight: ['eyelookupright'],
  eyeLookDownRight: ['eyelookdownright'],
  eyeLookInRight: ['eyelookinright'],
  eyeLookOutRight: ['eyelookoutright'],
  eyeWideLeft: ['eyewideleft'],
  eyeWideRight: ['eyewideright'],
  eyeSquintLeft: ['eyesquintleft'],
  eyeSquintRight: ['eyesquintright'],
  browInnerUp: ['browinnerup', 'fcl_brw_surprised'],
  browOuterUpLeft: ['browouterupleft'],
  browOuterUpRight: ['browouterupright'],
  browDownLeft: ['browdownleft'],
  browDownRight: ['browdownright'],
  mouthSmileLeft: ['mouthsmileleft'],
  mouthSmileRight: ['mouthsmileright'],
  mouthFrownLeft: ['mouthfrownleft'],
  mouthFrownRight: ['mouthfrownright'],
  cheekSquintLeft: ['cheeksquintleft'],
  cheekSquintRight: ['cheeksquintright'],
  noseSneerLeft: ['nosesneerleft'],
  noseSneerRight: ['nosesneerright'],
  jawOpen: ['jawopen'],
  mouthClose: ['mouthclose'],
  mouthFunnel: ['mouthfunnel'],
  mouthPucker: ['mouthpucker'],
  mouthRollLower: ['mouthrolllower'],
  mouthPressLeft: ['mouthpressleft'],
  mouthPressRight: ['mouthpressright'],
  mouthStretchLeft: ['mouthstretchleft'],
  mouthStretchRight: ['mouthstretchright'],
  tongueOut: ['tongueout'],
  smile: ['fcl_mth_fun', 'fcl_all_fun', 'joy', 'fun', 'happy'],
  sorrow: ['fcl_mth_sorrow', 'fcl_all_sorrow', 'sorrow', 'sad'],
  angry: ['fcl_all_angry', 'angry'],
} satisfies Record<string, readonly string[]>)

export type FaceChannel = keyof typeof CHANNEL_ALIASES

/** Each viseme with the morph names accepted for it, in lower case, best first. */
export const VISEME_ALIASES: Readonly<Record<Viseme, readonly string[]>> = Object.freeze({
  sil: ['vrc.v_sil', 'v_sil', 'viseme_sil', 'sil'],
  PP: ['vrc.v_pp', 'v_pp', 'viseme_pp', 'pp'],
  FF: ['vrc.v_ff', 'v_ff', 'viseme_ff', 'ff'],
  TH: ['vrc.v_th', 'v_th', 'viseme_th', 'th'],
  DD: ['vrc.v_dd', 'v_dd', 'viseme_dd', 'dd'],
  kk: ['vrc.v_kk', 'v_kk', 'viseme_kk', 'kk'],
  CH: ['vrc.v_ch', 'v_ch', 'viseme_ch', 'ch'],
  SS: ['vrc.v_ss', 'v_ss', 'viseme_ss', 'ss'],
  nn: ['vrc.v_nn', 'v_nn', 'viseme_nn', 'nn'],
  RR: ['vrc.v_rr', 'v_rr', 'viseme_rr', 'rr'],
  aa: ['vrc.v_aa', 'v_aa', 'viseme_aa', 'aa', 'a', 'fcl_mth_a'],
  E: ['vrc.v_ee', 'vrc.v_e', 'v_ee', 'v_e', 'viseme_e', 'viseme_ee', 'ee', 'e', 'fcl_mth_e'],
  ih: ['vrc.v_ih', 'v_ih', 'viseme_ih', 'viseme_i', 'ih', 'i', 'fcl_mth_i'],
  oh: ['vrc.v_oh', 'v_oh', 'viseme_oh', 'viseme_o', 'oh', 'o', 'fcl_mth_o'],
  ou: ['vrc.v_ou', 'v_ou', 'viseme_ou', 'viseme_u', 'ou', 'u', 'fcl_mth_u'],
})

/** Adds `value` to a channel, which never exceeds 1. Anything not above 0 changes nothing. */
export function setChannel(weights: FaceWeights, channel: string, value: number): void {
  if (!(value > 0)) return
  weights.set(channel, Math.min(1, (weights.get(channel) ?? 0) + value))
}

/** Adds every channel of `channels`, scaled. */
export function addChannels(weights: FaceWeights, channels: ChannelWeights, scale: number): void {
  for (const channel in channels) setChannel(weights, channel, channels[channel] * scale)
}

/** Joins channel maps: the strongest value of each channel wins. Channels at 0 or without a number are left out. */
export function mergeChannels(...sources: readonly (ChannelWeights | null | undefined)[]): ChannelWeights {
  const merged: FaceWeights = new Map()
  for (const source of sources) {
    for (const [channel, value] of Object.entries(source ?? {})) {
      if (!Number.isFinite(value) || value <= 0) continue
      merged.set(channel, Math.min(1, Math.max(merged.get(channel) ?? 0, value)))
    }
  }
  return Object.fromEntries(merged)
}

/** The channels a rig has, with the morph targets that each one drives. */
export type FaceChannels = ReadonlyMap<string, readonly ChannelTarget[]>

/** Whether her eyes can close apart: on some rigs both blink names drive one shared morph. */
export function eyesBlinkApart(channels: FaceChannels): boolean {
  const left = channels.get('eyeBlinkLeft')?.[0]
  const right = channels.get('eyeBlinkRight')?.[0]
  return !!left && !!right && (left.mesh !== right.mesh || left.index !== right.index)
}
