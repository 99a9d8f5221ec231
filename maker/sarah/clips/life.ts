import { ramp } from '../../motion/curve'
import type { Layer, Pose } from '../../motion/pose'

/** What never stops in a living body. Every count of beats is for the whole clip, so that loops close. */
export interface Life {
  readonly seconds: number
  /** Breaths in the clip; about one in four seconds at rest. */
  readonly breaths: number
  /** How deep she breathes, 1 at rest. */
  readonly depth?: number
  /** A clip that ends begins and ends in her stance. */
  readonly loop?: boolean
  /** Between these seconds she falls asleep and wakes: only her breath goes on. */
  readonly asleep?: readonly [from: number, to: number]
}

/** How long it takes until she keeps still, seconds. */
const DROPS_OFF = 1

const wave = (time: number, period: number, late = 0) => Math.sin((2 * Math.PI * time) / period - late)

/** Breath in chest, shoulders and arms; a small sway over her feet; fingers that are never quite still. */
export function alive({ seconds, breaths, depth = 1, loop = false, asleep }: Life): Layer {
  const breath = seconds / breaths
  const sway = seconds / Math.max(1, Math.round(breaths * 0.6))
  const play = seconds / Math.max(1, Math.round(breaths * 1.4))
  return (time): Pose => {
    const fade = loop ? 1 : ramp(time, 0, 0.5) * (1 - ramp(time, seconds - 0.5, seconds))
    // In faster than out, with a rest before the next.
    const air = fade * depth * (wave(time, breath, 1.2) + 0.22 * wave(time, breath / 2, 0.4))
    const awake = fade * (asleep ? 1 - slumber(time, asleep) : 1)
    const rock = awake * wave(time, sway)
    const finger = (late: number) => awake * 2.6 * wave(time, play, late)
    const hand = (late: number) => ({
      index1: finger(late),
      middle1: finger(late + 0.5),
      ring1: finger(late + 1),
      pinky1: finger(late + 1.4),
      index0: finger(late + 2) * 0.6,
      pinky0: finger(late + 3) * 0.7,
      thumb1: finger(late + 2.4) * 0.6,
    })
    return {
      body: { x: 0.35 * rock, tilt: 0.25 * rock },
      spine: { tilt: -0.3 * rock },
      chest: { pitch: -1.3 * air },
      head: { pitch: 0.5 * air, tilt: 0.4 * rock },
      shoulderL: { up: 1.3 * air, ahead: -0.6 * air },
      shoulderR: { up: 1.3 * air, ahead: -0.6 * air },
      armL: { tilt: 0.5 * air },
      armR: { tilt: -0.5 * air },
      fingersL: hand(0),
      fingersR: hand(1.7),
    }
  }
}

const slumber = (time: number, [from, to]: readonly [number, number]) =>
  ramp(time, from, from + DROPS_OFF) * (1 - ramp(time, to - DROPS_OFF, to))
