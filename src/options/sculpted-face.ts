import type { Mesh, Object3D } from 'three'
import { nameOf } from '../skeleton/frames'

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
  let bytes: Uint8Array<ArrayBuffer>
  try {
    bytes = fromBase64(text)
  } catch {
    throw new Error('Invalid facial data.')
  }
  if (bytes.length % 4) throw new Error('Invalid facial data.')
  return bytes.buffer
}

/** A list made from the text's letters would take a phone seconds, and she would stand still meanwhile. */
function fromBase64(text: string): Uint8Array<ArrayBuffer> {
  const own = (Uint8Array as { fromBase64?(text: string): Uint8Array<ArrayBuffer> }).fromBase64
  if (own) return own.call(Uint8Array, text)
  const letters = atob(text)
  const bytes = new Uint8Array(letters.length)
  for (let i = 0; i < bytes.length; i++) bytes[i] = letters.charCodeAt(i)
  return bytes
}

const within = (limit: number) => (value: number) => Math.abs(value) <= limit

/** A sculpted mesh with the places that its moved vertices have without the expression. */
interface WornDelta extends FaceDelta {
  readonly authored: Float32Array
}

/** Steps from no expression to all of it. Each costs an upload of her face, and a finer one doesn't show. */
const STEPS = 64

/** Moves the vertices of her face by the sculpted expression that she wears. */
export class SculptedFace {
  private activeFace: readonly WornDelta[] = []
  private faceWeight = 0

  get active(): boolean {
    return this.activeFace.length > 0
  }

  /** Gives her own shape back, and takes an expression that shows with the next `applyFace`. */
  wear(deltas: readonly FaceDelta[]): void {
    this.applyFace(0)
    this.activeFace = deltas.map((delta) => ({ ...delta, authored: placesOf(delta) }))
  }

  applyFace(weight: number): void {
    const step = Math.round(weight * STEPS)
    if (step === this.faceWeight) return
    this.faceWeight = step
    for (const { mesh, indices, deltas, authored } of this.activeFace) {
      const { position } = mesh.geometry.attributes
      const moved = (k: number) => authored[k] + (deltas[k] * step) / STEPS
      indices.forEach((index, i) => {
        position.setXYZ(index, moved(3 * i), moved(3 * i + 1), moved(3 * i + 2))
      })
      position.needsUpdate = true
    }
  }

  dispose(): void {
    this.activeFace = []
  }
}

function placesOf({ mesh, indices }: FaceDelta): Float32Array {
  const { position } = mesh.geometry.attributes
  return Float32Array.from({ length: indices.length * 3 }, (_, k) =>
    position.getComponent(indices[Math.floor(k / 3)], k % 3),
  )
}
