/*
 * Exchanges the limbs and the sides named in contacts, and reverses the angles that go sideways or
 * round; lean, nod and the remaining fields pass through.
 */
import type { WrittenPoseSpec } from './written-pose'

const OTHER: Readonly<Record<string, string>> = { left: 'right', right: 'left' }
/**
 * Only a side at the start is exchanged: "left_hip" becomes "right_hip", "floor" stays.
 */
const otherSide = (place: string): string => place.replace(/^(?:left|right)/, (side) => OTHER[side])
/**
 * A missing angle stays missing, and 0 doesn’t become -0.
 */
const turned = (angle: number | undefined): number | undefined => angle && -angle

/** A pose with her left and right exchanged: a tree on the other leg. */
export function mirrored(pose: WrittenPoseSpec): WrittenPoseSpec {
  const { body, spine, head, left, right, contacts, ...same } = pose
  return {
    ...same,
    ...(body && { body: { ...body, turn: turned(body.turn), tilt: turned(body.tilt) } }),
    ...(spine && { spine: { ...spine, side: turned(spine.side), twist: turned(spine.twist) } }),
    ...(head && { head: { ...head, tilt: turned(head.tilt), turn: turned(head.turn) } }),
    left: right,
    right: left,
    contacts: contacts?.map(({ part, on, ...touch }) => ({
      ...touch,
      part: otherSide(part),
      on: otherSide(on),
    })),
  }
}
