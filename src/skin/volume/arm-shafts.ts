import { BufferAttribute, type Object3D, type SkinnedMesh, Vector3, type Vector4 } from 'three'
import type { Avatar3D } from '../../renderer/avatar3d'
import { ramp } from '../../skeleton/easing'
import { SIDES } from '../../skeleton/sides'

/** One upper arm or forearm: a straight line between two joints, in world metres. */
export interface Shaft {
  readonly from: Object3D
  readonly to: Object3D
  readonly bones: ReadonlySet<Object3D>
  readonly restStart: Vector3
  readonly restEnd: Vector3
}

/** Shares of a vertex's weight on the shaft, and of the shaft's length, over which the hold on it comes and goes. */
const HOLD = Object.freeze({ weight: [0.65, 0.95], start: [0.02, 0.15], end: [0.85, 0.98] } as const)
/** Lengths below this have no direction, metres. */
const NO_LENGTH = 1e-6

/** Both upper arms and forearms as they stand now; none when the rig lacks a joint of any. */
export function findShafts({ bones, boneGroups }: Pick<Avatar3D, 'bones' | 'boneGroups'>): readonly Shaft[] {
  const shafts = SIDES.flatMap((side) => {
    const [upper, fore, hand] = [bones.upperArm[side], bones.lowerArm[side], bones.hand[side]]
    if (!upper || !fore || !hand) return []
    return [shaft(upper, fore, boneGroups.upperArm[side]), shaft(fore, hand, boneGroups.lowerArm[side])]
  })
  return shafts.length === 4 ? shafts : []
}

const shaft = (from: Object3D, to: Object3D, bones: readonly Object3D[]): Shaft => ({
  from,
  to,
  bones: new Set(bones),
  restStart: from.getWorldPosition(new Vector3()),
  restEnd: to.getWorldPosition(new Vector3()),
})

const axis = new Vector3()
const place = new Vector3()

/**
 * For each vertex how firmly a shaft holds it (0 to 1), how far along it lies (share of the length), its distance
 * from the axis (metres) and the shaft's index. `toRest` takes it from the mesh to the shafts' rest.
 * The hold comes first: a mesh without this attribute reads 0, 0, 0, 1 and has to stay as it is.
 */
export function holdByShafts(
  { geometry, skeleton }: SkinnedMesh,
  shafts: readonly Shaft[],
  toRest: SkinnedMesh['matrixWorld'],
): BufferAttribute {
  const { position, skinIndex, skinWeight } = geometry.attributes
  const holds = new Float32Array((position?.count ?? 0) * 4)
  const attribute = new BufferAttribute(holds, 4)
  if (!skinIndex || !skinWeight) return attribute
  shafts.forEach(({ bones, restStart, restEnd }, index) => {
    const isOn = skeleton.bones.map((bone) => bones.has(bone))
    const length = restStart.distanceTo(restEnd)
    axis.subVectors(restEnd, restStart).normalize()
    for (let vertex = 0; vertex < position.count; vertex++) {
      let weight = 0
      for (let slot = 0; slot < 4; slot++) {
        if (isOn[skinIndex.getComponent(vertex, slot)]) weight += skinWeight.getComponent(vertex, slot)
      }
      if (weight < HOLD.weight[0]) continue
      place.fromBufferAttribute(position, vertex).applyMatrix4(toRest).sub(restStart)
      const along = place.dot(axis)
      const share = along / length
      const gain = ramp(weight, HOLD.weight) * ramp(share, HOLD.start) * (1 - ramp(share, HOLD.end))
      if (gain <= holds[vertex * 4]) continue
      attribute.setXYZW(vertex, gain, share, place.addScaledVector(axis, -along).length(), index)
    }
  })
  return attribute
}

const centre = new Vector3()
const radial = new Vector3()

/** Pulls a point in place to where its shaft, as it lies now, holds it. `hold` is as `holdByShafts` gives it. */
export function armShaftPoint(
  point: Vector3,
  { x: gain, y: share, z: radius, w: index }: Vector4,
  starts: readonly Vector3[],
  ends: readonly Vector3[],
): Vector3 {
  if (!(gain > 0)) return point
  axis.subVectors(ends[index], starts[index])
  if (axis.length() < NO_LENGTH) return point
  centre.copy(starts[index]).addScaledVector(axis, share)
  axis.normalize()
  radial.subVectors(point, centre)
  radial.addScaledVector(axis, -radial.dot(axis))
  if (radial.length() < NO_LENGTH) return point
  return point.lerp(centre.add(radial.setLength(radius)), gain)
}
