import { legsInOrder } from './limbs'
import type { PosePart } from './read-poses'

const OF_LEGS = /\b(your|the) (front|back) (?=(?:hand|arm|elbow|leg|foot|knee)\b)/gi
/** "The other way round" is all of her pose. */
export const OTHER_WAY = /\b(?:to |in )?(?:the|your) (?:other|opposite) (?:side|way|direction)\b(?! round)/i
const GAZE = /\b(?:head|face|look|gaze|glance|eyes|chin|nose|stare)\b/i
const SIDEWAYS = /\b(?:lean|bend|tilt|tip|ear|curve)\b/i
/** Turned or tilted by less she faces neither side (degrees). */
const AHEAD = 5

/** A line with the sides that only her pose tells: "raise your back arm", "look the other way". */
export function byHerPose(line: string, pose: PosePart): string {
  const [front, back] = legsInOrder(pose)
  return line
    .replace(OF_LEGS, (_, your, which) => `${your} ${which.toLowerCase() === 'front' ? front : back} `)
    .replace(OTHER_WAY, (words) => {
      const left = leftwards(line, pose)
      return Math.abs(left) < AHEAD ? words : `to the ${left > 0 ? 'right' : 'left'}`
    })
}

/** How far she is turned or tilted to her left, in the way that a line speaks of (degrees). */
function leftwards(line: string, { head, body, spine, looksAt, looksAside }: PosePart): number {
  const isOfHead = GAZE.test(line)
  if (SIDEWAYS.test(line)) return isOfHead ? (head?.tilt ?? 0) : (body?.tilt ?? 0) + (spine?.side ?? 0)
  if (!isOfHead) return (body?.turn ?? 0) + (spine?.twist ?? 0)
  if (looksAt) return looksAt === 'left' ? 90 : -90
  return looksAside ?? head?.turn ?? 0
}
