/*
 * Measures the poses on the skeleton itself: their matrices carry joints from rest to where they
 * land, and the tests hold those places against the lengths at rest, the floor and the stages. The
 * list is made once, before the first test, and shared by all.
 */
import { Matrix4, Vector3 } from 'three'
import { beforeAll, expect, test } from 'vitest'
import type { AuthoredPose } from '../../src/options/character-library'
import { idlePoses } from '../../src/options/character-library'
import { library } from './library'
import { POSED_BONES } from './posed-joints'
import { poses } from './poses'
import { SKELETON } from './skeleton'

let all: readonly AuthoredPose[]
beforeAll(() => {
  all = poses()
})

const posed = (id: string, bone: string) => {
  // Matrix4.set takes its numbers row by row, so the flattened rows go in as they are.
  const rows = all.find((pose) => pose.id === id)!.deltas[bone]!.flat()
  const { at } = SKELETON.find((joint) => joint.name === bone)!
  return new Vector3(...at).applyMatrix4(new Matrix4().set(...(rows as Parameters<Matrix4['set']>)))
}

test('every pose moves every bone: one left out would stay behind in the air', () => {
  for (const { id, deltas } of all) expect(Object.keys(deltas).toSorted(), id).toEqual(POSED_BONES.toSorted())
})

test('limbs keep their lengths wherever hands and feet are put', () => {
  const limbs = ['c_arm_twist c_forearm_stretch hand', 'c_thigh_twist c_leg_stretch foot']
  const rest = (name: string) => new Vector3(...SKELETON.find((joint) => joint.name === name)!.at)
  for (const { id } of all)
    for (const side of ['l', 'r'])
      for (const limb of limbs) {
        const [root, middle, end] = limb.split(' ').map((name) => `${name}.${side}`) as [
          string,
          string,
          string,
        ]
        for (const [from, to] of [
          [root, middle],
          [middle, end],
        ] as const)
          expect(posed(id, from).distanceTo(posed(id, to)), `${id} ${from}`).toBeCloseTo(
            rest(from).distanceTo(rest(to)),
            4,
          )
      }
})

test('nothing but a foot, a hand or a seat comes near the floor', () => {
  for (const { id, group } of all) {
    // Hand poses are made of finger shapes alone, with no root or reach to measure.
    if (group !== 'body') continue
    for (const name of POSED_BONES) expect(posed(id, name).y, `${id} ${name}`).toBeGreaterThan(0)
  }
})

test('some standing poses lie where an animator left them: aside, turned away, off the floor', () => {
  const middle = (id: string) => posed(id, 'foot.l').add(posed(id, 'foot.r')).divideScalar(2)
  // The stage adds 0.26 to x: the middle between the ankles goes from -0.011 to 0.2425.
  expect(middle('Ps010.stand').distanceTo(middle('natural'))).toBeGreaterThan(0.22)
  const hips = posed('Ps011.stand', 'c_thigh_twist.l').sub(posed('Ps011.stand', 'c_thigh_twist.r'))
  // Her left is +x, so this turns negative only past a quarter turn; the stage turns her by 100
  // degrees.
  expect(hips.x).toBeLessThan(0)
  // The ankle's 0.072 over a flat sole and the stage's lift of 0.02.
  expect(middle('Ps012.stand').y).toBeCloseTo(0.092, 3)
  expect(idlePoses(library(), all).map(({ id }) => id)).toContain('Ps012.stand')
})
