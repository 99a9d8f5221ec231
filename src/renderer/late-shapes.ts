import {
  BufferAttribute,
  type BufferGeometry,
  type InterleavedBufferAttribute,
  LoaderUtils,
  type Mesh,
  type Object3D,
} from 'three'
import type { GLTFParser } from 'three/addons/loaders/GLTFLoader.js'
import { fetchBuffer } from './model-files'

/** What of a model's document is read here. */
interface ModelDocument {
  readonly accessors?: readonly { readonly bufferView?: number; readonly count: number }[]
  readonly bufferViews?: readonly {
    readonly buffer: number
    readonly extensions?: { readonly EXT_meshopt_compression?: { readonly buffer: number } }
  }[]
  readonly buffers?: readonly {
    readonly uri?: string
    readonly byteLength?: number
    readonly extras?: { avatarLateShapes?: number | boolean }
  }[]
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

/** Lets the page do something else: between two shapes that are unpacked, and between two meshes that put theirs on. */
interface Pauses {
  unpacked(): Promise<void>
  worn(): Promise<void>
}

/** A file of shapes: its number in the document, and those of all offsets in it. */
interface ShapeFile {
  readonly buffer: number
  readonly offsets: ReadonlySet<number>
}

/**
 * The shapes of a model that she does nothing with until somebody talks to her, half of its bytes. They lie in files of
 * their own, of which the model says in which turn they come. Until then they are there, and move nothing.
 */
export class LateShapes {
  /** Those that are still to come, the next one first. */
  private readonly files: ShapeFile[]
  private readonly read: LoaderInternals['loadAccessor']

  /** Those that were to come with the model and couldn't be had. */
  private readonly lost = new Set<ShapeFile>()

  /**
   * For a loader that hasn't read anything yet.
   * @param withModel Her first picture shows some of them: they come with the model, as far as they can be had.
   */
  constructor(
    private readonly parser: GLTFParser,
    private readonly withModel = false,
  ) {
    const { accessors = [], bufferViews = [], buffers = [], meshes = [] } = parser.json as ModelDocument
    const bufferOf = (offsets: number) => {
      const { buffer, extensions } = bufferViews[accessors[offsets].bufferView ?? -1] ?? {}
      return extensions?.EXT_meshopt_compression?.buffer ?? buffer
    }
    const shapes = meshes.flatMap(({ primitives }) =>
      primitives.flatMap(({ targets = [] }) => targets.flatMap((target) => Object.values(target))),
    )
    const turnOf = (buffer: number) => Number(buffers[buffer].extras?.avatarLateShapes ?? 0)
    this.files = [...buffers.keys()]
      .filter((buffer) => turnOf(buffer) > 0)
      .sort((a, b) => turnOf(a) - turnOf(b))
      .map((buffer) => ({ buffer, offsets: new Set(shapes.filter((index) => bufferOf(index) === buffer)) }))
      // Other tools write the model anew with all of it in one file, and its body can't wait.
      .filter(({ offsets }) => offsets.size > 0)
    const loader = parser as unknown as LoaderInternals
    this.read = loader.loadAccessor.bind(parser)
    const zeros = new Map<number, Float32Array>()
    loader.loadAccessor = async (index) => {
      const file = this.files.find(({ offsets }) => offsets.has(index))
      if (!file) return this.read(index)
      if (withModel && !this.lost.has(file)) {
        const offsets = await this.read(index).catch(() => null)
        if (offsets) return offsets
        this.lost.add(file)
      }
      const { count } = accessors[index]
      const none = zeros.get(count) ?? new Float32Array(3 * count)
      zeros.set(count, none)
      return new BufferAttribute(none, 3)
    }
  }

  /**
   * Fetches the shapes file by file, and gives them to the model's meshes. Fails when one can't be had, and may then be
   * asked again.
   */
  async bring(model: Object3D, pauses: Pauses): Promise<void> {
    if (this.withModel) this.files.splice(0, this.files.length, ...this.lost)
    // The next one is on its way while the first is unpacked.
    const coming = this.files.map(({ buffer }) => this.fetch(buffer))
    for (const file of coming) {
      // Whoever waits for it hears.
      file.catch(() => {})
    }
    for (const file of coming) {
      const [shapes] = this.files
      await this.unpack(shapes, await file, model, pauses)
      this.files.shift()
      this.lost.delete(shapes)
    }
  }

  private async fetch(buffer: number): Promise<ArrayBuffer> {
    const { json, options } = this.parser
    const { uri = '', byteLength } = (json as ModelDocument).buffers![buffer]
    return fetchBuffer(LoaderUtils.resolveURL(uri, options.path), byteLength)
  }

  private async unpack(
    { buffer, offsets }: ShapeFile,
    file: ArrayBuffer,
    model: Object3D,
    pauses: Pauses,
  ): Promise<void> {
    const { cache } = this.parser as unknown as LoaderInternals
    cache.add(`buffer:${buffer}`, Promise.resolve(file))
    const { accessors = [] } = this.parser.json as ModelDocument
    // The loader remembers what it failed to read.
    for (const view of new Set([...offsets].map((index) => accessors[index].bufferView)))
      cache.remove(`bufferView:${view}`)
    const come = new Map<Offsets, Offsets>()
    for (const index of offsets) {
      await pauses.unpacked()
      come.set(await this.parser.getDependency('accessor', index), await this.read(index))
    }
    cache.remove(`buffer:${buffer}`)
    for (const { morphAttributes } of geometriesOf(model)) {
      if (!morphAttributes.position?.some((offsets) => come.has(offsets))) continue
      await pauses.worn()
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
