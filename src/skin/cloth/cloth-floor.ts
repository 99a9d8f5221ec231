import { Matrix4, type Object3D, SkinnedMesh, type Vector3, type Vector4 } from 'three'
import { nameOf } from '../../skeleton/frames'
import { numbersOf } from '../attribute-numbers'

export const CLOTH_FLOOR = Object.freeze({
  /** How far fabric is moved outward from her middle for each metre that it reached below the floor. */
  spread: 0.5,
  /** The floor's height above her soles, as a share of her height. */
  lift: 0.0012,
  /** How much higher each garment lies than the one under it, metres. With less, a dress shows through a coat. */
  layer: 0.008,
})

const toModel = new Matrix4()

/** Her floor's height in the model's space and her own height, metres. Null where nothing but garments has any. */
export function clothFloor(
  model: Object3D,
  garments: readonly string[] = [],
): { readonly y: number; readonly height: number } | null {
  model.updateWorldMatrix(true, true)
  const inverse = new Matrix4().copy(model.matrixWorld).invert()
  let [lowest, highest] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY]
  model.traverse((node) => {
    if (!(node instanceof SkinnedMesh) || garments.includes(nameOf(node))) return
    const { position } = node.geometry.attributes
    if (!position) return
    const { elements: e } = toModel.multiplyMatrices(inverse, node.matrixWorld)
    const { values, start, stride, scale } = numbersOf(position)
    // Only their heights: all her vertices pass here before her first picture.
    for (let i = 0, at = start; i < position.count; i++, at += stride) {
      const y = scale * (e[1] * values[at] + e[5] * values[at + 1] + e[9] * values[at + 2]) + e[13]
      if (y < lowest) lowest = y
      if (y > highest) highest = y
    }
  })
  const height = highest - lowest
  return height > 0 && Number.isFinite(height) ? { y: lowest + height * CLOTH_FLOOR.lift, height } : null
}

/**
 * Lays a point that went below the floor on top, spread outward from her middle.
 * @param floor Her middle's x and z, the floor's height in y, the spread in w; the model's space, like the point.
 */
export function clothOnFloor(point: Vector3, floor: Vector4): Vector3 {
  const depth = floor.y - point.y
  if (depth <= 0) return point
  const [x, z] = [point.x - floor.x, point.z - floor.z]
  const length = Math.hypot(x, z)
  if (length > 1e-6) {
    point.x += (x * depth * floor.w) / length
    point.z += (z * depth * floor.w) / length
  }
  point.y = floor.y
  return point
}
