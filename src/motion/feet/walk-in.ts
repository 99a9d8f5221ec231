import { smoothstep } from '../../options/easing'
import type { FootReading } from './foot-reading'
import type { Footing, WalkIn } from './footing'
import { poseLegs } from './legs'
import { FOOTING } from './tuning'

/**
 * Lifts the foot of a walk's first step while the walk fades in: mixed with a stance, its step would
 * scrape over the floor.
 */
export function liftFirstStep(footing: Footing, { swing, ms }: WalkIn): void {
  const foot = footing.feet[swing]
  const { src } = foot
  if (footing.keyChanged || !footing.walkFloor) footing.walkFloor = src
  const risen = heightOver(src, footing.walkFloor)
  const wanted = clearance(ms / 1000) * footing.unit
  if (wanted <= risen + 1e-6) return
  foot.drawn = { ...src, y: src.y + wanted - risen }
  poseLegs(footing, [swing])
}

/** For legs of the usual length, metres. `t` in seconds since the fade began. */
function clearance(t: number): number {
  const { WALK_LIFT, WALK_RISE, WALK_IN, WALK_FALL } = FOOTING
  const fall = smoothstep((t - WALK_IN + WALK_FALL) / WALK_FALL)
  return WALK_LIFT * smoothstep(t / WALK_RISE) * (1 - fall)
}

function heightOver(foot: FootReading, floor: FootReading): number {
  const heel = foot.y - floor.y
  return foot.ball && floor.ball ? Math.min(heel, foot.ball.y - floor.ball.y) : heel
}
