import { type Document, NodeIO } from '@gltf-transform/core'
import { ALL_EXTENSIONS } from '@gltf-transform/extensions'
import { MeshoptDecoder } from 'meshoptimizer'
import type { Made } from '../../recipe'

const FACE = 'Hed_Face'

/** One corner of the mouth goes up, the other stays shut; a hint of it reaches the nose. */
const SLY_SMILE: Readonly<Record<string, number>> = {
  mouthSmileLeft: 0.95,
  mouthSmileRight: 0.22,
  mouthPressRight: 0.45,
  cheekSquintLeft: 0.2,
  noseSneerLeft: 0.12,
}

/** Movements too small to see, metres, are left out. */
const UNSEEN = 1e-4

/** The expression as offsets of the model's own vertices, in the order in which they lie in the file. */
export async function sculpted(made: Made): Promise<Uint8Array> {
  const document = await readShapes(made)
  const mesh = document
    .getRoot()
    .listMeshes()
    .find((one) => one.getName() === FACE)!
  const names = mesh.getExtras().targetNames as string[]
  const [primitive] = mesh.listPrimitives()
  const count = primitive!.getAttribute('POSITION')!.getCount()
  const offsets = new Float32Array(count * 3)
  for (const [name, weight] of Object.entries(SLY_SMILE)) {
    const target = primitive!.listTargets()[names.indexOf(name)]!.getAttribute('POSITION')!
    for (let v = 0; v < count; v++)
      target.getElement(v, []).forEach((value, k) => {
        offsets[v * 3 + k]! += value * weight
      })
  }
  return faceFile([{ node: FACE, offsets }])
}

/** Powers of two, finer than can be seen: whole steps end in zeros, and so the file packs to half its size. */
const STEP = { place: 2 ** -16, normal: 2 ** -7 } as const

/** What an expression moves on one node, three numbers a vertex, metres. */
export interface MovedNode {
  readonly node: string
  readonly offsets: Float32Array
  /** How far the normals turn along. */
  readonly normals?: Float32Array
}

/** An expression's file as the page reads it: only the vertices that go anywhere. */
export function faceFile(nodes: readonly MovedNode[]): Uint8Array {
  const meshes = nodes.map(({ node, offsets, normals }) => {
    const count = offsets.length / 3
    const moved = Array.from({ length: count }, (_, v) => v).filter(
      (v) => Math.hypot(...offsets.subarray(v * 3, v * 3 + 3)) > UNSEEN,
    )
    const pick = (values: Float32Array, step: number) => {
      const chosen = moved.flatMap((v) => [...values.subarray(v * 3, v * 3 + 3)])
      return base64(Float32Array.from(chosen, (value) => Math.round(value / step) * step))
    }
    return {
      node,
      primitive: 0,
      count,
      indices: base64(Uint32Array.from(moved)),
      deltas: pick(offsets, STEP.place),
      ...(normals && { normals: pick(normals, STEP.normal) }),
    }
  })
  return new TextEncoder().encode(JSON.stringify({ version: 1, meshes }))
}

const base64 = (values: Uint32Array | Float32Array) => Buffer.from(values.buffer).toString('base64')

/** The model that was made, without what it is painted with. */
export async function readShapes(made: Made): Promise<Document> {
  const json = JSON.parse(new TextDecoder().decode(await made('model.gltf')))
  // Only the shapes are wanted.
  for (const list of ['images', 'textures', 'materials', 'extensionsRequired']) delete json[list]
  for (const mesh of json.meshes) for (const primitive of mesh.primitives) delete primitive.material
  const resources: Record<string, Uint8Array<ArrayBuffer>> = {}
  for (const { uri } of json.buffers) if (uri) resources[uri] = Uint8Array.from(await made(uri))
  await MeshoptDecoder.ready
  return new NodeIO()
    .registerExtensions(ALL_EXTENSIONS)
    .registerDependencies({ 'meshopt.decoder': MeshoptDecoder })
    .readJSON({ json, resources })
}
