/*
 * Moves a chest whose arm is its sibling, not its child, and checks that `BonePoses` brings the
 * arm back onto it.
 */
import { Object3D, Vector3 } from 'three'
import { expect, it } from 'vitest'
import { BonePoses } from './bone-poses'

it('brings an arm back to where it was on her chest, wherever her body has gone', () => {
  const [rig, chest, arm] = Array.from({ length: 3 }, () => new Object3D())
  rig.add(chest, arm)
  chest.position.set(0, 1.3, 0)
  arm.position.set(0.2, 1.4, 0)
  rig.updateMatrixWorld(true)
  const poses = new BonePoses([{ node: arm, index: 0 }], chest)
  poses.take()
  const onChest = () => chest.worldToLocal(arm.getWorldPosition(new Vector3())).toArray()
  const before = onChest()
  chest.position.set(0.3, 0.8, 0.1)
  chest.rotation.set(0.4, 1, 0)
  // `mixInto` reads `chest.matrix`, which still holds the old pose until this call composes it
  // anew.
  rig.updateMatrixWorld(true)
  poses.mixInto(0)
  expect(onChest()).toEqual(before.map((metres) => expect.closeTo(metres, 6)))
})
