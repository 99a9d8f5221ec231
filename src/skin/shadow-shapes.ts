import type { BufferAttribute, BufferGeometry, Mesh } from 'three'
import type { GLTF } from 'three/addons/loaders/GLTFLoader.js'

interface MeshDef {
  readonly name?: string
  readonly primitives: object[]
  readonly extras?: { readonly avatarShadowOf?: string }
}

/** Fewer triangles between a mesh's own vertices. */
const shapes = new WeakMap<Mesh, BufferGeometry>()

/**
 * Lets meshes throw their shadows by the simpler shapes that her file brings along: nobody sees the difference in
 * something so soft, and shadows were nearly half of all triangles that were drawn.
 */
export async function readShadowShapes({ parser }: GLTF): Promise<void> {
  const defs = (parser.json.meshes ?? []) as MeshDef[]
  const nodes = [...parser.associations].filter(([node]) => 'isMesh' in node)
  const read = defs.map(async ({ primitives, extras }) => {
    if (!extras?.avatarShadowOf) return
    const whole = defs.findIndex(({ name }) => name === extras.avatarShadowOf)
    const [shape] = await parser.loadGeometries(primitives as Parameters<typeof parser.loadGeometries>[0])
    for (const [node, { meshes }] of nodes) if (meshes === whole) throwShadow(node as Mesh, shape)
  })
  await Promise.all(read)
}

/** What throws a mesh's shadow in its place, with all that is known of its vertices; undefined for most. */
export function shadowShapeOf(mesh: Mesh): BufferGeometry | undefined {
  const shape = shapes.get(mesh)
  if (shape) shape.attributes = mesh.geometry.attributes
  return shape
}

/** The library draws shadows with the mesh's own geometry: for that moment it has the other triangles. */
function throwShadow(mesh: Mesh, shape: BufferGeometry): void {
  shapes.set(mesh, shape)
  const vertices = shape.attributes.position.count
  let whole: BufferAttribute | null = null
  let count = 0
  mesh.onBeforeShadow = (_renderer, _object, _camera, _light, geometry: BufferGeometry) => {
    whole = null
    // Another fit of a garment may have other vertices.
    if (geometry.attributes.position.count !== vertices) return
    whole = geometry.index
    count = geometry.drawRange.count
    geometry.index = shape.index
    geometry.drawRange.count = shape.drawRange.count
  }
  mesh.onAfterShadow = (_renderer, _object, _camera, _light, geometry: BufferGeometry) => {
    if (!whole) return
    geometry.index = whole
    geometry.drawRange.count = count
  }
}
