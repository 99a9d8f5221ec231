import type { ArmKind } from './arm-kinds'
import type { HeadTurn } from './held-pose'

/** A small posture that she takes by herself for a while, as somebody who listens does. */
export interface Posture {
  readonly stance: 'attentive' | 'easy'
  /** Radians. */
  readonly head: HeadTurn
  readonly arms?: { readonly l?: ArmKind; readonly r?: ArmKind }
}

const AHEAD = { yaw: 0, pitch: 0, roll: 0 }

export const POSTURES = Object.freeze({
  attentive: { stance: 'attentive', head: { ...AHEAD, roll: -0.065, pitch: -0.025 } },
  empathy: { stance: 'attentive', head: { ...AHEAD, roll: 0.045, pitch: -0.07 } },
  thoughtful: { stance: 'easy', head: { ...AHEAD, yaw: 0.08, pitch: -0.015 } },
  open: { stance: 'easy', head: { ...AHEAD, roll: -0.025 }, arms: { r: 'open' } },
  celebrate: { stance: 'easy', head: { ...AHEAD, pitch: 0.035 }, arms: { l: 'open', r: 'open' } },
} satisfies Readonly<Record<string, Posture>>)

export type PostureName = keyof typeof POSTURES

/** How long she keeps one, and how soon another may follow (ms). */
export const POSTURE_LASTS = 9000
export const POSTURE_PAUSE = 8000
