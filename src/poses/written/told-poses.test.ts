/*
 * Checks poses told in numbers and in words without an avatar. The tests in numbers share one
 * skeleton and its natural pose; neutral holds the numbers read from that pose, and each test
 * spreads it and changes single fields, so it has to stay unchanged itself. The tests of decisions
 * mostly feed the result of one adjustPose into the next and compare the spec that comes out.
 */
import { Vector3 } from 'three'
import { describe, expect, it } from 'vitest'
import { bodyFrames, boneModel, posedBones } from '../../../test/fixtures/body'
import { PoseSkeleton } from '../../skeleton/pose-skeleton'
import { type BodyNumbers, type FootPlace, placeBody } from '../body/body-numbers'
import { fitLegs } from '../solve/fit-legs'
import { armIn, neutralBody } from './body-measures'
import { stanceNumbers } from './body-stances'
import { fitArms } from './fit-geometry'
import { type GeneratedGeometry, takeGeometry } from './pose-in-numbers'
import { AS_SHE_IS, adjustPose, type CatalogueEntry, NATURAL } from './pose-in-words'

const bones = posedBones(boneModel())
const rest = bones.map((bone) => bone.rest)
const skeleton = new PoseSkeleton(bones, rest)
const natural = skeleton.read(
  bodyFrames(skeleton, rest, { 'upperArm.l': ['z', -55], 'upperArm.r': ['z', 55] }),
)
const neutral: GeneratedGeometry = {
  ...neutralBody(skeleton, natural),
  head: [0, 0, 0],
  leftArm: armIn(skeleton, natural, 'l', [0, 0, 0]),
  rightArm: armIn(skeleton, natural, 'r', [0, 0, 0]),
}
const HEAD = { offset: new Vector3(0, 0.12, 0), radius: 0.12 }
const foot = (x: number, z: number): FootPlace => ({ position: [x, 0, z], pitch: 0, kneeOut: 0.16 })

it('puts her back where numbers read from her have her', () => {
  // Both poses are solved and compared by where the joints end up, which may differ by less than
  // 0.01.
  const solved = [natural, takeGeometry(skeleton, natural, neutral)].map((pose) => skeleton.solve(pose))
  for (const name of ['hand.l', 'hand.r', 'forearm.l', 'foot.l', 'foot.r', 'head']) {
    const [before, after] = solved.map((pose) => pose.get(name)!.pivot)
    expect(before.distanceTo(after), name).toBeLessThan(0.01)
  }
})

describe('legs in numbers', () => {
  // The feet start just 0.04 apart sideways, the left one at the greater x, and that order has to
  // survive the fitting.
  const close = { ...neutral, leftFoot: foot(0.02, 0), rightFoot: foot(-0.02, 0.02) }

  it('are moved apart as little as needed, each on its own side, and always the same', () => {
    const { geometry, distance } = fitLegs(skeleton, natural, HEAD, close)
    expect(distance).toBeLessThan(0.12)
    expect(geometry.leftFoot.position[0]).toBeGreaterThan(geometry.rightFoot.position[0])
    expect(fitLegs(skeleton, natural, HEAD, close).geometry).toEqual(geometry)
    // Legs that already fit come back unchanged with a distance of exactly 0, so fitting a second
    // time moves nothing further.
    expect(fitLegs(skeleton, natural, HEAD, geometry)).toEqual({ geometry, distance: 0 })
  })

  it.each<[string, Partial<BodyNumbers>, RegExp]>([
    ['too far', { leftFoot: foot(0.9, 0.9) }, /out of reach/],
    [
      'over her head',
      { leftFoot: { ...foot(0.2, 0.5), position: [0.1, 1.75, 0.2] } },
      /out of reach|hip range/,
    ],
  ])('are refused when they go %s', (_, change, message) => {
    expect(() => placeBody(skeleton, natural, { ...neutral, ...change })).toThrow(message)
  })
})

it('moves only elbows when that is enough, and says what was wrong when nothing is', () => {
  // Plays the check that fitArms has to satisfy: it throws until the left elbow is 0.1 further
  // along x, which can be met without touching a wrist.
  const needsRoom = ({ leftArm }: GeneratedGeometry) => {
    if (leftArm.elbow[0] < neutral.leftArm.elbow[0] + 0.1) throw new Error('too near')
  }
  const { leftArm, ...others } = fitArms(neutral, needsRoom, false)
  expect(leftArm.wrist).toEqual(neutral.leftArm.wrist)
  // With the left arm put back, everything else has to equal neutral.
  expect({ ...others, leftArm: neutral.leftArm }).toEqual(neutral)
  const never = () => {
    throw new Error('never')
  }
  expect(() => fitArms(neutral, never, true)).toThrow('never')
})

describe('a decision', () => {
  const catalogue: CatalogueEntry[] = [
    { id: 'p0', body: { kind: 'stance', id: 'seated', amount: 0 }, description: '' },
  ]

  it('changes what it names, within limits', () => {
    // Each round starts from the pose that the last one made, so the changes add up: three times
    // "more" takes the amount from 0 to 0.3. The right arm is never named and stays as it was.
    let pose = adjustPose(AS_SHE_IS, { body: 'p0', leftArm: 'hip', turn: 'left' }, catalogue)
    for (let i = 0; i < 3; i++)
      pose = adjustPose(pose, { intensity: 'more', leftShift: 'higher', turn: 'more_left' }, catalogue)
    expect(pose.body).toEqual({ kind: 'stance', id: 'seated', amount: 0.3 })
    expect(pose.arms.l).toEqual({ place: 'hip', hand: 'keep', offset: [0, 0.14, 0] })
    expect(pose.arms.r).toEqual(AS_SHE_IS.arms.r)
    expect((pose.head.yaw * 180) / Math.PI).toBeCloseTo(25)
    expect(() => adjustPose(NATURAL, { body: 'p9' }, catalogue)).toThrow('That body pose is unavailable')
  })

  it('takes the arms that belong to her own poses', () => {
    const sitting = { id: 'p1', body: { kind: 'authored', id: 'Ps005.sit' }, description: '' } as const
    const pointing = adjustPose(NATURAL, { rightArm: 'forward' }, [sitting])
    // Choosing an authored body drops the arm that was sent forward before: both arms go back to
    // being kept as that pose has them.
    expect(adjustPose(pointing, { body: 'p1' }, [sitting]).arms).toEqual(AS_SHE_IS.arms)
  })

  it('deepens a stance, but not how far apart her feet are', () => {
    const [squat, deep] = [stanceNumbers('squat'), stanceNumbers('squat', 1)]
    // At amount 1 the pelvis number is 1.35 times what it is without one, so 0.2 would become
    // 0.27.
    expect(deep.pelvis[1] / squat.pelvis[1]).toBeCloseTo(1.35)
    expect(deep.leftFoot).toEqual(squat.leftFoot)
  })
})
