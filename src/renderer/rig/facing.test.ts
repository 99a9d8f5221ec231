/*
 * Builds models from nothing but two eye bones, turns each at the load, and checks that the
 * rotation read from them leaves her front along plus z, towards the viewer.
 */
import { Bone, Group, Quaternion, Vector3 } from 'three'
import { expect, it } from 'vitest'
import type { Avatar3D } from '../avatar3d'
import { herRotation, readFacing } from './facing'
import { collectBones } from './rig'

/** A model whose left eye was made at this place, turned by this many quarters at the load. */
function loaded(left: Vector3, quarters: number): Avatar3D {
  const model = new Group()
  for (const [side, sign] of [
    ['l', 1],
    ['r', -1],
  ] as const) {
    const eye = new Bone()
    eye.userData.sourceName = `c_eye.${side}`
    // The right eye mirrors the left through the middle, and both are then set to the same height.
    eye.position.copy(left).multiplyScalar(sign).setY(1.6)
    model.add(eye)
  }
  model.rotateY((quarters * Math.PI) / 2)
  const root = new Group().add(model)
  const avatar = { model, root, baseQuaternions: new Map() } as unknown as Avatar3D
  collectBones(avatar)
  return avatar
}

// Each turn brings the left eye to plus x: at z = -0.03, a quarter of -1 takes it to x = 0.03. The
// 0.001 sets the eyes about 2° askew, which must not show in the result.
it.each([
  ['z', new Vector3(0.03, 0, 0.001), 0],
  ['minus z', new Vector3(-0.03, 0, 0.001), 2],
  ['x', new Vector3(0, 0, -0.03), -1],
  ['minus x', new Vector3(0, 0, 0.03), 1],
])(
  'knows that a model made to look along %s looks at the viewer once it is turned round',
  (_, left, quarters) => {
    const avatar = loaded(left, quarters)
    readFacing(avatar)
    const front = new Vector3(0, 0, 1).applyQuaternion(herRotation(avatar, new Quaternion()))
    expect(front.distanceTo(new Vector3(0, 0, 1))).toBeLessThan(1e-6)
  },
)
