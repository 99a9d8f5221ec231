import {
  type BufferAttribute,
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
  readonly accessors?: { bufferView?: number }[]
  readonly bufferViews?: readonly {
    readonly buffer: number
    readonly extensions?: { readonly EXT_meshopt_compression?: { readonly buffer: number } }
  }[]
  readonly buffers?: readonly { readonly uri?: string; readonly extras?: { avatarLateShapes?: boolean } }[]
}

/** The loader's memory, which its type leaves out. */
interface LoaderCache {
  add(key: string, value: unknown): void
  remove(key: string): void
}

type Offsets = BufferAttribute | InterleavedBufferAttribute

/** Unpacked between two frames: a phone takes a few milliseconds for them. */
const AT_ONCE = 12

/**
 * The shapes of a model that she does nothing with until somebody talks to her, half of its bytes. They lie in a file of
 * their own. Until that is brought they are there, and move nothing.
 */
export class LateShapes {
  /** Where the offsets lie in the file, by their number in the document. */
  private readonly views = new Map<number, number>()
  private readonly file: number

  /** For a loader that hasn't read anything yet. */
  constructor(private readonly parser: GLTFParser) {
    const { accessors = [], bufferViews = [], buffers = [] } = parser.json as ModelDocument
    this.file = buffers.findIndex(({ extras }) => extras?.avatarLateShapes)
    if (this.file < 0) return
    accessors.forEach((accessor, index) => {
      const { buffer, extensions } = bufferViews[accessor.bufferView ?? -1] ?? {}
      if ((extensions?.EXT_meshopt_compression?.buffer ?? buffer) !== this.file) return
      this.views.set(index, accessor.bufferView!)
      // The loader makes zeros of what lies nowhere.
      delete accessor.bufferView
    })
  }

  /**
   * Fetches the shapes and gives them to the model's meshes, one after the other. Fails when the file can't be had, and
   * may then be asked again.
   * @param pause Lets the page do something else.
   */
  async bring(model: Object3D, pause: () => Promise<void>): Promise<void> {
    if (this.views.size === 0) return
    const { json, options } = this.parser
    const { accessors = [], buffers = [] } = json as ModelDocument
    const { cache } = this.parser as unknown as { readonly cache: LoaderCache }
    const file = await fetchFile(LoaderUtils.resolveURL(buffers[this.file].uri!, options.path))
    cache.add(`buffer:${this.file}`, file.arrayBuffer())
    const come = new Map<Offsets, Offsets>()
    for (const [index, view] of this.views) {
      if (come.size % AT_ONCE === 0) await pause()
      const none = await this.read(index)
      accessors[index].bufferView = view
      cache.remove(`accessor:${index}`)
      come.set(none, await this.read(index))
    }
    this.views.clear()
    cache.remove(`buffer:${this.file}`)
    for (const { morphAttributes } of geometriesOf(model)) {
      await pause()
      // A new list tells whoever has measured the old one.
      for (const name of ['position', 'normal'] as const)
        morphAttributes[name] &&= morphAttributes[name].map((offsets) => come.get(offsets) ?? offsets)
    }
  }

  private read(accessor: number): Promise<Offsets> {
    return this.parser.getDependency('accessor', accessor)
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
