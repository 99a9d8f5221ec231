/*
 * Checks on a model body that resting hands are brought out of the thighs, and that a planned arm
 * movement goes round the head or is refused. Turns become frames through the skeleton, and frames
 * become bone matrices through `PosedBones`, from which the clearance checks and wrist distances
 * are taken. The rest pose serves as the base of the poses and as the start of both planned
 * movements.
 */
import { Vector3 } from 'three'
import { expect, it } from 'vitest'
import { boneModel, posedBones, rotations, type Turns } from '../../../test/fixtures/body'
import { createPoseTransition } from '../../options/avatar3d-pose-transition'
import { armOf, reach } from '../../poses/body/reach'
import { TurnedPose } from '../../poses/body/turned-pose'
import type { Frames } from '../../skeleton/frames'
import { PoseSkeleton } from '../../skeleton/pose-skeleton'
import { PosedBones } from '../posed-bones'
import { planArmPath } from './arm-path'
import { assertClearance } from './body-clearance'
import { clearRestingHands } from './clear-resting-hands'
import { tableOf } from './lay-arm'

const bones = posedBones(boneModel())
const rest = bones.map((bone) => bone.rest)
const skeleton = new PoseSkeleton(bones, rest)
const pose = (turns: Turns) => skeleton.frames({ root: [0, 0, 0], rotations: rotations(turns) }, rest)
/**
 * The offset counts in the head bone's own space; the second test brings it into the model's with
 * that bone's matrix.
 */
const head = { offset: new Vector3(0, 0.12, 0), radius: 0.135 }
/**
 * Each call makes its own `PosedBones`, because `read` writes over the matrices of the pose
 * before.
 */
const table = (frames: Frames) => tableOf(new PosedBones(bones).read(frames))
const wrist = (frames: Frames) => new Vector3().setFromMatrixPosition(table(frames).get('hand.l')!)
const plan = (from: Frames, to: Frames) =>
  planArmPath(bones, from, to, createPoseTransition(bones, from, to).sample, head)

it('moves hanging hands out of her thighs, just so far, and leaves those that are clear', () => {
  // This pose must fail the check first, or the clearing below would prove nothing.
  const sunk = pose({ 'upperArm.l': ['z', -42], 'upperArm.r': ['z', 42] })
  expect(() => assertClearance(table(sunk), head)).toThrow(/^This pose would bring the \w+ into the \w+\./)
  const cleared = clearRestingHands(bones, sunk, head)
  expect(() => assertClearance(table(cleared), head, 0.016)).not.toThrow()
  expect(wrist(cleared).distanceTo(wrist(sunk))).toBeLessThan(0.12)
  // A pose that is already clear comes back as the same object, not as an equal copy.
  expect(clearRestingHands(bones, cleared, head)).toBe(cleared)
})

it('takes a hand over the ear to the back of her head', () => {
  const skull = head.offset.clone().applyMatrix4(table(rest).get('head.x')!)
  const turned = new TurnedPose(skeleton, { root: [0, 0, 0], rotations: {} })
  // `reach` changes `turned` in place, so `done` may be asked only after it.
  reach(
    turned,
    'l',
    armOf('l'),
    skull.clone().add(new Vector3(0.18, -0.05, -0.22)),
    new Vector3(0.36, 0.2, 0),
  )
  const behind = skeleton.frames(turned.done(), rest)
  const { duration, sample } = plan(rest, behind)
  expect(duration).toBe(2100)
  expect([sample(0), sample(1)]).toEqual([rest, behind])
  let last = wrist(rest)
  for (let i = 1; i <= 120; i++) {
    const at = wrist(sample(i / 120))
    // The head's radius is 0.135, so the wrist's centre keeps 2 cm more than that from the
    // skull's.
    expect(at.distanceTo(skull)).toBeGreaterThan(0.155)
    // Between two of the 120 samples the wrist may not leap; `last` starts at sample 0, so the
    // first step counts too.
    expect(at.distanceTo(last)).toBeLessThan(0.05)
    last = at
  }
  // Through her chest there is no way.
  expect(() => plan(rest, pose({ 'upperArm.l': ['y', -130] }))).toThrow(/Try/)
})
