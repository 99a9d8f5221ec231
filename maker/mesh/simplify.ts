import { MeshoptSimplifier } from 'meshoptimizer'
import { type Excerpt, excerpt, type Mesh, vertexCount } from './mesh'

export interface SimplifyOptions {
  /** How many triangles to aim for; the allowed error may stop it earlier. */
  readonly triangles: number
  /** The largest deviation allowed, as a share of the mesh's size. */
  readonly error?: number
  /**
   * Values a vertex that must survive besides the shape: normals, colours, morph offsets.
   * Scale each so that a visible difference is about 1.
   */
  readonly details?: { readonly values: Float32Array; readonly size: number }
  /** Vertices that must stay, such as those on a lip line: 1 for each, else 0. */
  readonly keep?: Uint8Array
  /** Keeps its triangles of about one size, for what may be bent anywhere. */
  readonly even?: boolean
}

/** Fewer triangles over some of the same vertices; open borders stay as they are. */
export async function simplify(mesh: Mesh, options: SimplifyOptions): Promise<Excerpt> {
  await MeshoptSimplifier.ready
  const { values, size } = options.details ?? { values: new Float32Array(vertexCount(mesh)), size: 1 }
  const [triangles] = MeshoptSimplifier.simplifyWithAttributes(
    mesh.triangles,
    Float32Array.from(mesh.positions),
    3,
    values,
    size,
    new Array(size).fill(1),
    options.keep ?? null,
    Math.min(options.triangles * 3, mesh.triangles.length),
    options.error ?? 0.02,
    options.even ? ['LockBorder', 'Regularize'] : ['LockBorder'],
  )
  return excerpt(mesh.positions, triangles)
}
