import { Springs } from '../../skeleton/talk-smooth'
import type { AvatarTalk } from '../avatar-talk'
import type { TalkFrame } from '../talk-frame'
import { type BeatSample, stillSample } from './beat-strokes'

/** What talking adds to her head and does with her torso, radians. A positive pitch nods down; sway goes to her left. */
export interface TalkOutput {
  readonly head: { pitch: number; yaw: number; roll: number }
  readonly torso: { lean: number; sway: number }
  /** Where her eyes go from whom she talks to: parts of the distance, to her left and up. */
  readonly look: { x: number; y: number }
  /** Raises her brows (up to 1) or lowers them. */
  brow: number
}

/** Where a clip moves her by itself, beats add only this much. */
const OVER_PHRASES = Object.freeze({ head: 0.5, torso: 0.4 })
/** The slow sway of somebody who is present, radians. */
const SWAY = Object.freeze({ sway: 0.012, lean: 0.006, roll: 0.01 })
/** How quickly the output follows, a second. */
const OMEGA = 40
/** How much of her words shows in her head: all of it, in the subtle mode, and while something else has her body. */
const SIZE = Object.freeze({
  whole: 1,
  subtle: 0.6,
  busy: 0.4,
  /** How quickly it goes from one to another, a second. */
  omega: 6,
})
const RADIANS = Math.PI / 180

const HEAD = ['pitch', 'yaw', 'roll'] as const
const TORSO = ['lean', 'sway'] as const

/** Her head and torso while she talks: they beat with her stresses and are never quite still. */
export class TalkingTrunk {
  /** What her beats add in this frame. */
  readonly beats: BeatSample = stillSample()
  /** The same object in every frame. */
  readonly output: TalkOutput = {
    head: { pitch: 0, yaw: 0, roll: 0 },
    torso: { lean: 0, sway: 0 },
    look: { x: 0, y: 0 },
    brow: 0,
  }
  private readonly springs = new Springs(OMEGA)

  clear(): void {
    this.springs.clear()
  }

  /** `presence` is how much she is talking, 0 to 1. */
  step(talk: AvatarTalk, frame: TalkFrame, presence: number): TalkOutput {
    const { planner, style } = talk
    const { t, dt, busy, reduce } = frame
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
    this.bear(talk, frame)
    return output
  }

  /** Adds what her words do with her head. */
  private bear(talk: AvatarTalk, { t, dt, recent, busy }: TalkFrame): void {
    const { head, mode, style, sorrow, avatar, replies } = talk
    const { output } = this
    const bearing = head.step(t, recent && replies && style !== 'clips', sorrow)
    // Others take her body and let it go in the middle of a turn of her head.
    const wanted = busy ? SIZE.busy : mode === 'subtle' ? SIZE.subtle : SIZE.whole
    const size = this.springs.step('size', wanted, dt, SIZE.omega)
    output.head.yaw += bearing.turn * RADIANS * size
    output.head.pitch += bearing.nod * RADIANS * size
    output.head.roll += bearing.tilt * RADIANS * size
    output.look.x = bearing.lookX * size
    output.look.y = bearing.lookY * size
    output.brow = bearing.brow * size
    const clip = avatar.motion?.active
    if (!clip?.talk) return
    clip.bend.lean = bearing.lean * RADIANS * size
    clip.bend.turn = bearing.twist * RADIANS * size
    clip.bend.bow = bearing.bow * RADIANS * size
  }
}
