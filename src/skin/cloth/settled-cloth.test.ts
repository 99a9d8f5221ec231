/*
 * Poses a small skeleton and checks which morph shapes SettledCloth makes a shirt wear. A helper
 * builds the model at rest, turns the trunk, the thighs and one arm, runs one update and returns
 * the weights. The tests then look at single poses, at the steps between neighbouring poses and at
 * the sleeves.
 */
import { Bone, Matrix4, Object3D, SkinnedMesh, Vector3 } from 'three'
import { expect, it } from 'vitest'
import { SettledCloth, type SettledSpec } from './settled-cloth'

const SPEC: SettledSpec = {
  garment: 'shirt',
  pelvis: 'hips',
  chest: 'chest',
  thighs: { l: 'left', r: 'right' },
  shapes: [
    { shape: 'sits', hips: 1, ahead: 0, aside: 0 },
    { shape: 'onBack', hips: 0, ahead: -1, aside: 0 },
    { shape: 'onLeft', hips: 0, ahead: 0, aside: 1 },
  ],
  sleeves: { l: { arm: 'leftArm', shape: 'leftSleeve' }, r: { arm: 'rightArm', shape: 'rightSleeve' } },
}

/** How much of each shape the shirt wears with her trunk and her thighs turned about these axes, degrees. */
function worn(trunk: readonly [Vector3, number], thighs: number, leftArm = 0): number[] {
  const model = new Object3D()
  // The model is turned in the world, so the shares come out right only if tilt is judged in the
  // model's own space.
  model.rotation.y = 1
  const hips = new Bone()
  const bones = new Map(
    ['hips', 'chest', 'left', 'right', 'leftArm', 'rightArm'].map((name) => [
      name,
      name === 'hips' ? hips : new Bone(),
    ]),
  )
  for (const bone of bones.values()) (bone === hips ? model : hips).add(bone)
  model.updateMatrixWorld(true)
  const shirt = new SkinnedMesh()
  shirt.morphTargetDictionary = {
    bodyBreath: 0,
    sits: 1,
    onBack: 2,
    onLeft: 3,
    leftSleeve: 4,
    rightSleeve: 5,
  }
  shirt.morphTargetInfluences = [0.5, 0, 0, 0, 0, 0]
  const cloth = new SettledCloth(SPEC, [shirt], bones, model.matrixWorld)
  hips.rotateOnAxis(trunk[0], (trunk[1] * Math.PI) / 180)
  for (const side of ['left', 'right']) bones.get(side)!.rotation.x = (-thighs * Math.PI) / 180
  bones.get('leftArm')!.rotation.x = (-leftArm * Math.PI) / 180
  model.updateMatrixWorld(true)
  cloth.update(new Matrix4().copy(model.matrixWorld).invert())
  const [breath, ...shares] = shirt.morphTargetInfluences
  // No shape in SPEC is called bodyBreath, so an update has to leave its weight alone.
  expect(breath).toBe(0.5)
  return shares
}

const ACROSS = new Vector3(1, 0, 0)
const AHEAD = new Vector3(0, 0, 1)

it.each([
  ['stands', [ACROSS, 0], 0, [0, 0, 0, 0, 0]],
  ['sits', [ACROSS, 0], 90, [1, 0, 0, 0, 0]],
  ['lies on her back', [ACROSS, -90], 0, [0, 1, 0, 0, 0]],
  ['lies on her left side', [AHEAD, -90], 0, [0, 0, 1, 0, 0]],
] as const)('wears the shape of the pose that she is in as she %s', (_, trunk, thighs, shares) => {
  const far = worn(trunk, thighs).map((share, i) => Math.abs(share - shares[i]))
  expect(Math.max(...far)).toBeLessThan(0.1)
})

it('goes from one shape to the next without a leap', () => {
  // The way ends at hips 1, ahead -1, which is equally far from sits and onBack, so both show
  // about 0.42 there.
  const way = Array.from({ length: 91 }, (_, degrees) => worn([ACROSS, -degrees], degrees))
  const steps = way.slice(1).flatMap((shares, i) => shares.map((share, k) => Math.abs(share - way[i][k])))
  expect(Math.max(...steps)).toBeLessThan(0.05)
})

it('lays the sleeve of an arm over its shoulder as she holds it out ahead, and of no other', () => {
  const [left, right] = worn([ACROSS, 40], 0, 90).slice(-2)
  // The arm is judged against the chest, so the lean of 40 degrees drops out: a sine of 1 over
  // 0.95 fills the shape.
  expect(left).toBeGreaterThan(0.9)
  // The right arm hangs along the trunk. Shares up to 0.005 become a plain 0, so rounding can't
  // upset this exact match.
  expect(right).toBe(0)
  expect(Math.max(...worn([ACROSS, 0], 0, -40).slice(-2))).toBe(0)
})
