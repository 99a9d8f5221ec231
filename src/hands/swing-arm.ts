import { MathUtils, Matrix4, Vector3 } from 'three'
import type { Frame } from '../skeleton/frames'
import { outwards } from '../skeleton/sides'
import type { ArmBones } from './arm-bones'
import type { PosedBones } from './posed-bones'

const swing = new Matrix4()
const back = new Matrix4()
const moved = new Matrix4()
const pivot = new Vector3()

/**
 * Opens an arm by so many degrees more, turned about its shoulder in the frontal plane of the space that it was read
 * in. Writes the frames that change into `out`.
 */
export function swingArm(posed: PosedBones, arm: ArmBones, degrees: number, out: Frame[]): void {
  const { matrices } = posed
  pivot.setFromMatrixPosition(matrices[arm.shoulder])
  swing.makeRotationZ(outwards(arm.side) * degrees * MathUtils.DEG2RAD).setPosition(pivot)
  swing.multiply(back.makeTranslation(-pivot.x, -pivot.y, -pivot.z))
  for (const i of arm.tops) out[i] = posed.frameAt(i, moved.multiplyMatrices(swing, matrices[i]))
}
