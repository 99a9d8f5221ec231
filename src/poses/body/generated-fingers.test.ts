/*
 * Checks finger generation on a small model whose closed hand is made here by bending left finger
 * joints, while its flat hand is simply the rest pose. Both become authored poses in a rig, and
 * the tests compare the generated frames with those two extremes, either joint by joint or as
 * positions in the model's space.
 */
import { Quaternion, Vector3 } from 'three'
import { expect, it } from 'vitest'
import { authored, bodyFrames, boneModel, posedBones } from '../../../test/fixtures/body'
import { authoredFrames, modelMatrices } from '../../options/authored-pose'
import type { AuthoredPose } from '../../options/character-library'
import { type Frames, parts } from '../../skeleton/frames'
import { PoseSkeleton } from '../../skeleton/pose-skeleton'
import { generatedFingers } from './generated-fingers'

const bones = posedBones(boneModel())
const rest = bones.map((bone) => bone.rest)
const skeleton = new PoseSkeleton(bones, rest)
const FINGER = /^(thumb|index|middle|ring|pinky)\d\.l$/
const fist: Frames = bones.map(({ name, rest }) => {
  if (!FINGER.test(name)) return rest
  const bent = new Quaternion().setFromAxisAngle(new Vector3(1, 0, 0), 1.2)
  // Multiplying on the right turns a joint about its own x axis and leaves its position alone.
  return parts(rest.m.clone().multiply(rest.m.clone().makeRotationFromQuaternion(bent)))
})
const hands = [
  authored(bones, fist, { id: 'a', label: 'Fist', group: 'leftHand' }),
  authored(bones, rest, { id: 'b', label: 'FLAT hand', group: 'leftHand' }),
]
const rigWith = (poses: readonly AuthoredPose[]) => ({
  bones,
  poses: new Map(poses.map((pose) => [pose.id, pose])),
  targetFor: (pose: AuthoredPose) => authoredFrames(bones, pose),
})

it('curls each finger by itself on a raised hand, between the artist’s flat hand and fist', () => {
  const raised = bodyFrames(skeleton, rest, { 'upperArm.l': ['z', 70] })
  // Curls are clamped to 0 to 1, so -0.2 stays flat, 1.4 gives the full 1.2 radians and 0.5 gives
  // 0.6.
  const curled = generatedFingers(rigWith(hands), raised, 'l', [-0.2, 1.4, 0.5, 0, 0])
  const turned = (name: string) => {
    const i = bones.findIndex((bone) => bone.name === name)
    return curled[i].q.angleTo(rest[i].q)
  }
  expect(['thumb2.l', 'index2.l', 'middle2.l', 'ring3.l'].map((name) => turned(name).toFixed(3))).toEqual([
    '0.000',
    '1.200',
    '0.600',
    '0.000',
  ])
  const [before, after] = [raised, curled].map((frames) => modelMatrices(bones, frames))
  bones.forEach(({ name }, i) => {
    // Identity, not equality: frames of other bones must be passed through untouched.
    if (!FINGER.test(name)) expect(curled[i]).toBe(raised[i])
    if (/1\.l$/.test(name) && FINGER.test(name)) {
      const at = [before, after].map((matrices) => new Vector3().setFromMatrixPosition(matrices[i]))
      expect(at[0].distanceTo(at[1])).toBeLessThan(1e-6)
    }
  })
})

it('opens a gap in the middle of her fingers, and leaves the others beside each other', () => {
  // The sixth number parts the fingers: at 1, middle and ring lean 0.25 radians in opposite
  // directions, 0.5 apart, but index and middle differ by only 0.14.
  const parted = generatedFingers(rigWith(hands), rest, 'l', [0, 0, 0, 0, 0, 1])
  const matrices = modelMatrices(bones, parted)
  const tip = (name: string) =>
    new Vector3().setFromMatrixPosition(matrices[bones.findIndex((bone) => bone.name === name)])
  const [index, middle, ring, pinky] = ['index3.l', 'middle3.l', 'ring3.l', 'pinky3.l'].map(tip)
  expect(middle.distanceTo(ring)).toBeGreaterThan(1.5 * index.distanceTo(middle))
  expect(middle.distanceTo(ring)).toBeGreaterThan(1.5 * ring.distanceTo(pinky))
})

it('needs both of those hands', () => {
  // With only the fist in the rig, the lookup of the flat hand fails and throws.
  expect(() => generatedFingers(rigWith([hands[0]]), rest, 'l', [0, 0, 0, 0, 0])).toThrow(/calibrated open/)
})
