/*
 * Measures a long-haired figure as she stands at rest, hands the resulting capsules to a clearance
 * layer and compares where hair points end up with where they began. The second test spoils one
 * precondition at a time and expects null.
 */
import { Vector3 } from 'three'
import { expect, it } from 'vitest'
import { longHaired, TORSO } from '../../../test/fixtures/long-hair'
import { noRig } from '../../renderer/rig/rig'
import { AvatarClearance } from '../cloth/avatar3d-clearance'
import { hairClearance } from './hair-capsules'

const behind = new Vector3(0, 1.2, -0.12)
const beside = new Vector3(0.14, 1.2, -0.05)

it.each([0, 2])('keeps stiff hair out of a torso that bends into it, turned by %s', (turn) => {
  const her = longHaired([behind, beside], turn)
  const layer = new AvatarClearance({ ...noRig(), ...her, options: null }, hairClearance(her)!)
  const drawn = () => {
    her.model.updateMatrixWorld(true)
    layer.update(0)
    return her.drawn()
  }
  expect(drawn()[0].distanceTo(behind)).toBeLessThan(1e-6)
  for (const bone of [her.bones.hips!, her.bones.chest!, her.bones.neck!]) bone.position.z -= 0.04
  const [back, side] = drawn()
  // The torso went 0.04 back; the hair must lie its depth and the 0.012 of AIR behind that.
  expect(back.z).toBeCloseTo(-0.04 - TORSO.depth - 0.012, 3)
  expect(side.distanceTo(beside)).toBeLessThan(1e-6)
})

it('leaves those alone who have no hair of that kind, or no torso', () => {
  const her = longHaired([behind])
  expect(hairClearance({ ...her, bones: { ...her.bones, neck: null } })).toBeNull()
  // A way of 0.04 m is under SHORTEST, 0.05.
  her.bones.neck!.position.y = her.bones.hips!.position.y + 0.04
  expect(hairClearance(her)).toBeNull()
  her.bones.neck!.position.y = 1.5
  her.hair.name = 'Scarf'
  expect(hairClearance(her)).toBeNull()
})
