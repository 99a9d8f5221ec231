import { HEAD_AHEAD, type HeadTurn } from '../held-pose'
import type { ArmKind } from './arm-kinds'
import { AS_SHE_IS, type MadePoseSpec } from './pose-in-words'

const posture = (id: string, head: Partial<HeadTurn>, l: ArmKind | 'keep' = 'keep', r = l): MadePoseSpec => ({
  body: { kind: 'stance', id, amount: 0 },
  arms: { l: { ...AS_SHE_IS.arms.l, place: l }, r: { ...AS_SHE_IS.arms.r, place: r } },
  head: { ...HEAD_AHEAD, ...head },
})

/** Small postures that she takes by herself for a while, as somebody who listens does. */
export const POSTURES = Object.freeze({
  attentive: posture('attentive', { roll: -0.065, pitch: -0.025 }),
  empathy: posture('attentive', { roll: 0.045, pitch: -0.07 }),
  thoughtful: posture('easy', { yaw: 0.08, pitch: -0.015 }),
  open: posture('easy', { roll: -0.025 }, 'keep', 'open'),
  celebrate: posture('easy', { pitch: 0.035 }, 'open'),
} satisfies Readonly<Record<string, MadePoseSpec>>)

export type PostureName = keyof typeof POSTURES

/** How long she keeps one, and how soon another may follow (ms). */
export const POSTURE_LASTS = 9000
export const POSTURE_PAUSE = 8000
