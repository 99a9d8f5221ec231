/*
 * Checks that `KickFeet` brings ankles and toes back within their limits and moves a raised foot
 * off the other shin. The fixture's rest pose is both the natural stance given to `KickFeet.make`
 * and the pose that gets spoiled. `turned` or `solveLeg` spoils it, `feet.apply` corrects it, and
 * the result is measured afresh, so expected angles can be read against `LIMITS`.
 */
import { Matrix4, Vector3 } from 'three'
import { expect, it } from 'vitest'
import { bodyAvatar, boneModel, posedBones } from '../../../test/fixtures/body'
import { type Frames, LASTING, parts } from '../../skeleton/frames'
import { mapTorso } from '../torso-rig'
import { KickFeet, kickClip } from './kick-feet'
import { solveLeg, worldOf } from './leg-solver'
import type { WalkingRig } from './measures'
import { PoseDraft } from './pose-draft'

const model = boneModel()
const bones = posedBones(model)
const rest = bones.map((bone) => bone.rest)
const rig = mapTorso(bones, bodyAvatar(model)) as WalkingRig
const feet = KickFeet.make(rig, bones, rest)!

/**
 * A name the fixture lacks gives -1, and the matrix lookups then fail on undefined.
 */
const index = (name: string) => bones.findIndex((bone) => bone.name === name)
const place = (frames: Frames, name: string) =>
  new Vector3().setFromMatrixPosition(worldOf(rig, frames)[index(name)])
const direction = (frames: Frames, from: string, to: string) =>
  place(frames, to).sub(place(frames, from)).normalize()

const FORWARD = new Vector3(0, 0, 1)
const SHIN = direction(rest, 'c_leg_stretch.l', 'foot.l')
const TOES = direction(rest, 'foot.l', 'toes_01.l')
/**
 * A positive turn about this axis carries the toes towards the shin's downward direction: plus
 * points the foot, minus pulls it up.
 */
const HINGE = TOES.clone().cross(SHIN).normalize()

/** The rest pose with one bone turned about its own joint, degrees about an axis of the armature. */
function turned(name: string, axis: Vector3, degrees: number): Frames {
  const i = index(name)
  const draft = new PoseDraft(rig).take(rest)
  draft.touch({ thigh: [], shin: [], foot: [i] })
  const { world } = draft
  const at = new Vector3().setFromMatrixPosition(world[i])
  const turn = new Matrix4().makeRotationAxis(axis, (degrees * Math.PI) / 180)
  // A turn put in front would also swing the joint about the armature's origin, so its place is
  // restored.
  world[i].setPosition(0, 0, 0).premultiply(turn).setPosition(at)
  return draft.frames(LASTING)
}

/** Her left foot against its shin: about it, and how far the toes point down it. Degrees. */
function ankle(frames: Frames): { yaw: number; pitch: number } {
  const toes = direction(frames, 'foot.l', 'toes_01.l')
  const ahead = FORWARD.clone().projectOnPlane(SHIN)
  // `ahead` is square to the shin, so the toes' pitch drops out of both terms, and its length
  // cancels.
  const yaw = Math.atan2(ahead.clone().cross(toes).dot(SHIN), ahead.dot(toes))
  return { yaw: (yaw * 180) / Math.PI, pitch: (Math.asin(toes.dot(SHIN)) * 180) / Math.PI }
}

it('knows kicks by their whole name', () => {
  expect(['simple-kick', 'spartan-kick', 'my-simple-kick', 'kick'].map(kickClip)).toEqual([
    true,
    true,
    false,
    false,
  ])
})

// These turns overshoot, so the limit itself is expected: a yaw near 40 comes back to 12.
it.each([
  ['turned in by 40', SHIN, 40, 'yaw', 12],
  ['turned out by 40', SHIN, -40, 'yaw', -12],
  ['pointed by another 30', HINGE, 30, 'pitch', 30],
  ['pulled up by 70', HINGE, -70, 'pitch', -25],
] as const)('holds a foot %s degrees to what an ankle can do', (_, axis, degrees, way, expected) => {
  expect(ankle(feet.apply(turned('foot.l', axis, degrees), LASTING))[way]).toBeCloseTo(expected, 1)
})

it('puts a sole down from its edge, and leaves one that only leans', () => {
  const rolled = (degrees: number) => {
    const fixed = feet.apply(turned('foot.l', TOES, degrees), LASTING)
    const [now, before] = [fixed, rest].map((frames) => parts(worldOf(rig, frames)[index('foot.l')]).q)
    return (now.angleTo(before) * 180) / Math.PI
  }
  // Rolling about the foot's own length leaves yaw and pitch alone. 35 is turned back by 23, while
  // 10 lies within the 12 allowed.
  expect(rolled(35)).toBeCloseTo(12, 1)
  expect(rolled(10)).toBeCloseTo(10, 1)
})

it('lets toes bend a little in the shoe, and never sideways', () => {
  const i = index('toes_01.l')
  const bend = (axis: Vector3, degrees: number) =>
    (feet.apply(turned('toes_01.l', axis, degrees), LASTING)[i].q.angleTo(rest[i].q) * 180) / Math.PI
  // Built like `across` in `readLeg`, from the foot's direction and up, so the whole 25 counts as
  // flex and is cut to 10. The upright axis is square to it, leaving no flex to keep.
  const hinge = TOES.clone()
    .cross(new Vector3(0, 1, 0))
    .normalize()
  expect(bend(new Vector3(0, 1, 0), 25)).toBeLessThan(1)
  expect(bend(hinge, 25)).toBeCloseTo(10, 1)
})

it('keeps a raised foot off the shin she stands on', () => {
  const draft = new PoseDraft(rig).take(rest)
  draft.touch(rig.legs.l)
  // High enough to count as raised, yet only 35 mm beside the standing ankle.
  solveLeg(draft.world, rig.legs.l, new Vector3(-0.03, 0.3, 0.02), FORWARD)
  const close = draft.frames(LASTING)
  const beside = (frames: Frames) => place(frames, 'foot.l').x - place(frames, 'foot.r').x
  expect(beside(close)).toBeCloseTo(0.035, 3)
  expect(beside(feet.apply(close, LASTING))).toBeGreaterThan(0.085)
  // The standing foot is the lower one, so `clear` leaves it, and `align` turns it about its ankle
  // without moving that.
  expect(place(feet.apply(close, LASTING), 'foot.r').distanceTo(place(rest, 'foot.r'))).toBeLessThan(1e-6)
})
