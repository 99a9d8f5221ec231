import { Springs } from '../../skeleton/talk-smooth'
import type { AvatarTalk } from '../avatar-talk'
import type { TalkFrame } from '../talk-frame'
import { type BeatSample, stillSample } from './beat-strokes'

/** What talking adds to her head and does with her torso, radians. A positive pitch nods down; sway goes to her left. */
export interface TalkOutput {
  readonly head: { pitch: number; yaw: number; roll: number }
  readonly torso: { lean: number; sway: number }
}

/** Where a clip moves her by itself, beats add only this much. */
const OVER_PHRASES = Object.freeze({ head: 0.5, torso: 0.4 })
/** The slow sway of somebody who is present, radians. */
const SWAY = Object.freeze({ sway: 0.012, lean: 0.006, roll: 0.01 })
/** How quickly the output follows, a second. */
const OMEGA = 40

const HEAD = ['pitch', 'yaw', 'roll'] as const
const TORSO = ['lean', 'sway'] as const

/** Her head and torso while she talks: they beat with her stresses and are never quite still. */
export class TalkingTrunk {
  /** What her beats add in this frame. */
  readonly beats: BeatSample = stillSample()
  /** The same object in every frame. */
  readonly output: TalkOutput = { head: { pitch: 0, yaw: 0, roll: 0 }, torso: { lean: 0, sway: 0 } }
  private readonly springs = new Springs(OMEGA)

  clear(): void {
    this.springs.clear()
  }

  /** `presence` is how much she is talking, 0 to 1. */
  step({ planner, style }: AvatarTalk, { t, dt, busy, reduce }: TalkFrame, presence: number): TalkOutput {
    const { output, springs } = this
    planner.prune(t)
    const { head, torso } = planner.sample(t, this.beats)
    if (style === 'motion') {
      for (const channel of HEAD) head[channel] *= OVER_PHRASES.head
      for (const channel of TORSO) torso[channel] *= OVER_PHRASES.torso
    }
    torso.sway += presence * SWAY.sway * Math.sin(1.3 * t + 1.7 * Math.sin(0.37 * t))
    torso.lean += presence * SWAY.lean * Math.sin(0.9 * t + 1)
    head.roll += presence * SWAY.roll * Math.sin(0.7 * t + 2)
    // Whole clips bring their own; what is left of a style before them fades.
    const still = reduce || style === 'clips'
    for (const channel of HEAD) {
      output.head[channel] = springs.step(channel, still ? 0 : head[channel], dt)
    }
    for (const channel of TORSO) {
      output.torso[channel] = springs.step(channel, still || busy ? 0 : torso[channel], dt)
    }
    return output
  }
}
