import { BufferAttribute, type Matrix4, type SkinnedMesh, Sphere, Vector3 } from 'three'
import { nameOf } from '../skeleton/frames'
import { SIDES } from '../skeleton/sides'
import { numbersOf } from './attribute-numbers'
import { weightOn } from './weight-on'

const HAND_BONE = /^(hand\.|(c_)?(index|middle|ring|pinky|thumb)\d)/
/**
 * The wrist, along the line from elbow to hand and about it (metres). A sleeve that ends there shows
 * skin that the forearm still carries, and a mask must not sever it.
 */
const WRIST = { from: 0.88, to: 1.12, radius: 0.07 }

/**
 * Gives a mesh's geometry the weights that keep masks off her hands: `avatarMaskKeep`, 0 to 1 a vertex.
 * To be called as soon as the mesh has this geometry: one drawn without them stays without them.
 */
export function keepHands(mesh: SkinnedMesh): void {
  const { geometry, bindMatrix } = mesh
  const { position, skinIndex, skinWeight } = geometry.attributes
  if (!position || !skinIndex || !skinWeight || geometry.hasAttribute('avatarMaskKeep')) return
  const onHand = weightOn(mesh, (name) => HAND_BONE.test(name))
  const wrists = SIDES.flatMap((side) => wristOf(mesh, side) ?? [])
  const keep = new Float32Array(position.count)
  const { values, start, stride, scale } = numbersOf(position)
  const point = new Vector3()
  for (let i = 0; i < keep.length; i++) keep[i] = onHand(i)
  for (const wrist of wrists) {
    const near = nearWrist(wrist, bindMatrix)
    for (let i = 0, at = start; i < keep.length; i++, at += stride) {
      // Nearly all of her is elsewhere.
      const x = values[at] * scale - near.center.x
      const y = values[at + 1] * scale - near.center.y
      const z = values[at + 2] * scale - near.center.z
      if (x * x + y * y + z * z > near.radius ** 2) continue
      if (isAt(wrist, point.fromBufferAttribute(position, i).applyMatrix4(bindMatrix))) keep[i] = 1
    }
  }
  geometry.setAttribute('avatarMaskKeep', new BufferAttribute(keep, 1))
}

interface Forearm {
  readonly elbow: Vector3
  /** Unit. */
  readonly axis: Vector3
  readonly length: number
}

function wristOf({ skeleton }: SkinnedMesh, side: string): Forearm | null {
  const [hand, elbow] = [`hand.${side}`, `c_forearm_stretch.${side}`].map((name) => {
    const inverse = skeleton.boneInverses[skeleton.bones.findIndex((bone) => nameOf(bone) === name)]
    return inverse && new Vector3().setFromMatrixPosition(inverse.clone().invert())
  })
  if (!hand || !elbow) return null
  const axis = hand.clone().sub(elbow)
  return { elbow, length: axis.length(), axis: axis.normalize() }
}

/** A ball about a wrist, in the mesh's own space. */
function nearWrist({ elbow, axis, length }: Forearm, bindMatrix: Matrix4): Sphere {
  const reach = Math.max(WRIST.to - 1, 1 - WRIST.from) * length
  const ball = new Sphere(elbow.clone().addScaledVector(axis, length), Math.hypot(reach, WRIST.radius))
  return ball.applyMatrix4(bindMatrix.clone().invert())
}

const fromElbow = new Vector3()

function isAt({ elbow, axis, length }: Forearm, point: Vector3): boolean {
  const along = fromElbow.copy(point).sub(elbow).dot(axis)
  const share = along / length
  if (share <= WRIST.from || share >= WRIST.to) return false
  return fromElbow.addScaledVector(axis, -along).length() < WRIST.radius
}
