import { BufferAttribute, type BufferGeometry, type Mesh, type SkinnedMesh, Vector3 } from 'three'
import { smoothstep } from '../../skeleton/easing'
import { nameOf } from '../../skeleton/frames'

/** Eases from 0 at `from` to 1 at `to`. */
export const easedUp = (value: number, from: number, to: number): number =>
  smoothstep((value - from) / (to - from))

/** Gives a mesh's geometry other places for its vertices, three numbers each, and forgets the bounds it had. */
export function moveVertices(mesh: Mesh, places: Float32Array): void {
  const { geometry } = mesh
  geometry.setAttribute('position', new BufferAttribute(places, 3))
  geometry.computeBoundingBox()
  geometry.computeBoundingSphere()
  forgetBounds(mesh)
}

/** A skinned mesh remembers the bounds of the pose it was last measured in. */
export function forgetBounds(mesh: Mesh): void {
  Object.assign(mesh, { boundingBox: null, boundingSphere: null })
}

/** A copy of an attribute's numbers, resolved to what they mean. */
export function attributeNumbers(attribute: BufferGeometry['attributes'][string]): Float32Array {
  const { count, itemSize } = attribute
  const numbers = new Float32Array(count * itemSize)
  for (let i = 0; i < numbers.length; i++)
    numbers[i] = attribute.getComponent(Math.floor(i / itemSize), i % itemSize)
  return numbers
}

/** Where a bone was when the mesh was bound to it; null for one that the mesh doesn't hang on. */
export function bindPlace({ skeleton }: SkinnedMesh, isWanted: (name: string) => boolean): Vector3 | null {
  const inverse = skeleton.boneInverses[skeleton.bones.findIndex((bone) => isWanted(nameOf(bone)))]
  return inverse ? new Vector3().setFromMatrixPosition(inverse.clone().invert()) : null
}

/** Whether there is skin to fit: a mesh that has yet to stream in has none. */
export function hasSkin({ geometry }: Mesh): boolean {
  const { position, skinIndex, skinWeight } = geometry.attributes
  return Boolean(position?.count && skinIndex && skinWeight)
}

/** Visits the corners of every triangle. */
export function forEachTriangle(
  { index, attributes }: BufferGeometry,
  visit: (a: number, b: number, c: number) => void,
): void {
  const corner = (at: number) => index?.getX(at) ?? at
  const corners = index?.count ?? attributes.position.count
  for (let at = 0; at + 2 < corners; at += 3) visit(corner(at), corner(at + 1), corner(at + 2))
}

/** Takes triangles out of what is drawn. Tells how many. */
export function dropTriangles(
  geometry: BufferGeometry,
  isDropped: (a: number, b: number, c: number) => boolean,
): number {
  const kept: number[] = []
  let dropped = 0
  forEachTriangle(geometry, (a, b, c) => {
    if (isDropped(a, b, c)) dropped++
    else kept.push(a, b, c)
  })
  if (dropped) geometry.setIndex(kept)
  return dropped
}
