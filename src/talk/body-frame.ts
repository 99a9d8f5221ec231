import { type Object3D, Quaternion, Vector3 } from 'three'
import type { Avatar3D } from '../renderer/avatar3d'
import type { Sides } from '../skeleton/sides'

/** Her upper body as it stands, in the world: unit directions and metres. */
export interface BodyFrame {
  readonly up: Vector3
  readonly left: Vector3
  readonly fwd: Vector3
  readonly shoulder: Sides<Vector3>
  /** Between her shoulders. */
  readonly mid: Vector3
  /** The length of her arm, in which gestures are measured. */
  arm: number
}

export const newBodyFrame = (): BodyFrame => ({
  up: new Vector3(),
  left: new Vector3(),
  fwd: new Vector3(),
  shoulder: { l: new Vector3(), r: new Vector3() },
  mid: new Vector3(),
  arm: 0,
})

/** The arm of a rig that lacks a forearm or a hand, in widths of her shoulders. */
const ARM = 1.6

const turn = new Quaternion()
const elbow = new Vector3()
const wrist = new Vector3()
const place = (node: Object3D, out: Vector3) => out.setFromMatrixPosition(node.matrixWorld)

/** Reads her upper body into `out`, or gives null without both upper arms. Her world matrices must be up to date. */
export function bodyFrame(
  { bones, model }: Pick<Avatar3D, 'bones' | 'model'>,
  out: BodyFrame,
): BodyFrame | null {
  const { upperArm, lowerArm, hand } = bones
  if (!upperArm.l || !upperArm.r || !model) return null
  const { up, left, fwd, shoulder, mid } = out
  place(upperArm.l, shoulder.l)
  place(upperArm.r, shoulder.r)
  up.set(0, 1, 0).applyQuaternion(model.getWorldQuaternion(turn))
  left.subVectors(shoulder.l, shoulder.r)
  const span = left.length()
  left.addScaledVector(up, -left.dot(up)).normalize()
  fwd.crossVectors(left, up).normalize()
  mid.addVectors(shoulder.l, shoulder.r).multiplyScalar(0.5)
  out.arm =
    lowerArm.l && hand.l
      ? shoulder.l.distanceTo(place(lowerArm.l, elbow)) + elbow.distanceTo(place(hand.l, wrist))
      : ARM * span
  return out
}
