/*
 * Drives `TalkRest.hold` frame by frame with made-up poses and checks how far an arm is opened and
 * how large a share of rest it gets. `talking` builds one dressed figure, one `TalkRest` and one
 * clock that runs on between calls, so the order of `run`, `pause` and `wear` within a test
 * matters. Angles are measured on the frames that come back, by the same `opening` for clip,
 * stance and result.
 */
import { Vector3 } from 'three'
import { expect, it } from 'vitest'
import { rotations, type Turns } from '../../../test/fixtures/body'
import { dressed } from '../../../test/fixtures/clothes'
import type { Frames } from '../../skeleton/frames'
import { PoseSkeleton } from '../../skeleton/pose-skeleton'
import { opening } from '../arm-bones'
import { PosedBones } from '../posed-bones'
import { TalkRest } from './talk-rest'

/** Her talking frames at 60 a second. */
function talking() {
  const her = dressed()
  const { avatar, options } = her
  const { bones, idle } = options
  const skeleton = new PoseSkeleton(bones, idle)
  const base = options.natural()
  const { hold } = new TalkRest(avatar)
  const posed = new PosedBones(bones)
  const place = (name: string) =>
    new Vector3().setFromMatrixPosition(posed.matrices[bones.findIndex((bone) => bone.name === name)])
  // Shared by `run` and `pause`, so a second `run` continues the arm's past instead of starting
  // over.
  let now = 1000
  return {
    ...her,
    base,
    /** Her bare stance with her arms turned from it. */
    pose: (turns: Turns) => skeleton.frames({ root: [0, 0, 0], rotations: rotations(turns) }, idle),
    run(pose: Frames, seconds = 0) {
      // This frame comes at the time where the last run ended, so it adds no time; with `seconds`
      // 0 it is the single frame shown.
      let shown = hold(pose, { base, now })!
      for (let t = 0; t < seconds; t += 1 / 60) {
        now += 1000 / 60
        shown = hold(pose, { base, now })!
      }
      return { ...shown, open: openOf(shown.frames) }
    },
    openOf,
    pause() {
      // A whole second is longer than the 0.25 s that `hold` accepts as a step, so the next frame
      // is taken without a past.
      now += 1000
    },
  }
  function openOf(frames: Frames) {
    // Must come before `place`, which takes joint positions from the matrices that this read
    // leaves in `posed`.
    posed.read(frames)
    return opening(place('c_arm_twist.l'), place('c_forearm_stretch.l'), 'l')
  }
}

const WIDE: Turns = { 'upperArm.l': ['z', -15], 'upperArm.r': ['z', 15] }
const RAISED: Turns = { ...WIDE, 'forearm.l': ['x', -80] }

it('takes an arm that a clip leaves hanging to where it hangs in her stance, and leaves a gesture alone', () => {
  const { run, pose, base, openOf } = talking()
  const wide = pose(WIDE)
  expect(openOf(wide)).toBeGreaterThan(openOf(base) + 8)
  const { open, share } = run(wide, 1)
  expect(share.l).toBeCloseTo(1, 2)
  expect(open).toBeCloseTo(openOf(base), 0)
  const raised = pose(RAISED)
  const gesture = run(raised, 1)
  // Exactly 0, because `rest` then returns before it writes any frame of that arm.
  expect(gesture.share.l).toBe(0)
  expect(gesture.open).toBeCloseTo(openOf(raised), 5)
})

it('eases an arm in and out of its rest, and begins afresh after a pause', () => {
  const { run, pose, pause } = talking()
  run(pose(RAISED), 1)
  expect(run(pose(WIDE), 0.1).share.l).toBeLessThan(0.5)
  // Brings the share back down first, so that the full share after the pause can't be left over
  // from the run before.
  run(pose(RAISED), 1)
  pause()
  expect(run(pose(WIDE)).share.l).toBeCloseTo(1, 2)
})

it('opens an arm farther where the clip would lay its hand in the skirt that she puts on', () => {
  const { run, pose, skirt, wear, base, openOf } = talking()
  const close = pose({ 'upperArm.l': ['z', -34], 'upperArm.r': ['z', 34] })
  expect(run(close, 1).open).toBeCloseTo(openOf(base), 0)
  const { frames } = wear(skirt)
  // Compared with the frames from `wear`, since `base` was taken before she put the skirt on.
  expect(run(close, 1).open).toBeCloseTo(openOf(frames), 0)
})

it('keeps her hands out of what they are led round at her hips', () => {
  const { run, pose, avatar, trousers, wear, options, openOf } = talking()
  const close = pose({ 'upperArm.l': ['z', -34], 'upperArm.r': ['z', 34] })
  const before = run(close, 1).open
  const radii = [0.24, 0.14] as const
  const envelope = { bone: 'root.x', bottom: 0.6, top: 1, radiusBottom: radii, radiusTop: radii }
  // Cloned because three.js updates `matrixWorld` in place, while this has to stay the matrix of
  // the rest.
  const restWorld = options.nodes.get('root.x')![0].matrixWorld.clone()
  avatar.clearance = {
    hipEnvelope: { envelope: { ...envelope, centerXZ: [0, 0] }, restWorld },
    update() {},
  } as never
  const { frames } = wear(trousers)
  const { open } = run(close, 1)
  expect(open).toBeGreaterThan(before + 2)
  expect(Math.abs(open - openOf(frames))).toBeLessThan(1.5)
})
