/*
 * Checks how a talking torso reshapes a clip's pose around the stance she talks from. Fixture
 * bones give one shared stance; the tests displace or bend it, pass it through `keepTorso`, and
 * compare world places and headings with the stance or the input. The torso carries state from
 * call to call, so each `keep` gets a new one unless a test hands in its own to play several
 * frames in time order.
 */
import { Matrix4, Quaternion, Vector3 } from 'three'
import { describe, expect, it } from 'vitest'
import { bodyAvatar, bodyFrames, boneModel, posedBones, type Turns } from '../../test/fixtures/body'
import { type Frames, PoseScratch, parts } from '../skeleton/frames'
import { PoseSkeleton } from '../skeleton/pose-skeleton'
import { worldOf } from './feet/leg-solver'
import { TalkingTorso } from './talking-torso'
import { mapTorso } from './torso-rig'

const model = boneModel()
const bones = posedBones(model)
const rig = mapTorso(bones, bodyAvatar(model))
const rest = bones.map((bone) => bone.rest)
const skeleton = new PoseSkeleton(bones, rest)
const stance = bodyFrames(skeleton, rest, { 'upperArm.l': ['z', -28], 'upperArm.r': ['z', 28] })

/** Every bone that hangs from none, moved and turned about her middle: degrees and metres. */
function carried(
  pose: Frames,
  { turn = 0, pitch = 0, by = [0, 0, 0] }: { turn?: number; pitch?: number; by?: [number, number, number] },
  only?: RegExp,
): Frames {
  const middle = new Vector3(0, 0.96, 0)
  const spin = new Quaternion().setFromAxisAngle(new Vector3(0, 1, 0), (turn * Math.PI) / 180)
  spin.multiply(new Quaternion().setFromAxisAngle(new Vector3(1, 0, 0), (pitch * Math.PI) / 180))
  // Read from right to left: the middle goes to the origin, the spin happens there, then the
  // middle goes back and `by` is added. The spin itself pitches first and turns second.
  const move = new Matrix4().makeTranslation(...by).multiply(new Matrix4().makeTranslation(middle))
  move.multiply(new Matrix4().makeRotationFromQuaternion(spin))
  // `negate` changes `middle` in place, so this has to come after the line that moves it back.
  move.multiply(new Matrix4().makeTranslation(middle.negate()))
  // Only frames without a parent in the rig are moved; the others ride along through their
  // parents, and moving them too would count the motion twice.
  return pose.map((frame, i) =>
    rig.par[i] >= 0 || (only && !only.test(bones[i].name)) ? frame : parts(move.clone().multiply(frame.m)),
  )
}

const indexOf = (name: string) => bones.findIndex((bone) => bone.name === name)
const placeOf = (pose: Frames, name: string) =>
  new Vector3().setFromMatrixPosition(worldOf(rig, pose)[indexOf(name)])

/** How far a bone was turned from her stance, degrees about the vertical. */
function heading(pose: Frames, name: string): number {
  const [a, b] = [stance, pose].map((frames) =>
    new Quaternion().setFromRotationMatrix(worldOf(rig, frames)[indexOf(name)]),
  )
  // Pose times inverse stance leaves the turn in world axes, whatever way the bone itself points.
  // A pure turn of 30° has y = sin 15° and w = cos 15°, which reads back as 30.
  const turn = b.multiply(a.invert())
  return (2 * Math.atan2(turn.y, turn.w) * 180) / Math.PI
}

function keep(
  pose: Frames,
  legs = 1,
  now = 0,
  torso = new TalkingTorso(bones, rig, new PoseScratch()),
): Frames {
  return torso.keepTorso(pose, pose, { base: stance, legs, now })
}

describe('her body under a talking clip', () => {
  // Small turns pass almost whole, 4° staying within 0.01°, while 30° is held just under 10°
  // either way.
  it.each([
    [30, 9.3, 10],
    [-30, -10, -9.3],
    [4, 3.99, 4.01],
  ])('a pelvis turned by %s° shows a little turned, on planted feet', (turn, least, most) => {
    const shown = keep(carried(stance, { turn }))
    expect(heading(shown, 'root.x')).toBeGreaterThan(least)
    expect(heading(shown, 'root.x')).toBeLessThan(most)
  })

  it('keeps her height, her floor and, unless she follows, her feet', () => {
    const floating = keep(carried(stance, { by: [0.1, 0.08, 0] }))
    expect(placeOf(floating, 'root.x').y).toBeCloseTo(placeOf(stance, 'root.x').y, 5)
    expect(placeOf(floating, 'foot.l').y).toBeCloseTo(placeOf(stance, 'foot.l').y, 3)
    // Of 10 cm sideways between 2.5 and 3 cm remain; the 8 cm of lift are dropped entirely.
    const shift = placeOf(floating, 'root.x').x
    expect(shift).toBeGreaterThan(0.025)
    expect(shift).toBeLessThan(0.03)

    // With `legs` at 0 neither the turn nor the shift may reach pelvis or legs, to a tenth of a
    // millimetre.
    const still = keep(carried(stance, { turn: 20, by: [0.1, 0.05, 0.1] }), 0)
    for (const bone of ['root.x', 'foot.l', 'toes_01.r', 'c_leg_stretch.r']) {
      expect(placeOf(still, bone).distanceTo(placeOf(stance, bone))).toBeLessThan(1e-4)
    }
  })

  it('takes the arms as the clip has them and hardly any of its stoop', () => {
    const upper = /spine|neck|head|shoulder|arm|hand/
    // The filter leaves pelvis and legs in the stance, so the 40° are a stoop of the upper body
    // alone.
    const stooped = carried(stance, { pitch: 40 }, upper)
    const shown = keep(stooped)
    const trunk = placeOf(shown, 'neck.x').sub(placeOf(shown, 'spine_01.x'))
    const lean = (Math.atan2(trunk.z, trunk.y) * 180) / Math.PI
    expect(lean).toBeLessThan(10)
    const bent: Turns = { 'upperArm.l': ['z', -28], 'upperArm.r': ['z', 28], 'forearm.l': ['x', -70] }
    const gesture = keep(bodyFrames(skeleton, rest, bent))
    const expected = placeOf(bodyFrames(skeleton, rest, bent), 'hand.l')
    expect(placeOf(gesture, 'hand.l').distanceTo(expected)).toBeLessThan(0.005)
  })

  it('leans with her words, arms and all, over feet that stand', () => {
    const torso = new TalkingTorso(bones, rig, new PoseScratch())
    const bend = { lean: 0.1, turn: 0, bow: 0 }
    const leant = torso.keepTorso(stance, stance, { base: stance, legs: 1, now: 0, bend })
    const ahead = (name: string) => placeOf(leant, name).z - placeOf(stance, name).z
    expect(ahead('head.x')).toBeGreaterThan(0.02)
    expect(ahead('c_arm_twist.l')).toBeGreaterThan(0)
    expect(Math.abs(ahead('root.x'))).toBeLessThan(1e-6)
    expect(Math.abs(ahead('foot.l'))).toBeLessThan(1e-6)
  })

  it('follows a jump of the clip gradually', () => {
    const torso = new TalkingTorso(bones, rig, new PoseScratch())
    // The first call settles the torso on the stance without easing; the jump then has something
    // to be eased from.
    keep(stance, 1, 0, torso)
    const first = keep(carried(stance, { by: [0.02, 0, 0] }), 1, 16, torso)
    expect(placeOf(first, 'root.x').x).toBeLessThan(0.0015)
    // Frames go on in even 16 ms steps, as the smoothing depends on time passed: under 1.5 mm of
    // the 20 show after one step, over 17.5 mm after two seconds.
    for (let now = 32; now < 2000; now += 16) keep(carried(stance, { by: [0.02, 0, 0] }), 1, now, torso)
    const last = keep(carried(stance, { by: [0.02, 0, 0] }), 1, 2000, torso)
    expect(placeOf(last, 'root.x').x).toBeGreaterThan(0.0175)
  })
})
