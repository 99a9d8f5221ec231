import {
  BufferAttribute,
  type BufferGeometry,
  type InterleavedBufferAttribute,
  LoaderUtils,
  type Mesh,
  type Object3D,
} from 'three'
import type { GLTFParser } from 'three/addons/loaders/GLTFLoader.js'
import { fetchFile } from './model-files'

/** What of a model's document is read here. */
interface ModelDocument {
  readonly accessors?: readonly { readonly bufferView?: number; readonly count: number }[]
  readonly bufferViews?: readonly {
    readonly buffer: number
    readonly extensions?: { readonly EXT_meshopt_compression?: { readonly buffer: number } }
  }[]
  readonly buffers?: readonly { readonly uri?: string; readonly extras?: { avatarLateShapes?: boolean } }[]
  readonly meshes?: readonly {
    readonly primitives: readonly { readonly targets?: readonly Readonly<Record<string, number>>[] }[]
  }[]
}

/** What the loader's type leaves out. */
interface LoaderInternals {
  loadAccessor(index: number): Promise<Offsets>
  /** Its memory. */
  readonly cache: { add(key: string, value: unknown): void; remove(key: string): void }
}

type Offsets = BufferAttribute | InterleavedBufferAttribute

/** Unpacked between two frames: a phone takes a few milliseconds for them. */
const AT_ONCE = 12

/**
 * The shapes of a model that she does nothing with until somebody talks to her, half of its bytes. They lie in a file of
 * their own. Until that is brought they are there, and move nothing.
 */
export class LateShapes {
  /** The number of the file in the document, and of all offsets in it. */
  private readonly file: number
  private readonly waiting: ReadonlySet<number>
  private readonly read: LoaderInternals['loadAccessor']

  /** For a loader that hasn't read anything yet. */
  constructor(private readonly parser: GLTFParser) {
    const { accessors = [], bufferViews = [], buffers = [], meshes = [] } = parser.json as ModelDocument
    this.file = buffers.findIndex(({ extras }) => extras?.avatarLateShapes)
    const liesThere = (view = -1) => {
      const { buffer, extensions } = bufferViews[view] ?? {}
      return buffer !== undefined && (extensions?.EXT_meshopt_compression?.buffer ?? buffer) === this.file
    }
    const shapes = meshes.flatMap(({ primitives }) =>
      primitives.flatMap(({ targets = [] }) => targets.flatMap((target) => Object.values(target))),
    )
    // Other tools write the model anew with all of it in one file, and its body can't wait.
    this.waiting = new Set(shapes.filter((index) => liesThere(accessors[index].bufferView)))
    const loader = parser as unknown as LoaderInternals
    this.read = loader.loadAccessor.bind(parser)
    const zeros = new Map<number, Float32Array>()
    loader.loadAccessor = async (index) => {
      if (!this.waiting.has(index)) return this.read(index)
      const { count } = accessors[index]
      const none = zeros.get(count) ?? new Float32Array(3 * count)
      zeros.set(count, none)
      return new BufferAttribute(none, 3)
    }
  }

  /**
   * Fetches the shapes and gives them to the model's meshes, one after the other. Fails when the file can't be had, and
   * may then be asked again.
   * @param pause Lets the page do something else.
   */
  async bring(model: Object3D, pause: () => Promise<void>): Promise<void> {
    if (this.waiting.size === 0) return
    const { json, options } = this.parser
    const { cache } = this.parser as unknown as LoaderInternals
    const { uri = '' } = (json as ModelDocument).buffers![this.file]
    const file = await fetchFile(LoaderUtils.resolveURL(uri, options.path))
    cache.add(`buffer:${this.file}`, file.arrayBuffer())
    const come = new Map<Offsets, Offsets>()
    for (const index of this.waiting) {
      if (come.size % AT_ONCE === 0) await pause()
      come.set(await this.parser.getDependency('accessor', index), await this.read(index))
    }
    cache.remove(`buffer:${this.file}`)
    for (const { morphAttributes } of geometriesOf(model)) {
      await pause()
      // A new list tells whoever has measured the old one.
      for (const name of ['position', 'normal'] as const)
        morphAttributes[name] &&= morphAttributes[name].map((offsets) => come.get(offsets) ?? offsets)
    }
  }
}

function geometriesOf(model: Object3D): Set<BufferGeometry> {
  const found = new Set<BufferGeometry>()
  model.traverse((node) => {
    const { geometry } = node as Partial<Mesh>
    if (geometry?.morphAttributes.position) found.add(geometry)
  })
  return found
}
