import { BufferAttribute, BufferGeometry, type Mesh, type Object3D, SkinnedMesh } from 'three'
import type { GLTFParser } from 'three/addons/loaders/GLTFLoader.js'

/** What of a document's mesh is read here. */
interface MeshDef {
  readonly primitives: Primitive[]
  readonly weights?: readonly number[]
  readonly extras?: { readonly pellitonDeferred?: boolean; readonly targetNames?: readonly string[] }
}

interface Primitive {
  readonly attributes: Readonly<Record<string, number>>
  readonly indices?: number
  readonly targets?: readonly Readonly<Record<string, number>>[]
}

interface AccessorDef {
  readonly type: string
  readonly componentType: number
  readonly count: number
  readonly byteOffset?: number
  readonly bufferView?: number
  readonly sparse?: { readonly indices: { bufferView: number }; readonly values: { bufferView: number } }
}

interface BufferViewDef {
  readonly buffer: number
  readonly byteStride?: number
  readonly extensions?: Readonly<Record<string, { readonly buffer: number }>>
}

/** The loader's memory, which its type leaves out. */
interface LoaderCaches {
  readonly cache: { remove(key: string): void }
  readonly primitiveCache: Record<string, { readonly primitive: object }>
}

const MESHOPT = ['EXT_meshopt_compression', 'KHR_meshopt_compression']

/** One mesh of the document whose geometry comes and goes. */
export interface MeshResidency {
  readonly index: number
  /** Its nodes in the scene, each with the primitive it draws. */
  readonly nodes: { readonly mesh: Mesh; readonly primitive: number }[]
  loaded: boolean
}

/** The meshes of a model whose geometry is fetched only while it shows. */
export class ResidentMeshes {
  private readonly records = new Map<number, MeshResidency>()
  private readonly nodes = new Map<Object3D, MeshResidency>()
  private readonly read: GLTFParser['loadGeometries']

  constructor(private readonly parser: GLTFParser) {
    const deferred = new Set<object[]>()
    this.defs.forEach(({ primitives, extras }, index) => {
      if (!extras?.pellitonDeferred) return
      deferred.add(primitives)
      this.records.set(index, { index, nodes: [], loaded: false })
    })
    this.read = parser.loadGeometries.bind(parser)
    parser.loadGeometries = async (primitives) =>
      deferred.has(primitives)
        ? (primitives as Primitive[]).map((primitive) => this.emptyGeometry(primitive))
        : this.read(primitives)
  }

  /** Finds the nodes that the loader has built. */
  bind(model: Object3D): void {
    model.traverse((node) => {
      const { meshes, primitives = 0 } = this.parser.associations.get(node) ?? {}
      const record = this.records.get(meshes ?? -1)
      if (!record || !('isMesh' in node)) return
      record.nodes.push({ mesh: node as Mesh, primitive: primitives })
      this.nodes.set(node, record)
    })
  }

  recordOf(node: Object3D): MeshResidency | undefined {
    return this.nodes.get(node)
  }

  get installed(): number {
    return [...this.records.values()].filter(({ loaded }) => loaded).length
  }

  /** Fetches a mesh's geometry and puts it on its nodes. Each then has its turn in `arrived`. */
  async ensureMesh(
    record: MeshResidency,
    arrived: (mesh: Mesh) => void,
    wanted: () => boolean,
  ): Promise<void> {
    if (record.loaded) return
    const def = this.defs[record.index]
    const geometries = await this.readAfresh(def.primitives)
    if (!wanted()) {
      for (const geometry of geometries) geometry.dispose()
      return
    }
    for (const { mesh, primitive } of record.nodes) {
      dress(mesh, geometries[primitive])
      nameMorphs(mesh, def)
      arrived(mesh)
    }
    record.loaded = true
  }

  releaseAllBut(needed: ReadonlySet<MeshResidency>): void {
    for (const record of this.records.values()) {
      if (!record.loaded || needed.has(record)) continue
      for (const { mesh, primitive } of record.nodes) {
        dress(mesh, this.emptyGeometry(this.defs[record.index].primitives[primitive]))
        mesh.morphTargetInfluences = undefined
        mesh.morphTargetDictionary = undefined
      }
      record.loaded = false
    }
  }

  private get defs(): readonly MeshDef[] {
    return this.parser.json.meshes ?? []
  }

  /**
   * An empty geometry in place of the real one. The loader chooses a material's shading by the
   * attributes it sees here, and that choice stays: a missing normal means flat shading for good.
   * By its morphs the program that will draw her in it can be made ahead.
   */
  private emptyGeometry({ attributes, targets = [] }: Primitive): BufferGeometry {
    const geometry = new BufferGeometry()
    const add = (name: string, size: number) =>
      geometry.setAttribute(name, new BufferAttribute(new Float32Array(), size))
    add('position', 3)
    geometry.setAttribute('skinIndex', new BufferAttribute(new Uint16Array(), 4))
    add('skinWeight', 4)
    if ('NORMAL' in attributes) add('normal', 3)
    if ('TANGENT' in attributes) add('tangent', 4)
    if ('COLOR_0' in attributes) {
      add('color', this.parser.json.accessors[attributes.COLOR_0].type === 'VEC4' ? 4 : 3)
    }
    for (const name of ['position', 'normal'] as const) {
      if (!(name.toUpperCase() in (targets[0] ?? {}))) continue
      geometry.morphAttributes[name] = targets.map(() => new BufferAttribute(new Float32Array(), 3))
    }
    geometry.morphTargetsRelative = true
    return geometry
  }

  /** The loader remembers all it has read, failures too. Nothing of this may stay: it would never be freed, or never be tried again. */
  private async readAfresh(primitives: Primitive[]): Promise<BufferGeometry[]> {
    try {
      return await this.read(primitives)
    } finally {
      this.forget(primitives)
    }
  }

  private forget(primitives: readonly Primitive[]): void {
    const { cache, primitiveCache } = this.parser as unknown as LoaderCaches
    const accessors = primitives.flatMap(({ attributes, indices, targets = [] }) => [
      ...Object.values(attributes),
      ...(indices === undefined ? [] : [indices]),
      ...targets.flatMap((target) => Object.values(target)),
    ])
    for (const key of new Set(accessors.flatMap((accessor) => this.cacheKeys(accessor)))) cache.remove(key)
    for (const [key, { primitive }] of Object.entries(primitiveCache)) {
      if (primitives.includes(primitive as Primitive)) delete primitiveCache[key]
    }
  }

  /** The keys under which the loader remembers an accessor and all below it. */
  private cacheKeys(accessor: number): string[] {
    const { accessors, bufferViews } = this.parser.json as {
      accessors: AccessorDef[]
      bufferViews: BufferViewDef[]
    }
    const { bufferView, componentType, count, byteOffset = 0, sparse } = accessors[accessor]
    const views = [bufferView, sparse?.indices.bufferView, sparse?.values.bufferView]
    const keys = views
      .filter((view) => view !== undefined)
      .flatMap((view) => {
        const { buffer, extensions } = bufferViews[view]
        const coded = MESHOPT.flatMap((name) => extensions?.[name]?.buffer ?? [])
        return [`bufferView:${view}`, ...[buffer, ...coded].map((index) => `buffer:${index}`)]
      })
    const stride = bufferView === undefined ? undefined : bufferViews[bufferView].byteStride
    if (stride) {
      const slice = Math.floor(byteOffset / stride)
      keys.push(`InterleavedBuffer:${bufferView}:${componentType}:${slice}:${count}`)
    }
    return [`accessor:${accessor}`, ...keys]
  }
}

function dress(mesh: Mesh, geometry: BufferGeometry): void {
  mesh.geometry.dispose()
  mesh.geometry = geometry
  if (!(mesh instanceof SkinnedMesh)) return
  mesh.normalizeSkinWeights()
  mesh.boundingBox = null
  mesh.boundingSphere = null
}

/** As the loader does it for a mesh that it builds at once. */
function nameMorphs(mesh: Mesh, { weights = [], extras }: MeshDef): void {
  mesh.updateMorphTargets()
  const influences = mesh.morphTargetInfluences
  if (!influences) return
  const names = extras?.targetNames
  if (names) mesh.morphTargetDictionary = Object.fromEntries(names.map((name, i) => [name, i]))
  influences.splice(0, weights.length, ...weights.slice(0, influences.length))
}
