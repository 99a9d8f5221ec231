import type { Look, ShapeOffsets, Surface } from '../gltf/model'
import { type Mesh, smoothNormals, vertexCount } from '../mesh/mesh'
import type { SkinWeights } from '../rig/weights'
import type { Offsets } from './face-shapes'
import { type HeadShape, toModel } from './head-field'
import type { HeadPart } from './head-part'

/** A surface on its way: in model space, not yet shaded by what is around it. */
export interface Draft {
  /** The node's name. */
  readonly name: string
  readonly look: Look
  readonly mesh: Mesh
  readonly normals: Float64Array
  readonly uvs?: ArrayLike<number>
  readonly colours?: ArrayLike<number>
  readonly shapes?: ReadonlyMap<string, ShapeOffsets>
  readonly weights: SkinWeights
}

/** A part of the head in the model's space (metres). `bent` shapes also carry the change of their normals. */
export function headDraft(
  name: string,
  look: Look,
  shape: HeadShape,
  part: HeadPart,
  weights: (mesh: Mesh) => SkinWeights,
  bent = false,
): Draft {
  const mesh = { positions: toModel(shape, part.mesh.positions.slice()), triangles: part.mesh.triangles }
  const normals = smoothNormals(mesh)
  const shapes = new Map<string, ShapeOffsets>()
  for (const [key, offsets] of part.shapes ?? []) {
    const positions = inMetres(shape, offsets)
    shapes.set(key, bent ? { positions, normals: turnedNormals(mesh, normals, positions) } : { positions })
  }
  return { name, look, mesh, normals, uvs: part.uvs, colours: part.colours, shapes, weights: weights(mesh) }
}

/** Every vertex carried by the same bones alike. */
export function rigid(shares: readonly (readonly [bone: number, share: number])[]) {
  return (mesh: Mesh): SkinWeights => {
    const count = vertexCount(mesh)
    const weights = { joints: new Uint16Array(count * 4), shares: new Float32Array(count * 4) }
    for (let v = 0; v < count; v++)
      shares.forEach(([bone, share], k) => {
        weights.joints[v * 4 + k] = bone
        weights.shares[v * 4 + k] = share
      })
    return weights
  }
}

/** What the model file needs of a draft. */
export function surfaceOf(draft: Draft): Surface {
  const { look, mesh, normals, uvs, colours, shapes, weights } = draft
  return { look, mesh, normals, uvs, colours, weights, shapes: shapes?.size ? shapes : undefined }
}

/** Movements too small to see, in metres, are left out: they would only cost space. */
const UNSEEN = 1e-5

function inMetres(shape: HeadShape, offsets: Offsets): Float64Array {
  return offsets.map((v) => (Math.abs((v * shape.scale) / 1000) < UNSEEN ? 0 : (v * shape.scale) / 1000))
}

function turnedNormals(mesh: Mesh, rest: Float64Array, offsets: Float64Array): Float64Array {
  const moved = smoothNormals({
    positions: mesh.positions.map((v, i) => v + offsets[i]!),
    triangles: mesh.triangles,
  })
  return moved.map((v, i) => (Math.abs(v - rest[i]!) < 2e-3 ? 0 : v - rest[i]!))
}
