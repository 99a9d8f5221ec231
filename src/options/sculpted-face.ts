import type { Mesh, Object3D } from 'three'
import { nameOf } from './frames'

/** What an expression's sculptor moved on one mesh, at full weight. */
export interface FaceDelta {
  readonly mesh: Mesh
  readonly indices: Uint32Array
  /** Three for each index, metres. */
  readonly deltas: Float32Array
  readonly normals?: Float32Array
}

const MOST_MESHES = 32
const LONGEST_TEXT = 16 * 1024 * 1024 // characters
const FARTHEST = 0.25 // metres
const LARGEST_NORMAL = 2

/** Reads an expression's file and finds its meshes in this model. Throws, in words for the log, when they don't fit. */
export function decodeFace(model: Object3D, bytes: ArrayBuffer): FaceDelta[] {
  const { version, meshes } = read(bytes)
  if (version !== 1 || !Array.isArray(meshes) || meshes.length > MOST_MESHES) {
    throw new Error('Invalid expression data.')
  }
  return meshes.map((entry) => decodeMesh(model, entry ?? {}))
}

function read(bytes: ArrayBuffer): { version?: unknown; meshes?: unknown } {
  try {
    return JSON.parse(new TextDecoder().decode(bytes)) ?? {}
  } catch {
    return {}
  }
}

function decodeMesh(model: Object3D, entry: Record<string, unknown>): FaceDelta {
  const mesh = findMesh(model, entry.node, entry.primitive)
  const count = mesh?.geometry.attributes.position?.count
  if (!mesh || count === undefined || count !== entry.count)
    throw new Error('Expression does not match this model.')
  const indices = new Uint32Array(decode(entry.indices))
  const deltas = new Float32Array(decode(entry.deltas))
  const normals = entry.normals === undefined ? undefined : new Float32Array(decode(entry.normals))
  if (normals && !(normals.length === deltas.length && normals.every(within(LARGEST_NORMAL)))) {
    throw new Error('Invalid facial normals.')
  }
  const rising = indices.every((index, i) => index < count && (i === 0 || index > indices[i - 1]))
  if (deltas.length !== indices.length * 3 || !rising || !deltas.every(within(FARTHEST))) {
    throw new Error('Invalid facial deformation.')
  }
  return { mesh, indices, deltas, normals }
}

function findMesh(model: Object3D, name: unknown, primitive: unknown): Mesh | null {
  let found: Mesh | null = null
  model.traverse((node) => {
    if ('isMesh' in node && nameOf(node) === name && (node.userData.sourcePrimitive ?? 0) === primitive) {
      found = node as Mesh
    }
  })
  return found
}

/** Whole little-endian 32-bit values out of base64. */
function decode(text: unknown): ArrayBuffer {
  if (typeof text !== 'string' || text.length > LONGEST_TEXT) throw new Error('Invalid facial data.')
  let binary: string
  try {
    binary = atob(text)
  } catch {
    throw new Error('Invalid facial data.')
  }
  if (binary.length % 4) throw new Error('Invalid facial data.')
  return Uint8Array.from(binary, (character) => character.charCodeAt(0)).buffer
}

const within = (limit: number) => (value: number) => Math.abs(value) <= limit

/** Keeps the meshes of sculpted expressions as they came, and moves them by the one she wears. */
export class SculptedFace {
  private readonly authored = new Map<Mesh, Float32Array>()
  private deltas: readonly FaceDelta[] = []
  private applied = 0

  get active(): boolean {
    return this.deltas.length > 0
  }

  /** Takes the place of the expression before it; shown with the next `apply`. */
  wear(deltas: readonly FaceDelta[]): void {
    this.deltas = deltas
    this.applied = Number.NaN
    for (const { mesh } of deltas) {
      if (!this.authored.has(mesh)) this.authored.set(mesh, positionsOf(mesh))
    }
  }

  apply(weight: number): void {
    if (weight === this.applied) return
    this.applied = weight
    for (const [mesh, positions] of this.authored) {
      const { position } = mesh.geometry.attributes
      for (let i = 0; i < position.count; i++) {
        position.setXYZ(i, positions[i * 3], positions[i * 3 + 1], positions[i * 3 + 2])
      }
      position.needsUpdate = true
    }
    for (const { mesh, indices, deltas } of this.deltas) {
      const { position } = mesh.geometry.attributes
      indices.forEach((index, i) => {
        position.setXYZ(
          index,
          position.getX(index) + deltas[i * 3] * weight,
          position.getY(index) + deltas[i * 3 + 1] * weight,
          position.getZ(index) + deltas[i * 3 + 2] * weight,
        )
      })
    }
  }

  dispose(): void {
    this.deltas = []
    this.authored.clear()
  }
}

function positionsOf({ geometry }: Mesh): Float32Array {
  const { position } = geometry.attributes
  return Float32Array.from({ length: position.count * 3 }, (_, i) =>
    position.getComponent(Math.floor(i / 3), i % 3),
  )
}
