import { Matrix4, type Quaternion, Vector3 } from 'three'

const side = new Vector3()
const ahead = new Vector3()
const up = new Vector3()
const before = new Matrix4()
const after = new Matrix4()

/**
 * How what lies about a limb turns as the limb swings from one direction to another: folded before or behind her, and
 * then out to a side. By the shortest way it would turn over on a thigh that is drawn up to her chest.
 * @param across From her right to her left. All are directions of one space, of length 1.
 */
export function limbSwing(from: Vector3, to: Vector3, across: Vector3, swing: Quaternion): Quaternion {
  frameOf(from, across, before)
  return swing.setFromRotationMatrix(frameOf(to, across, after).multiply(before.transpose()))
}

function frameOf(line: Vector3, across: Vector3, frame: Matrix4): Matrix4 {
  up.copy(line).negate()
  ahead.crossVectors(across, up).normalize()
  return frame.makeBasis(side.crossVectors(up, ahead), up, ahead)
}
