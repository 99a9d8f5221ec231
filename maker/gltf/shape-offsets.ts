import { type Mesh, smoothNormals } from '../mesh/mesh'
import type { ShapeOffsets } from './model'

/** A face shape's offsets together with the change they make to the shading. */
export function shadedOffsets(mesh: Mesh, positions: ArrayLike<number>): ShapeOffsets {
  const moved = mesh.positions.map((v, i) => v + positions[i])
  const [before, after] = [
    smoothNormals(mesh),
    smoothNormals({ positions: moved, triangles: mesh.triangles }),
  ]
  return { positions, normals: after.map((v, i) => v - before[i]) }
}
