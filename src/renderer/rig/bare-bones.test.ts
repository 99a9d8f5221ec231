/*
 * Builds a small skeleton with a sword in its hand and checks which nodes are still visible after
 * hideBareBones.
 */
import { Bone, Group, Mesh, type Object3D } from 'three'
import { expect, it } from 'vitest'
import { hideBareBones } from './bare-bones'

it('hides the bones from which nothing hangs, and shows what a hand holds', () => {
  const [hips, hand, finger, tail] = [new Bone(), new Bone(), new Bone(), new Bone()]
  const [sword, skin] = [new Mesh(), new Mesh()]
  // The hand holds the sword's group and the finger; the hips hold the hand and the tail.
  hips.add(hand.add(new Group().add(sword), finger), tail)
  const model = new Group().add(hips, skin)
  hideBareBones(model)
  const shown: Object3D[] = []
  model.traverseVisible((node) => void shown.push(node))
  expect(shown).toEqual(expect.arrayContaining([hips, hand, sword, skin]))
  expect(shown).not.toContain(finger)
  expect(shown).not.toContain(tail)
})
