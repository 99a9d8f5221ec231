/*
 * Holds foldLimb to three promises on one limb measured by limbBones: it gives back the rest pose,
 * keeps its end in place while pulled long, and folds to the right side.
 */
import { Quaternion, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { foldLimb, limbBones } from './limb'

const ROOT = new Vector3(0.05, 0.135, 0.02)
const MIDDLE = new Vector3(0.054, 0.083, 0.016)
const END = new Vector3(0.056, 0.035, 0.024)
const BONES = limbBones(ROOT, MIDDLE, END, new Vector3(0, 0, -1))
const STILL = new Quaternion()
const STRETCH = 1.3

test('a limb that is asked for its place at rest is at rest', () => {
  const pose = foldLimb(BONES, ROOT, END, STILL, 0, STRETCH)
  // Exact because foldLimb subtracts `give`, the easing at rest.
  expect(pose.middle.distanceTo(MIDDLE)).toBeLessThan(1e-6)
  expect(pose.upper.angleTo(STILL)).toBeLessThan(1e-5)
  expect(pose.lower.angleTo(STILL)).toBeLessThan(1e-5)
})

test('its end stays on the target while it straightens and is pulled long, and its middle joint never snaps', () => {
  let before = foldLimb(BONES, ROOT, END, STILL, 0, STRETCH)
  // The bones total about 0.101 m, so the limb is straight after some 0.8 mm of lift; near 2 cm it
  // spans 0.12 m, still under 1.3 × 0.101 = 0.131.
  for (let lift = 0; lift < 0.02; lift += 0.0005) {
    const root = ROOT.clone().setY(ROOT.y + lift)
    const pose = foldLimb(BONES, root, END, STILL, 0, STRETCH)
    expect(pose.end.distanceTo(END)).toBeLessThan(1e-9)
    expect(pose.middle.distanceTo(before.middle)).toBeLessThan(0.0015)
    before = pose
  }
})

test('reaching ahead, an elbow that points back under her points down', () => {
  // 7 cm is less than the bones' 10, so the limb has to fold.
  const pose = foldLimb(BONES, ROOT, ROOT.clone().add(new Vector3(0, 0, 0.07)), STILL, 0, STRETCH)
  expect(pose.middle.y).toBeLessThan(ROOT.y - 0.02)
})
