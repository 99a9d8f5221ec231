import { MathUtils } from 'three'
import { ramp } from './curve'
import type { Footing, Footings, PuppetRig } from './puppet'

/** How the ends of limbs take turns. */
export interface Gait {
  /** Seconds from one step of a limb to its next. */
  readonly period: number
  /** The share of a period that an end spends on the floor. */
  readonly stance: number
  /** How high an end is lifted, cm. */
  readonly lift: number
  /** When in the period each limb lands (0 to 1). A limb that isn't named stays where it is. */
  readonly lands: Readonly<Record<string, number>>
  /** How far toes point down as they leave the floor, degrees. */
  readonly flick?: number
  /** Marks time: lifts its ends also where they have nowhere to go. */
  readonly marks?: boolean
  /** Steps only between these times. */
  readonly from?: number
  readonly to?: number
}

/** Where the figure's own spot on the floor is at a time: cm, and degrees to her left. */
export type Path = (time: number) => { readonly x: number; readonly z: number; readonly turn: number }

/** Steps shorter than this are lifted less, cm. */
const SHORT_STEP = 1.5

/**
 * The footfalls of a figure that goes along a path. Each end lands where the middle of its stance will have it under
 * her, stays there exactly, and swings on to its next place.
 */
export function strides(rig: PuppetRig, gait: Gait, path: Path, time: number): Footings {
  const footings = new Map<string, Footing>()
  for (const limb of rig.limbs) {
    const lands = gait.lands[limb.name]
    if (lands === undefined) continue
    const rest = rig.rest[limb.joints[2]]
    const home = [rest.x * 100, rest.z * 100] as const
    const cycle = time / gait.period - lands
    const step = Math.floor(cycle)
    const phase = cycle - step
    const here = print(gait, path, home, lands, step)
    if (phase < gait.stance) {
      footings.set(limb.name, { ...here, y: 0, pitch: 0 })
      continue
    }
    const next = print(gait, path, home, lands, step + 1)
    const swing = (phase - gait.stance) / (1 - gait.stance)
    const going = ramp(swing, 0.04, 0.96)
    const length = Math.hypot(next.x - here.x, next.z - here.z)
    const began = (step + lands + gait.stance) * gait.period
    const marking =
      gait.marks && began >= (gait.from ?? -Infinity) - 1e-6 && began < (gait.to ?? Infinity) - 1e-6
    const effort = marking ? 1 : Math.min(1, length / SHORT_STEP)
    footings.set(limb.name, {
      x: MathUtils.lerp(here.x, next.x, going),
      z: MathUtils.lerp(here.z, next.z, going),
      turn: MathUtils.lerp(here.turn, next.turn, going),
      y: gait.lift * effort * Math.sin(Math.PI * swing) ** 1.5,
      pitch: (gait.flick ?? 30) * effort * ramp(swing, 0, 0.55) * (1 - ramp(swing, 0.45, 1)),
    })
  }
  return footings
}

/** Where an end stands on its nth step, away from its place at rest. */
function print(gait: Gait, path: Path, home: readonly [number, number], lands: number, step: number) {
  const middle = (step + lands + gait.stance / 2) * gait.period
  const { x, z, turn } = path(Math.min(Math.max(middle, gait.from ?? -Infinity), gait.to ?? Infinity))
  const angle = MathUtils.degToRad(turn)
  const [sin, cos] = [Math.sin(angle), Math.cos(angle)]
  return {
    x: home[0] * cos + home[1] * sin + x - home[0],
    z: home[1] * cos - home[0] * sin + z - home[1],
    turn,
  }
}
