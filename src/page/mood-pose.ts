import { withoutPose } from '../options/look-selection'
import { startStance } from '../options/stance'
import type { Page } from './page'

/**
 * Puts her in a pose of hers until it is called with null, unless one was chosen for her. False when she has none of that
 * name.
 */
export function standIn({ avatar, atEase }: Page, pose: string | null): boolean {
  const { options } = avatar ?? {}
  if (!options || (pose !== null && !options.poses.has(pose))) return false
  if (!atEase) return true
  options.inMood = pose !== null
  const { selection } = options
  const look = pose === null ? selection : { ...withoutPose(selection), body: pose }
  startStance(options, look, performance.now())
  // Her idle cycle would take her out of it.
  options.nextPlaybackAt = pose === null ? null : Number.POSITIVE_INFINITY
  return true
}
