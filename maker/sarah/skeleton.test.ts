/*
 * Checks the assembled skeleton against the segment layout, the posed bones and the library's
 * natural pose, first by names and parent order, then by the height of the foot joints.
 */
import { expect, test } from 'vitest'
import { LAYOUT } from '../../src/skeleton/segment-layout'
import { library } from './library'
import { POSED_BONES } from './posed-joints'
import { SKELETON } from './skeleton'

const bones = SKELETON.map((joint) => joint.name)

test('the body lies side by side under the armature, in an order that poses can rely on', () => {
  const body = SKELETON.filter((joint) => !joint.parent).map((joint) => joint.name)
  expect(body).toHaveLength(44)
  // Both sides are sorted, so a missing, extra or doubled name fails here, but a different order
  // doesn't.
  expect(body.sort()).toEqual(LAYOUT.flatMap((segment) => segment.members.map(([name]) => name)).sort())
  expect(POSED_BONES).toHaveLength(76)
  for (const { name, parent } of SKELETON)
    if (parent) expect(bones.indexOf(parent)).toBeLessThan(bones.indexOf(name))
})

test('a name never reads as part of something else', () => {
  expect(bones.filter((name) => /tail|hair|ik_|_ik|pole/.test(name))).toEqual([])
})

test('in her natural stance both soles stay on the floor', () => {
  const { deltas } = library().poses.find((pose) => pose.id === library().naturalPose)!
  // Sorts a copy, since sorting in place would reorder the shared list.
  expect(Object.keys(deltas).sort()).toEqual([...POSED_BONES].sort())
  for (const side of ['l', 'r'])
    for (const name of [`foot.${side}`, `toes_01.${side}`]) {
      const { at } = SKELETON.find((joint) => joint.name === name)!
      // The delta's second row gives the posed height: three factors for the rest position, then
      // an offset.
      const row = deltas[name]![1]!
      const height = row[0]! * at[0] + row[1]! * at[1] + row[2]! * at[2] + row[3]!
      // Under 4 mm either way: resting at 0.08, a joint passes at 0.083 and fails at 0.085.
      expect(Math.abs(height - at[1]), name).toBeLessThan(0.004)
    }
})
