import { wrapAngle } from '../skeleton/angles'
/** How far apart two headings are, 0 to half a turn. */
export const angleBetween = (a: number, b: number): number => Math.abs(wrapAngle(b - a))

/** A heading turned towards another by at most so much, the short way round. */
export function turnTowards(heading: number, goal: number, most: number): number {
  const left = wrapAngle(goal - heading)
  return wrapAngle(heading + Math.min(most, Math.max(-most, left)))
}
