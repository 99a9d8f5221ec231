/*
 * Runs one joint through a row of frames and checks, in degrees, what it shows when its target
 * jumps, moves steadily or steps unannounced. Turns are about a single axis, so one number stands
 * for a rotation. The frames go in order through the same joint, because its answer depends on the
 * ones before.
 */
import { Quaternion, Vector3 } from 'three'
import { describe, expect, it } from 'vitest'
import { JointInertia } from './joint-inertia'

const X = new Vector3(1, 0, 0)
const about = (degrees: number) => new Quaternion().setFromAxisAngle(X, (degrees * Math.PI) / 180)
const degreesOf = (q: Quaternion) => (2 * Math.atan2(q.x, q.w) * 180) / Math.PI
const TOGETHER = { omega: 9, zeta: 1 }

/** A joint shown frame after frame at 60 a second; `target` gives degrees for each frame's number. */
function shown(
  frames: number,
  target: (i: number) => number,
  switched: (i: number) => boolean = () => false,
) {
  const joint = new JointInertia()
  return Array.from({ length: frames }, (_, i) =>
    degreesOf(joint.step(about(target(i)), 1 / 60, switched(i), TOGETHER)),
  )
}

/**
 * After the slice `path[i]` is the frame before `angle`, so a negative result means that the joint
 * turned back somewhere.
 */
const leastRise = (path: readonly number[]) => Math.min(...path.slice(1).map((angle, i) => angle - path[i]))

describe('a joint whose target jumps', () => {
  it('stays where it is, and is there within a second', () => {
    const path = shown(
      80,
      (i) => (i < 10 ? 0 : 40),
      (i) => i === 10,
    )
    expect(path[10]).toBeCloseTo(0, 6)
    // Half a second at rate 9 without overshoot leaves (1 + 4.5) · e^-4.5 of the 40 degrees, about
    // 2.4.
    expect(Math.abs(path[10 + 30] - 40)).toBeLessThan(2.6)
    expect(Math.abs(path[10 + 42] - 40)).toBeLessThan(0.7)
    expect(leastRise(path)).toBeGreaterThan(-1e-9)
  })

  it('goes on turning the way it was', () => {
    // One and a half degrees a frame, and then a target that rests a little ahead.
    const path = shown(
      80,
      (i) => (i < 20 ? i * 1.5 : 60),
      (i) => i === 20,
    )
    expect(leastRise(path)).toBeGreaterThan(-1e-9)
  })

  it('is left alone when the switch doesn’t concern it, and when it moves by itself', () => {
    const path = (i: number) => 30 * Math.sin(i / 8)
    // An announced switch counts only beyond 2.5 degrees off the predicted path; this sine strays
    // by less than one.
    const off = shown(60, path, (i) => i % 7 === 0).map((angle, i) => Math.abs(angle - path(i)))
    expect(Math.max(...off)).toBeLessThan(1e-6)
  })

  it.each([
    [10, false],
    [7, true],
  ])('by %i° unannounced shows it at once: %s', (jump, atOnce) => {
    // From rest, 8 radians a second allow about 7.6 degrees in one frame: 7 passes as the joint's
    // own motion, 10 is caught.
    const path = shown(5, (i) => (i < 4 ? 0 : jump))
    expect(path[4]).toBeCloseTo(atOnce ? jump : 0, 6)
  })
})
