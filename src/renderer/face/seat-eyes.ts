import {
  type Bone,
  type BufferGeometry,
  Matrix3,
  type Mesh,
  type Object3D,
  SkinnedMesh,
  Vector3,
} from 'three'
import type { Avatar3D } from '../avatar3d'
import { skinNumbers } from '../rig/posed-vertices'

/** An eyeball that shapes carry along with the head. */
interface Carried {
  readonly ball: Mesh
  /** Where its bone is by itself, in the head. */
  readonly seat: Vector3
  /** The ball's shapes, and how far each carries it, in the bone's own space. */
  readonly shapes: BufferGeometry['morphAttributes']['position']
  readonly shifts: readonly Vector3[]
  /** How far they carry it now, in the head's space. */
  readonly way: Vector3
}

/** The share of a ball's vertices that tells how a shape carries it: those nearest to the plane through its middle. */
const BESIDE = 0.125

const known = new WeakMap<Object3D, Carried | null>()
const shift = new Vector3()
const turned = new Vector3()
const vertex = new Vector3()
const way = new Vector3()

/**
 * Keeps her eyeballs in their sockets. Shapes move a ball before its bone turns it: where a shape tilts her head, an
 * eye that looks aside was carried out of her face. The bone makes up for it. Runs when the frame's shapes are set.
 */
export function seatEyes({ bones, morphMeshes, baseQuaternions, eyeForward }: Avatar3D): void {
  for (const eye of [bones.eye.l, bones.eye.r]) {
    const base = eye && baseQuaternions.get(eye)
    const forward = eye && eyeForward.get(eye)
    if (!base || !forward) continue
    let carried = known.get(eye)
    // Some of a face's shapes come after her first picture.
    if (
      carried === undefined ||
      (carried && carried.shapes !== carried.ball.geometry.morphAttributes.position)
    ) {
      carried = carriedBy(eye, forward, morphMeshes, carried?.seat ?? eye.position.clone())
      known.set(eye, carried)
    }
    if (!carried) continue
    const { ball, seat, shifts } = carried
    shift.set(0, 0, 0)
    for (let i = 0; i < shifts.length; i++) shift.addScaledVector(shifts[i], ball.morphTargetInfluences![i])
    turned.copy(shift).applyQuaternion(eye.quaternion)
    carried.way.copy(shift.applyQuaternion(base))
    eye.position.copy(seat).add(shift).sub(turned)
  }
}

/**
 * How far this frame's shapes carry her head from where its bone has it, in the bone's space: with her weight on her other
 * leg it is a hand's breadth. The vector given is the same one each time.
 */
export function carriedHead({ eye: { l, r } }: Avatar3D['bones']): Vector3 {
  way.set(0, 0, 0)
  let eyes = 0
  for (const eye of [l, r]) {
    const carried = eye && known.get(eye)
    if (!carried) continue
    way.add(carried.way)
    eyes++
  }
  return way.divideScalar(Math.max(1, eyes))
}

function carriedBy(eye: Object3D, forward: Vector3, meshes: readonly Mesh[], seat: Vector3): Carried | null {
  for (const ball of meshes) {
    if (!(ball instanceof SkinnedMesh) || !ball.morphTargetInfluences) continue
    const { attributes, morphAttributes }: BufferGeometry = ball.geometry
    const bone = ball.skeleton.bones.indexOf(eye as Bone)
    if (bone < 0) continue
    const toBone = ball.skeleton.boneInverses[bone].clone().multiply(ball.bindMatrix)
    const turn = new Matrix3().setFromMatrix4(toBone)
    const ahead = (i: number) =>
      Math.abs(vertex.fromBufferAttribute(attributes.position, i).applyMatrix4(toBone).dot(forward))
    const { indices, weights } = skinNumbers(ball.geometry)
    const own: { i: number; ahead: number }[] = []
    for (let i = 0; i < attributes.position.count; i++)
      if (indices[4 * i] === bone && weights[4 * i] === 1) own.push({ i, ahead: ahead(i) })
    if (!own.length) continue
    // In front lids dent it and looks turn it. Half-way back, all round, only what carries the whole ball is left.
    const beside = own.sort((a, b) => a.ahead - b.ahead).slice(0, Math.ceil(own.length * BESIDE))
    const shapes = morphAttributes.position!
    const shifts = shapes.map((shape) => {
      const sum = new Vector3()
      for (const { i } of beside) sum.add(vertex.fromBufferAttribute(shape, i))
      return sum.divideScalar(beside.length).applyMatrix3(turn)
    })
    return { ball, seat, shapes, shifts, way: new Vector3() }
  }
  return null
}
