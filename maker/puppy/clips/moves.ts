import type { Motion } from '../../motion/bake'
import { mod, ramp } from '../../motion/curve'
import type { Layer, Pose } from '../../motion/pose'
import type { Gait } from '../../motion/strides'
import type { PuppyPose } from './poses'

const wave = (time: number, hertz: number, late = 0) => Math.sin(2 * Math.PI * (hertz * time - late))

/** Something that comes and goes: eased in from `from`, out by `to`, seconds. */
export function during(layer: Layer, from: number, to: number, ease = 0.25): Layer {
  return (time) => scaled(layer(time), ramp(time, from, from + ease) * (1 - ramp(time, to - ease, to)))
}

function scaled(pose: Pose, by: number): Pose {
  return Object.fromEntries(
    Object.entries(pose).map(([part, channels]) => [
      part,
      Object.fromEntries(Object.entries(channels).map(([name, value]) => [name, value * by])),
    ]),
  )
}

/** A wag that starts in the hips and ends in the tail. */
export function wag(hertz: number, degrees: number, hips = 3): Layer {
  return (time) => ({
    body: { turn: hips * wave(time, hertz) },
    spine: { turn: -1.3 * hips * wave(time, hertz) },
    tail: { turn: degrees * wave(time, hertz, 0.14), tilt: 0.85 * degrees * wave(time, hertz, 0.14) },
  })
}

/** Breath that fills her chest; `seconds` from one to the next. */
export function breath(seconds: number, depth = 1.5): Layer {
  return (time) => {
    const full = 0.5 - 0.5 * Math.cos((2 * Math.PI * time) / seconds)
    return { body: { swell: depth * full, y: 0.08 * depth * full }, head: { pitch: -0.6 * depth * full } }
  }
}

/** Any channel swinging: `hertz` times a second, `late` parts of a swing behind. */
export function swing(part: string, channel: string, amount: number, hertz: number, late = 0): Layer {
  return (time) => ({ [part]: { [channel]: amount * wave(time, hertz, late) } })
}

/** Bobs on every beat: quick down, slower up, never below. */
export function bounce(beat: number, depth: number, late = 0): Layer {
  return (time) => {
    const phase = mod(time / beat - late, 1)
    const down = Math.sin(Math.PI * phase ** 0.7) ** 1.5
    return { body: { y: -depth * down } }
  }
}

export interface Aside {
  /** One lap, seconds: a whole number of steps and of everything that swings in it. */
  readonly lap: number
  /** How far she turns, degrees to her left, and where (cm) the whole of her is then in the middle. */
  readonly turn: number
  readonly x: number
  /** How long she takes to step round, seconds. */
  readonly round: number
}

/**
 * A loop in which she steps round to show her other end, and back before it starts again. `turned` is what she does
 * only there.
 */
export function aside(
  { lap, turn, x, round }: Aside,
  turned: readonly Layer[],
): Pick<Motion, 'seconds' | 'loop' | 'path' | 'gait'> & { readonly layers: readonly Layer[] } {
  const share = (time: number) => {
    const since = mod(time, lap)
    return ramp(since, 0.1, 0.1 + round) * (1 - ramp(since, lap - round, lap))
  }
  return {
    seconds: lap,
    loop: true,
    path: (time) => ({ x: x * share(time), z: 0, turn: turn * share(time) }),
    gait: {
      period: 0.3,
      stance: 0.5,
      lift: 1.8,
      flick: 6,
      lands: { foreL: 0, hindR: 0.05, foreR: 0.5, hindL: 0.55 },
    },
    layers: turned.map((layer) => (time) => scaled(layer(time), share(time))),
  }
}

/**
 * Upright she faces the viewer, so that no paw hides an eye, on a spot ahead of her own: her forepaws leave the shade
 * that she stands in.
 */
export const toViewer = (there: readonly [number, number], back: readonly [number, number]) =>
  across(25, -2.5, there, back, 2)

/** Small quick steps, low and flat: in a crouch her short hind legs would fold inside out. */
export const SHUFFLE: Gait = {
  period: 0.3,
  stance: 0.5,
  lift: 1.5,
  flick: 6,
  lands: { hindL: 0, foreR: 0.05, hindR: 0.5, foreL: 0.55 },
}

/**
 * Steps that take her round and back: `turn` degrees to her left, her spot `x` cm to her left meanwhile. What happens
 * along her back can't be seen from ahead.
 * @param there when she turns, from and to, seconds
 * @param back when she turns back
 * @param z how far her spot is ahead meanwhile, cm
 */
export function across(
  turn: number,
  x: number,
  there: readonly [number, number],
  back: readonly [number, number],
  z = 0,
): Pick<Motion, 'path' | 'gait'> {
  return {
    path: (time) => {
      const share = ramp(time, ...there) * (1 - ramp(time, ...back))
      return { x: x * share, z: z * share, turn: turn * share }
    },
    gait: {
      ...SHUFFLE,
      from: there[0] - 0.05,
      to: back[1] + 0.1,
    },
  }
}

export interface Jump {
  /** When she leaves the floor, and for how long, seconds. */
  readonly at: number
  readonly air: number
  /** cm */
  readonly height: number
}

/** A jump off all fours: she gathers, is thrown up, tucks her paws, lands soft. Takes 0.25 s before and after. */
export function jump({ at, air, height }: Jump): (readonly [number, PuppyPose])[] {
  const speed = (4 * height) / air
  const land = at + air
  const fore = (pose: PuppyPose['foreL']): PuppyPose => ({ foreL: pose, foreR: pose })
  const hind = (pose: PuppyPose['hindL']): PuppyPose => ({ hindL: pose, hindR: pose })
  const lift = (4 * (height - 1)) / (air - 0.05)
  return [
    [at - 0.25, { body: { pitch: 0 }, ears: { tilt: 0 } }],
    [at - 0.1, { body: { y: -4.2, pitch: 3 } }],
    [at, { body: { y: [0.6, speed], pitch: -8 } }],
    [at - 0.02, fore({ y: [0, 0, lift], pitch: 0 })],
    [at + 0.02, hind({ y: [0, 0, lift], pitch: 0 })],
    [at + air / 2, { ...fore({ pitch: 30 }), ...hind({ pitch: 30 }), ears: { tilt: 12 } }],
    [land - 0.01, { ...fore({ y: [0, -lift, 0], pitch: 0 }), ...hind({ y: [0, -lift, 0], pitch: 0 }) }],
    [land, { body: { y: [0.6, -speed], pitch: 5 } }],
    [land + 0.09, { body: { y: -3.8 } }],
    [land + 0.25, { body: { y: 0, pitch: 0 }, ears: { tilt: 0 } }],
  ]
}

/** One jump after another: she gathers for the next one as she lands. */
export const jumps = (...all: readonly Jump[]) =>
  all.flatMap((one, i) => (i < all.length - 1 ? jump(one).slice(0, -1) : jump(one)))
