/*
 * Samples blends between whole poses and measures what comes out: distances between joints, turns,
 * heights above the floor, and the frames at either end. Each test builds its poses by turning
 * bones away from their rest, passes them to a transition, wraps that in the floor keeper where
 * ground contact is at stake, and then checks the sampled frames. The human fixtures are built
 * once and shared by the tests, so a pose must be made from copies and never by writing to a rest
 * frame.
 */
import { Matrix4, Quaternion, Vector3 } from 'three'
import { describe, expect, it } from 'vitest'
import { SKELETON as PUPPY } from '../../maker/puppy/skeleton'
import { bodyAvatar, bodyFrames, boneModel, posedBones, type Turns } from '../../test/fixtures/body'
import { type Frames, PoseScratch, parts, sameFrames } from '../skeleton/frames'
import { PoseSkeleton } from '../skeleton/pose-skeleton'
import { modelMatrices } from './authored-pose'
import { createPoseTransition, keptOnFloor, onOneClock } from './avatar3d-pose-transition'

const model = boneModel()
const avatar = bodyAvatar(model)
/**
 * Per-body data is cached by the identity of this array, so every blend over it shares one set of
 * roots, one skeleton and one floor keeper. A copied array would build them anew.
 */
const bones = posedBones(model)
const rest = bones.map((bone) => bone.rest)
const skeleton = new PoseSkeleton(bones, rest)

const HANGING: Turns = { 'upperArm.l': ['z', -28], 'upperArm.r': ['z', 28] }
const stand = bodyFrames(skeleton, rest, HANGING)
const sit = bodyFrames(skeleton, rest, {
  ...HANGING,
  'thigh.l': ['x', -90],
  'thigh.r': ['x', -90],
  'shin.l': ['x', 90],
  'shin.r': ['x', 90],
})
const kneel = bodyFrames(
  skeleton,
  rest,
  { ...HANGING, 'shin.l': ['x', 90], 'shin.r': ['x', 90], 'foot.l': ['x', 50], 'foot.r': ['x', 50] },
  'knees',
)

const blend = (from: Frames, target: Frames) => createPoseTransition(bones, from, target, [avatar])
/**
 * 0, 0.05 and so on up to 1. Both ends are included, where a sample is the given pose itself, and
 * so is 0.5, where a joint that detours past its rest changes legs.
 */
const steps = Array.from({ length: 21 }, (_, i) => i / 20)

/** From one joint to the next, metres. */
function length(frames: Frames, from: string, to: string): number {
  const matrices = modelMatrices(bones, frames)
  const at = (name: string) => new Vector3().setFromMatrixPosition(matrices[skeleton.index.get(name)!])
  return at(from).distanceTo(at(to))
}

describe('a blend between two poses', () => {
  it('keeps the length of a forearm that swings through 140 degrees', () => {
    const bent = bodyFrames(skeleton, rest, { ...HANGING, 'forearm.l': ['x', -140] })
    const forearm = (frames: Frames) => length(frames, 'c_forearm_stretch.l', 'hand.l')
    const { sample } = blend(stand, bent)
    for (const t of steps) expect(Math.abs(forearm(sample(t)) - forearm(rest))).toBeLessThan(1e-4)
  })

  it('turns all of her the same way', () => {
    const { sample, duration } = blend(stand, bodyFrames(skeleton, rest, { ...HANGING, pelvis: ['y', 170] }))
    const half = modelMatrices(bones, sample(0.5))
    const before = modelMatrices(bones, stand)
    // Half of the 170 degree pelvis turn. Staying below 180 leaves no doubt which way round is
    // shorter.
    const expected = new Quaternion().setFromAxisAngle(new Vector3(0, 1, 0), (85 * Math.PI) / 180)
    for (const name of ['head.x', 'hand.l', 'hand.r', 'foot.l', 'foot.r', 'middle3.l']) {
      const i = skeleton.index.get(name)!
      // Multiplying by the inverse of the standing matrix leaves the turn in model space, so one
      // expected value fits bones whose own axes differ.
      const turn = parts(half[i].clone().multiply(before[i].clone().invert())).q
      expect(turn.angleTo(expected), name).toBeLessThan(1e-3)
    }
    // About 1322 ms. The pelvis turn is known only because the avatar is passed as a rig; without
    // one the turn counts as 0 and the shortest duration applies.
    expect(duration).toBeCloseTo((170 / 180) * 1400, 3)
  })

  it.each([
    ['standing and sitting', stand, sit],
    ['standing and kneeling', stand, kneel],
    ['sitting and kneeling', sit, kneel],
  ])('neither sinks nor floats between %s where nobody places her feet', (_, from, target) => {
    const { sample } = keptOnFloor(bones, blend(from, target))
    for (const t of steps) {
      // Zero means that the lowest point just touches the ground. The absolute value below catches
      // floating as well as sinking, up to 12 mm.
      const lowest = Math.min(...skeleton.heights(skeleton.read(sample(t)))) - skeleton.ground
      expect(Math.abs(lowest)).toBeLessThan(0.012)
    }
  })

  it("keeps a puppy's paws on the floor while she lies down", () => {
    const puppy = posedBones(boneModel(PUPPY))
    const standing = puppy.map((bone) => bone.rest)
    const turns: Record<string, number> = { fore_01: -90, hind_01: 90 }
    const lying = puppy.map(({ name, rest }) => {
      // Keyed by the name before its first dot, so one entry serves every bone that shares that
      // prefix; bones not listed turn by 0.
      const turn = new Matrix4().makeRotationX(((turns[name.split('.')[0]] ?? 0) * Math.PI) / 180)
      const sunk = new Matrix4().makeTranslation(0, name === 'root.x' ? -0.11 : 0, 0)
      // `multiply` writes into its left operand, here the fresh `sunk`, so the shared rest matrix
      // stays intact. The shift applies in the parent's space, the turn about the bone's own axes.
      return parts(sunk.multiply(rest.m).multiply(turn))
    })
    const lowest = (frames: Frames) =>
      Math.min(...modelMatrices(puppy, frames).map(({ elements }) => elements[13]))
    const { sample } = keptOnFloor(puppy, createPoseTransition(puppy, standing, lying))
    const floor = Math.min(lowest(standing), lowest(lying))
    for (const t of steps) expect(lowest(sample(t))).toBeGreaterThan(floor - 0.005)
  })

  it('rolls a puppy over who lies on his back, and never rears him up or swings him through the air', () => {
    const puppy = posedBones(boneModel(PUPPY))
    const standing = puppy.map((bone) => bone.rest)
    // Heading away from where he will stand, the shortest way up leads over his tail.
    const over = new Matrix4().makeRotationY(2.9).multiply(new Matrix4().makeRotationZ(Math.PI))
    const breathesIn = new Matrix4().makeScale(1.05, 1.05, 1)
    // Only the root differs. The other bones keep the very frame objects of the standing pose,
    // which the blend passes through untouched.
    const onHisBack = puppy.map(({ name, rest }) =>
      name === 'root.x' ? parts(rest.m.clone().multiply(over).multiply(breathesIn)) : rest,
    )
    const { sample, duration } = keptOnFloor(puppy, createPoseTransition(puppy, onHisBack, standing))
    const joint = (name: string) => puppy.findIndex((bone) => bone.name === name)
    const [hips, chest] = [joint('root.x'), joint('spine_02.x')]
    const stands = modelMatrices(puppy, standing)[hips].elements[13]
    for (const t of steps) {
      const heights = modelMatrices(puppy, sample(t)).map(({ elements }) => elements[13])
      expect(Math.abs(heights[chest] - heights[hips]), `at ${t}`).toBeLessThan(0.08)
      expect(heights[hips], `at ${t}`).toBeLessThan(stands + 0.006)
    }
    // No rig is passed, so the pelvis turn adds nothing: the time comes from the floor keeper,
    // which counts this as about one whole roll, 1 * 1400 ms.
    expect(duration).toBeCloseTo(1400, 0)
    // Just inside the ends the frames are computed rather than handed back, so this would show a
    // jump between the two.
    expect(sameFrames(sample(1e-7), onHisBack)).toBe(true)
    expect(sameFrames(sample(1 - 1e-7), standing)).toBe(true)
  })

  it('swings a leg past its rest, not through her back', () => {
    const puppy = posedBones(boneModel(PUPPY))
    const hip = puppy.findIndex(({ name }) => name === 'hind_01.l')
    const turned = (degrees: number) =>
      puppy.map(({ rest }, i) => {
        const turn = new Matrix4().makeRotationX((degrees * Math.PI) / 180)
        return i === hip ? parts(rest.m.clone().multiply(turn)) : rest
      })
    // The turns lie 220 degrees apart, so the shortest way would be 140 degrees through the far
    // side. The half-angle cosine is cos(110) = -0.34, between -0.7 and 0, so the joint goes by
    // way of the middle, 5 degrees from rest.
    const { sample } = createPoseTransition(puppy, turned(-105), turned(115))
    const angles = steps.map((t) => sample(t)[hip].q.angleTo(puppy[hip].rest.q))
    // 5 degrees is 0.087 radians, reached at t = 0.5. The largest angle is the end pose's 115
    // degrees, 2.007 radians; the far side would pass through 3.14.
    expect(Math.min(...angles)).toBeLessThan(0.1)
    expect(Math.max(...angles)).toBeLessThan(2.1)
  })

  it('starts and ends on the very frames it was given, without a jump beside them', () => {
    // Shear does not fit into position, rotation and scale, so these frames carry a residual that
    // the blend has to bring along too.
    const sheared = stand.map((frame) =>
      parts(frame.m.clone().multiply(new Matrix4().makeShear(0.05, 0, 0, 0, 0, 0))),
    )
    const { sample, duration } = blend(sheared, sit)
    // `toBe` asks for the same array: fractions outside 0 to 1 return the given poses, not copies.
    expect(sample(-1)).toBe(sheared)
    expect(sample(2)).toBe(sit)
    expect(sameFrames(sample(1e-7), sheared)).toBe(true)
    expect(sameFrames(sample(1 - 1e-7), sit)).toBe(true)
    // The shortest duration. With 1400 ms for a half turn, a pelvis turn below about 84 degrees
    // does not lengthen it.
    expect(duration).toBe(650)
  })
})

it('lets a joint model that knows less drive a blend between exact frames', () => {
  // This model stays at rest until it jumps to sitting at exactly 1, and it knows neither `stand`
  // nor `kneel`. The correction therefore runs from rest-to-stand at 0 to sit-to-kneel at 1, which
  // makes both ends exact.
  const at = (e: number) => skeleton.frames(skeleton.read(e < 1 ? rest : sit), rest)
  const at1 = onOneClock(bones, at, stand, kneel, new PoseScratch())
  expect(sameFrames(at1(0), stand)).toBe(true)
  expect(sameFrames(at1(1), kneel)).toBe(true)
  const shin = (frames: Frames) => length(frames, 'c_leg_stretch.l', 'foot.l')
  // Correcting each bone separately would let the foot drift from its shin, so this holds only
  // because the limbs are made whole afterwards.
  for (const e of steps) expect(Math.abs(shin(at1(e)) - shin(rest)), `at ${e}`).toBeLessThan(1e-4)
})
