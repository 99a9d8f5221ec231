/*
 * Swings a hanging thigh almost straight up, once slightly to each side, and compares the two
 * turns.
 */
import { Quaternion, Vector3 } from 'three'
import { expect, it } from 'vitest'
import { limbSwing } from './limb-swing'

const DOWN = new Vector3(0, -1, 0)
const ACROSS = new Vector3(1, 0, 0)

it('keeps the front of a thigh in front when she draws it to her chest, a little to either side', () => {
  const [left, right] = [1, -1].map((out) =>
    limbSwing(DOWN, new Vector3(0.2 * out, 0.97, 0.1).normalize(), ACROSS, new Quaternion()),
  )
  expect(left.angleTo(right)).toBeLessThan(0.5)
  // What faced +z at rest must face -z once the thigh is folded up.
  for (const swing of [left, right]) expect(new Vector3(0, 0, 1).applyQuaternion(swing).z).toBeLessThan(-0.9)
})
