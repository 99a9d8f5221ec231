import { keeperOf } from '../options/avatar3d-pose-transition'
import { footingFor } from '../options/stance'
import type { Avatar3DMotion } from './avatar3d-motion'

/** A clip that never has both feet down keeps her no longer than this, ms. */
const LONGEST = 1200

/**
 * Whether she is in the middle of a jump or a kick. Nothing else can take her there: her leg would leap, and she would
 * hang in the air. A walk lets her go at any step.
 */
export function isMidway({ active, options }: Avatar3DMotion, now: number): boolean {
  if (!active || active.clip.forwardSpeed > 0 || options.isTravelClip(active.id)) return false
  if (active.wantedAt !== null && now - active.wantedAt > LONGEST) return false
  const feet = footingFor(options)
  return feet ? feet.leaps() : keeperOf(options.bones).allFours?.leaps(options.drawn) === true
}
