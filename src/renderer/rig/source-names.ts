import type { Object3D } from 'three'
import type { GLTF } from 'three/addons/loaders/GLTFLoader.js'

interface GltfNode {
  name?: string
  mesh?: number
}

/**
 * Keeps on every node the name that the glTF document gives it, as `sourceName`, and the
 * mesh primitive it was made from, as `sourcePrimitive`. The loader strips dots and
 * colons from its own names: "head.x" arrives as "headx".
 */
export function recordSourceNames({ scene, parser }: Pick<GLTF, 'scene' | 'parser'>): void {
  const nodes: GltfNode[] = parser.json.nodes ?? []
  const holders = new Map<number, GltfNode>()
  for (const node of nodes)
    if (node.mesh !== undefined && !holders.has(node.mesh)) holders.set(node.mesh, node)
  scene.traverse((node: Object3D) => {
    const made = parser.associations.get(node)
    const own = made?.nodes === undefined ? undefined : nodes[made.nodes]
    const holder = made?.meshes === undefined ? undefined : holders.get(made.meshes)
    node.userData.sourceName = (own ?? holder)?.name ?? node.name
    node.userData.sourcePrimitive = made?.primitives ?? 0
  })
}
