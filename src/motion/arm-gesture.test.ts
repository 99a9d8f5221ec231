/*
 * Tests how an arm takes part in a motion without disturbing the rest of the body, and how a hand
 * is blended between two turns. The first test plays a clip on one arm only, then compares bone
 * positions with the stance from before, at the clip's peak and after its end. The second builds
 * two hand poses with known readings and sets blendHands against a plain mix.
 */
import { Matrix4, Quaternion, Vector3 } from 'three'
import { describe, expect, it } from 'vitest'
import { talker } from '../../test/fixtures/talker'
import { supination } from '../hands/wrists/forearm-turn'
import { type Frames, mix, parts } from '../skeleton/frames'
import { readForearm } from './arm-triples'
import { blendHands } from './blend-hands'
import { worldOf } from './feet/leg-solver'

/** Her left arm goes up before her and comes down again; the rest of her bows. */
const BOWING = {
  bow: {
    seconds: 3,
    // Both sines are 0 at the start and at 3 seconds and peak at 1.5, with the forearm at -90
    // degrees and the spine at 40.
    pose: (t: number) => ({
      'upperArm.l': ['z', -28] as const,
      'upperArm.r': ['z', 28] as const,
      'forearm.l': ['x', -90 * Math.sin((Math.PI * t) / 3)] as const,
      spine2: ['x', 40 * Math.sin((Math.PI * t) / 3)] as const,
    }),
  },
}

describe('one arm of a clip', () => {
  it('gestures over the stance she is in, and ends exactly in it', async () => {
    const { motion, options, run } = talker(BOWING)
    const stance = options.current
    const place = (frames: Frames, name: string) =>
      new Vector3().setFromMatrixPosition(
        worldOf(motion.torsoRig()!, frames)[options.bones.findIndex((bone) => bone.name === name)],
      )
    expect(await motion.play('bow', { arm: { side: 'l', from: 1, to: 1.1 } })).toBe(false)
    expect(await motion.play('bow', { arm: { side: 'l' } })).toBe(true)
    // This stops at the peak; the later 1.6 brings the total to 3.1, just past the end of the
    // clip.
    await run(1.5)
    const raised = options.current
    expect(place(raised, 'hand.l').y).toBeGreaterThan(place(stance, 'hand.l').y + 0.1)
    // The clip bows the spine by 40 degrees at this moment, so a head that stays put shows that
    // only the arm was taken from it.
    for (const bone of ['hand.r', 'head.x', 'foot.l', 'shoulder.l']) {
      expect(place(raised, bone).distanceTo(place(stance, bone))).toBeLessThan(0.002)
    }
    // The distance from forearm to hand has to stay the same: the arm may turn but not stretch.
    const fore = (frames: Frames) => place(frames, 'hand.l').distanceTo(place(frames, 'c_forearm_stretch.l'))
    expect(fore(raised)).toBeCloseTo(fore(stance), 4)
    await run(1.6)
    expect(motion.active).toBeNull()
    expect(place(options.current, 'hand.l').distanceTo(place(stance, 'hand.l'))).toBeLessThan(1e-6)
  })
})

describe('a hand between two poses', () => {
  it('turns through neutral, as a person turns it', () => {
    const { motion, frames } = talker({})
    const [arm] = motion.armTriples
    const bent = frames({ 'forearm.l': ['x', -90], 'forearm.r': ['x', -90] })
    const { deg, axis } = readForearm(arm, bent)
    // Turns only the hand, about the forearm's axis, by what is missing from its present reading.
    // From a reading of 5, a wanted 95 takes a turn of 90.
    const turnedTo = (reading: number) => {
      const turn = new Quaternion()
      turn.setFromAxisAngle(axis, (supination(arm.model.side) * (reading - deg) * Math.PI) / 180)
      return bent.map((frame, i) => {
        if (i !== arm.hand) return frame
        return parts(new Matrix4().compose(frame.p, turn.clone().multiply(frame.q), frame.s))
      })
    }
    const [down, up] = [turnedTo(-95), turnedTo(95)]
    // From -95 to 95 is 190 degrees through neutral but only 170 the other way. A plain mix takes
    // the shorter way and ends near 180, where blendHands has to give 0.
    const loose = down.map((frame, i) => parts(mix(frame, up[i], 0.5)))
    expect(Math.abs(readForearm(arm, loose).deg)).toBeGreaterThan(170)
    expect(readForearm(arm, blendHands([arm], down, up, loose, 0.5)).deg).toBeCloseTo(0, 3)
  })
})
