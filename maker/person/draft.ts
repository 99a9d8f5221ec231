import { normalize } from '../forms/vec3'
import { merged } from '../gltf/merge'
import type { Look, Piece, ShapeOffsets } from '../gltf/model'
import { excerpt, type Mesh, mirroredMesh, smoothNormals, trianglesWhere, vertexCount } from '../mesh/mesh'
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

/**
 * A part of the head in the model's space (metres). Given the weight at which each shape is `worn`, shapes also carry
 * the change of their normals: as it is there, for beyond it skin may lie in folds.
 */
export function headDraft(
  name: string,
  look: Look,
  shape: HeadShape,
  part: HeadPart,
  weights: (mesh: Mesh) => SkinWeights,
  worn?: (shape: string) => number,
): Draft {
  const mesh = { positions: toModel(shape, part.mesh.positions.slice()), triangles: part.mesh.triangles }
  const normals = evenNormals(mesh)
  const shapes = new Map<string, ShapeOffsets>()
  for (const [key, offsets] of part.shapes ?? []) {
    const positions = inMetres(shape, offsets)
    shapes.set(
      key,
      worn ? { positions, normals: turnedNormals(mesh, normals, positions, worn(key)) } : { positions },
    )
  }
  const { uvs, colours } = part
  return {
    name,
    look,
    mesh,
    normals,
    uvs,
    colours,
    shapes: shapes.size ? shapes : undefined,
    weights: weights(mesh),
  }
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

/** Drafts of one name become one node; those of one look among them one surface. */
export function grouped(drafts: readonly Draft[]): Piece[] {
  const names = [...new Set(drafts.map((draft) => draft.name))]
  return names.map((name) => {
    const own = drafts.filter((draft) => draft.name === name)
    const looks = [...new Set(own.map((draft) => draft.look))]
    return { name, surfaces: looks.map((look) => joinDrafts(own.filter((draft) => draft.look === look))) }
  })
}

/** Several drafts of one look as one. */
export function joinDrafts(drafts: readonly Draft[]): Draft {
  const [first] = drafts
  if (drafts.length === 1) return first!
  const { normals, weights, ...joined } = merged(drafts)
  return { ...joined, name: first!.name, normals: Float64Array.from(normals), weights: weights! }
}

/** A surface without face shapes, of it the triangles that are wanted. */
export function excerptOf(draft: Draft, wanted: (a: number, b: number, c: number) => boolean): Draft {
  const { mesh, source } = excerpt(draft.mesh.positions, trianglesWhere(draft.mesh, wanted))
  const pick = (values: ArrayLike<number>, size: number) =>
    Array.from(source).flatMap((v) => Array.from({ length: size }, (_, k) => values[v * size + k]!))
  const { normals, uvs, colours, weights } = draft
  return {
    ...draft,
    mesh,
    normals: Float64Array.from(pick(normals, 3)),
    uvs: uvs && pick(uvs, 2),
    colours: colours && pick(colours, 3),
    weights: {
      joints: Uint16Array.from(pick(weights.joints, 4)),
      shares: Float32Array.from(pick(weights.shares, 4)),
    },
  }
}

/** The other side's twin of a surface. */
export function mirrored({
  mesh,
  normals,
}: Pick<Draft, 'mesh' | 'normals'>): Pick<Draft, 'mesh' | 'normals'> {
  return { mesh: mirroredMesh(mesh), normals: normals.map((v, i) => (i % 3 ? v : -v)) }
}

/** Movements too small to see, in metres, are left out: they would only cost space. */
const UNSEEN = 1e-5
/** So are turns of the shading that are too slight to see, radians. */
const UNTURNED = 0.018

function inMetres(shape: HeadShape, offsets: Offsets): Float64Array {
  return offsets.map((v) => (Math.abs((v * shape.scale) / 1000) < UNSEEN ? 0 : (v * shape.scale) / 1000))
}

/** A head is even: on its middle line, which may be there twice, the skin leans to neither side. */
function evenNormals(mesh: Mesh): Float64Array {
  const normals = smoothNormals(mesh)
  for (let i = 0; i < normals.length; i += 3) {
    if (mesh.positions[i] !== 0) continue
    normals.set(normalize([0, normals[i + 1]!, normals[i + 2]!]), i)
  }
  return normals
}

function turnedNormals(mesh: Mesh, rest: Float64Array, offsets: Float64Array, worn: number): Float64Array {
  const moved = evenNormals({
    positions: mesh.positions.map((v, i) => v + worn * offsets[i]!),
    triangles: mesh.triangles,
  })
  return moved.map((v, i) => (Math.abs(v - rest[i]!) < UNTURNED ? 0 : (v - rest[i]!) / worn))
}
