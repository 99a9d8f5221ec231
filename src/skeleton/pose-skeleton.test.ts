/*
 * Checks that a pose given as joint turns survives the way into bone frames and back, on the usual
 * joint list and on lists with joints dropped, added or hung elsewhere. One skeleton and its rest
 * frames are built up front and shared by the cases, while variants get a skeleton of their own.
 * The last group feeds plain numbers and quaternions straight into the curve and swing-twist
 * functions, without a body.
 */
import { Quaternion, Vector3 } from 'three'
import { describe, expect, it } from 'vitest'
import { SKELETON } from '../../maker/sarah/skeleton'
import { boneModel, posedBones, rotations } from '../../test/fixtures/body'
import { LASTING, sameFrames } from './frames'
import { curveQ, curveV, swingTwist } from './joint-curves'
import { jointedBlend, jointedCurve } from './jointed-blend'
import { PoseSkeleton } from './pose-skeleton'

function skeletonOf(joints = SKELETON): PoseSkeleton {
  const bones = posedBones(boneModel(joints))
  return new PoseSkeleton(
    bones,
    bones.map((bone) => bone.rest),
  )
}

const skeleton = skeletonOf()
const rest = skeleton.bones.map((bone) => bone.rest)

const BENT = {
  root: [0.1, -0.2, 0.05] as const,
  rotations: rotations({
    pelvis: ['y', 30],
    spine3: ['x', 15],
    'upperArm.l': ['z', 60],
    'forearm.l': ['x', -110],
    'hand.l': ['y', 50],
    'thigh.r': ['x', -70],
    'foot.r': ['x', 20],
  }),
}

describe('a jointed body', () => {
  it('reads back the pose that it wrote', () => {
    expect(sameFrames(skeleton.frames({ root: [0, 0, 0], rotations: {} }, rest), rest)).toBe(true)
    const read = skeleton.read(skeleton.frames(BENT, rest))
    expect(skeleton.distance(read, BENT)).toBeLessThan(1e-6)
    // `distance` compares joint turns only, so the pelvis offset needs a check of its own.
    read.root.forEach((value, i) => {
      expect(value).toBeCloseTo(BENT.root[i], 6)
    })
  })

  it('is whole with three spine bones, the uppermost of which is the chest', () => {
    const short = skeletonOf(SKELETON.filter(({ name }) => !/spine_0[45]|strand/.test(name)))
    expect(short.complete).toBe(true)
    expect(short.byName.get('neck')!.parent!.name).toBe('spine5')
    expect(short.segments.map(({ name }) => name).slice(1, 4)).toEqual(['spine1', 'spine2', 'spine5'])
  })

  it("gives the whole turn to a limb's joint bone when its far bone is missing", () => {
    // Forearm bones match the first pattern too, so the second one keeps them. The upper arm is
    // left without a member of share 1, and its pivot bone has to take that share, or there would
    // be no bone to read the turn from.
    const converted = skeletonOf(
      SKELETON.filter(({ name }) => !/arm_stretch|arm_twist_2/.test(name) || /fore/.test(name)),
    )
    const frames = converted.frames(
      BENT,
      converted.bones.map((bone) => bone.rest),
    )
    expect(converted.distance(converted.read(frames), BENT)).toBeLessThan(1e-6)
  })

  it('has the bones of her armour go with hers', () => {
    const suit = SKELETON.filter(({ name }) => name === 'hand.l').map((joint) => ({
      ...joint,
      name: 'suit:hand.l',
    }))
    const armoured = skeletonOf([...SKELETON, ...suit])
    const own = armoured.bones.findIndex(({ name }) => name === 'hand.l')
    expect(armoured.index.get('hand.l')).toBe(own)
    const frames = armoured.frames(
      BENT,
      armoured.bones.map((bone) => bone.rest),
    )
    expect(frames.at(-1)!.p.distanceTo(frames[own].p)).toBeLessThan(1e-9)
  })

  it('rests on what bears her, and tells what is below the floor', () => {
    const dangling = { ...BENT, rotations: rotations({}), support: 'seat' as const }
    const seated = skeleton.grounded(dangling)
    const pelvis = skeleton.solve(seated).get('pelvis')!.pivot
    // The pelvis contact has a radius of 0.11, so a seated body has its pelvis joint that far
    // above the floor. The unbent legs then reach below it.
    expect(pelvis.dot(skeleton.up) - 0.11).toBeCloseTo(skeleton.ground, 6)
    expect(seated.support).toBe('seat')
    expect(skeleton.sunk(seated).map(({ segment }) => segment)).toContain('foot.l')
    expect(skeleton.sunk(skeleton.grounded(BENT))).toEqual([])
  })

  it('leaves a blend alone that it has nothing to say about', () => {
    const loose = [...rest]
    const posed = skeleton.frames(BENT, rest)
    // A forearm bone hung on an upper arm bone is enough to make the whole rig count as nested.
    const nested = skeletonOf(
      SKELETON.map((joint) =>
        joint.name === 'c_forearm_stretch.l' ? { ...joint, parent: 'c_arm_stretch.l' } : joint,
      ),
    )
    const headless = skeletonOf(SKELETON.filter(({ name }) => name !== 'head.x' && !/eye|strand/.test(name)))
    for (const [body, t] of [
      [skeleton, 0],
      [skeleton, 1],
      [nested, 0.5],
      [headless, 0.5],
      [null, 0.5],
    ] as const) {
      // `toBe` asks for the very array that was passed in, not an equal copy.
      expect(jointedBlend(body, rest, posed, t, loose, LASTING)).toBe(loose)
    }
  })

  it('meets each keyframe of a curve', () => {
    const posed = skeleton.frames(BENT, rest)
    const near = jointedCurve(skeleton, rest, rest, posed, posed, 1e-7, rest, LASTING)
    const far = jointedCurve(skeleton, rest, rest, posed, posed, 1 - 1e-7, posed, LASTING)
    expect(sameFrames(near, rest)).toBe(true)
    expect(sameFrames(far, posed)).toBe(true)
  })
})

describe('curves between keyframes', () => {
  // Leaving a hold starts at zero speed: at 0.01 a cubic has moved about 0.0002, where a straight
  // line would have moved 0.01.
  it.each([
    ['steady', [0, 1, 2, 3], 0.25, 1.25],
    ['out of a hold', [1, 1, 2, 3], 0.01, 1.0002],
    ['through a turning point', [0, 1, 0, 1], 0.5, 0.5],
  ] as const)('%s', (_, [p0, p1, p2, p3], t, expected) => {
    const at = (z: number) => new Vector3(0, 0, z)
    expect(curveV(at(p0), at(p1), at(p2), at(p3), t).z).toBeCloseTo(expected, 3)
  })

  it('takes a rotation and its negation as one', () => {
    const turn = (degrees: number) =>
      new Quaternion().setFromAxisAngle(new Vector3(0, 1, 0), (degrees * Math.PI) / 180)
    const negative = (q: Quaternion) => new Quaternion(-q.x, -q.y, -q.z, -q.w)
    const [a0, a, b, b1] = [turn(0), turn(5), turn(12), turn(15)]
    const plain = curveQ(a0, a, b, b1, 0.4)
    // Each bit negates one neighbour of `a`: 5 flips `a0` and `b1`. From 1 to 7 that covers every
    // mix with at least one flip.
    for (const signs of [1, 2, 3, 4, 5, 6, 7]) {
      const flip = (q: Quaternion, bit: number) => (signs & bit ? negative(q) : q)
      expect(curveQ(flip(a0, 1), a, flip(b, 2), flip(b1, 4), 0.4).angleTo(plain)).toBeLessThan(1e-6)
    }
  })

  it('splits a turn into a swing and the twist about an axis', () => {
    const axis = new Vector3(0, 1, 0)
    const q = new Quaternion(0.3, -0.5, 0.2, 0.7).normalize()
    const { swing, twist } = swingTwist(q, axis)
    // The order matters: the twist is applied first, then the swing, as `memberTurn` relies on
    // when it scales the twist alone.
    expect(swing.clone().multiply(twist).angleTo(q)).toBeLessThan(1e-6)
    expect(Math.hypot(twist.x, twist.z)).toBe(0)
    // Half a turn about x has neither a y part nor a w part, so there is no twist to normalise,
    // and the answer must be no turn.
    expect(swingTwist(new Quaternion(1, 0, 0, 0), axis).twist.w).toBe(1)
  })
})
