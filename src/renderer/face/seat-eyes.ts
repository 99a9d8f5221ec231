import { type BufferGeometry, type Mesh, type Object3D, Quaternion, SkinnedMesh, Vector3 } from 'three'
import type { Avatar3D } from '../avatar3d'

/** An eyeball that shapes carry along with the head. */
interface Carried {
  readonly ball: Mesh
  /** Where its bone is by itself, in the head. */
  readonly seat: Vector3
  /** How far each of the ball's shapes carries it, in the bone's own space. */
  readonly shifts: readonly Vector3[]
}

const known = new WeakMap<Object3D, Carried | null>()
const shift = new Vector3()
const turned = new Vector3()

/**
 * Keeps her eyeballs in their sockets. Shapes move a ball before its bone turns it: where a shape tilts her head, an
 * eye that looks aside was carried out of her face. The bone makes up for it. Runs when the frame's shapes are set.
 */
export function seatEyes({ bones, morphMeshes, baseQuaternions }: Avatar3D): void {
  for (const eye of [bones.eye.l, bones.eye.r]) {
    const base = eye && baseQuaternions.get(eye)
    if (!base) continue
    if (!known.has(eye)) known.set(eye, carriedBy(eye, morphMeshes))
    const carried = known.get(eye)
    if (!carried) continue
    const { ball, seat, shifts } = carried
    shift.set(0, 0, 0)
    for (let i = 0; i < shifts.length; i++) shift.addScaledVector(shifts[i], ball.morphTargetInfluences![i])
    turned.copy(shift).applyQuaternion(eye.quaternion)
    eye.position.copy(seat).add(shift.applyQuaternion(base)).sub(turned)
  }
}

function carriedBy(eye: Object3D, meshes: readonly Mesh[]): Carried | null {
  for (const ball of meshes) {
    if (!(ball instanceof SkinnedMesh) || !ball.morphTargetInfluences) continue
    const { attributes, morphAttributes }: BufferGeometry = ball.geometry
    const bone = attributes.skinIndex.getX(0)
    if (ball.skeleton.bones[bone] !== eye || attributes.skinWeight.getX(0) < 1) continue
    // A ball goes as a whole, so any of its vertices tells.
    const toBone = new Quaternion().setFromRotationMatrix(ball.skeleton.boneInverses[bone])
    const shifts = morphAttributes.position!.map((shape) =>
      new Vector3().fromBufferAttribute(shape, 0).applyQuaternion(toBone),
    )
    return { ball, seat: eye.position.clone(), shifts }
  }
  return null
}
