import type { Document, Primitive } from '@gltf-transform/core'
import { MeshoptSimplifier } from 'meshoptimizer'

/** A smaller mesh isn't worth a second list of triangles. */
const LEAST = 1000 // triangles
/** How far a shadow's shape may lie from the mesh itself, metres: its edge is five times as soft. */
const OFF = 0.002

/**
 * Gives each larger mesh a companion that throws its shadow: fewer triangles between the same vertices, which take the
 * graphics card a fifth of the time. No node shows it; the mesh it stands in for is named in its extras. To be called
 * once the vertices have their final order.
 */
export async function addShadowShapes(document: Document): Promise<void> {
  await MeshoptSimplifier.ready
  const meshes = document.getRoot().listMeshes()
  for (const mesh of meshes) {
    const [whole, ...more] = mesh.listPrimitives()
    if (more.length > 0 || mesh.getExtras().pellitonDeferred) continue
    if (whole.getIndices()!.getCount() < 3 * LEAST) continue
    document
      .createMesh(`${mesh.getName()}_Shadow`)
      .setExtras({ avatarShadowOf: mesh.getName() })
      .addPrimitive(simpler(document, whole))
  }
}

function simpler(document: Document, whole: Primitive): Primitive {
  const indices = whole.getIndices()!
  const places = whole.getAttribute('POSITION')!
  const [triangles] = MeshoptSimplifier.simplify(
    Uint32Array.from(indices.getArray()!),
    Float32Array.from(places.getArray()!),
    3,
    0,
    OFF,
    ['ErrorAbsolute'],
  )
  const fewer = document
    .createAccessor()
    .setType('SCALAR')
    .setArray(places.getCount() < 65535 ? Uint16Array.from(triangles) : triangles)
    .setBuffer(indices.getBuffer())
  return document.createPrimitive().setIndices(fewer).setAttribute('POSITION', places)
}
