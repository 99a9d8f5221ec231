import { Matrix4, type Object3D, Quaternion } from 'three'
import { localName } from '../skeleton/bone-names'
import { type BoneRecord, type Frame, parentSpace, parts } from '../skeleton/frames'

/** A bone of a second rig, such as her armour's, that bears the name of one of hers. */
export interface Namesake {
  readonly index: number
  /** From the space of her own bone to that of this one, at rest. */
  readonly across: Quaternion
}

/** The namesakes of a bone that hang side by side with it; under another bone they turn with that one. */
export function namesakesOf(
  bones: readonly BoneRecord[],
  index: number,
  places: ReadonlyMap<Object3D, number>,
): Namesake[] {
  const { name } = bones[index]
  const spaceOf = (bone: BoneRecord) => new Quaternion().setFromRotationMatrix(parentSpace(bone))
  return bones.flatMap((bone, i) => {
    const own = localName(bone.name) === localName(name)
    if (!own || i === index || places.has(bone.node.parent!)) return []
    return [{ index: i, across: spaceOf(bone).invert().multiply(spaceOf(bones[index])) }]
  })
}

const matrix = new Matrix4()
const [change, back] = [new Quaternion(), new Quaternion()]

/** Gives a bone a rotation, in place, and its namesakes the same change: a gauntlet turned by 17° on her hand. */
export function turnBone(
  pose: Frame[],
  index: number,
  rotation: Quaternion,
  namesakes: readonly Namesake[],
): void {
  change.copy(pose[index].q).invert().premultiply(rotation)
  pose[index] = withTurn(pose[index], rotation)
  for (const { index: other, across } of namesakes) {
    const carried = back.copy(across).invert().premultiply(change).premultiply(across)
    pose[other] = withTurn(pose[other], carried.multiply(pose[other].q))
  }
}

const withTurn = ({ p, s, residual }: Frame, rotation: Quaternion): Frame =>
  parts(matrix.compose(p, rotation, s).multiply(residual))
