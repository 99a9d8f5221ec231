import { type Mesh, SkinnedMesh } from 'three'

/**
 * Has the rendering library sort a skinned mesh by its middle at rest. By itself it would skin every vertex
 * on the processor first, to find the middle of whatever pose it is first drawn in.
 */
export function sortByRest(mesh: Mesh): void {
  if (mesh instanceof SkinnedMesh) Object.assign(mesh, { boundingSphere: undefined })
}
