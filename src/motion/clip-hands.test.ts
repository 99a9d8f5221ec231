/*
 * Checks how a clip's hands are folded into the forearm's range and how a calibration turn is
 * undone. Poses are built by turning one hand about its forearm from a bent-elbow pose, packed as
 * keyframes, corrected, and then read back in degrees, so input and result share one scale.
 */
import { Matrix4, Quaternion, Vector3 } from 'three'
import { describe, expect, it } from 'vitest'
import { talker } from '../../test/fixtures/talker'
import { supination } from '../hands/wrists/forearm-turn'
import { type Frames, parts } from '../skeleton/frames'
import { readForearm } from './arm-triples'
import type { PreparedClip } from './clip'
import { ClipHands } from './clip-hands'

const { motion, options, frames } = talker({})
const [arm] = motion.armTriples
const bent = frames({ 'forearm.l': ['x', -90], 'forearm.r': ['x', -90] })
const straight = readForearm(arm, bent)
const start = { deg: straight.deg, axis: straight.axis.clone() }

/** Both elbows bent, the left forearm read at so many degrees. */
function turnedTo(degrees: number): Frames {
  const turn = new Quaternion()
  // Only the difference from the bent pose's own reading is turned, so 20 asks for a reading of
  // 20, not 20 more.
  turn.setFromAxisAngle(start.axis, (supination(arm.model.side) * (degrees - start.deg) * Math.PI) / 180)
  return bent.map((frame, i) => {
    if (i !== arm.hand) return frame
    return parts(new Matrix4().compose(frame.p, turn.clone().multiply(frame.q), frame.s))
  })
}

/** A clip through these poses, a keyframe each. */
function clip(poses: readonly Frames[], loop = false): PreparedClip {
  // Matrix4 stores columns; transposing first makes the leading 12 numbers the top three rows,
  // without the constant last one.
  const rows = (pose: Frames) =>
    Float32Array.from(pose.flatMap(({ m }) => m.clone().transpose().elements.slice(0, 12)))
  return {
    frames: poses.map(rows),
    indices: options.bones.map((_, i) => i),
    fps: 30,
    loop,
    palm: null,
  } as unknown as PreparedClip
}

const read = (pose: Frames) => readForearm(arm, pose).deg

describe('the hands of a clip', () => {
  it('come back into what her forearms can do, the same whichever keyframe is read first', () => {
    const poses = Array.from({ length: 40 }, (_, i) => turnedTo(i * 9 - 180))
    const through = clip(poses)
    // Offsets are cached per ClipHands, so a new one for each pose makes every keyframe the first
    // one read.
    const inOrder = poses.map((pose, i) => read(new ClipHands(options.avatar).foldHands(pose, through, i)))
    const hands = new ClipHands(options.avatar)
    // One instance reads keyframes 39 down to 0; reversing the results lines them up with
    // `inOrder`.
    const backwards = poses.map((_, i) => read(hands.foldHands(poses[39 - i], through, 39 - i))).reverse()
    inOrder.forEach((degrees, i) => {
      expect(Math.abs(degrees)).toBeLessThan(85.1)
      expect(backwards[i]).toBeCloseTo(degrees, 9)
    })
    // Pose 20 was made at 20 * 9 - 180 = 0 degrees, so folding must leave it at neutral.
    expect(inOrder[20]).toBeCloseTo(0, 1)
  })

  it('are turned back by what their making left them turned by, about their own length', () => {
    const hands = new ClipHands(options.avatar)
    expect(hands.palmTurn({ wristReference: 'authored-palm-forward-and-normal' })).toBe(142)
    expect(hands.palmTurn({ wristReference: 'donor-palm-thumb-and-normal' })).toBe(0)
    // Null means no known calibration, unlike 0, which is a known one.
    expect(hands.palmTurn({})).toBeNull()

    const pose = turnedTo(20)
    const along = arm.model.knuckles.middle.clone().normalize()
    const wrung = pose.map((frame, i) => {
      if (i !== arm.hand) return frame
      const axis = along.clone().applyQuaternion(frame.q)
      const turn = new Quaternion().setFromAxisAngle(axis, (-142 * Math.PI) / 180)
      return parts(new Matrix4().compose(frame.p, turn.multiply(frame.q), frame.s))
    })
    const back = hands.turnPalms(wrung, { ...clip([wrung]), palm: 142 })
    expect(read(back)).toBeCloseTo(20, 1)
    expect(back[arm.hand].p.distanceTo(pose[arm.hand].p)).toBeLessThan(1e-9)
    // Compares where the hands point, since a tilt could leave the forearm reading unchanged.
    const tips = [back, pose].map((each) => new Vector3(0, 0.1, 0).applyQuaternion(each[arm.hand].q))
    expect(tips[0].distanceTo(tips[1])).toBeLessThan(1e-3)
    // The forearm's skin turns along.
    const twist = options.bones.findIndex(({ name }) => name === 'c_forearm_twist.l')
    expect(back[twist].q.angleTo(wrung[twist].q)).toBeGreaterThan(0.02)
  })
})
