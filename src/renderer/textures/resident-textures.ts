import {
  ClampToEdgeWrapping,
  LinearFilter,
  LinearMipmapLinearFilter,
  LinearMipmapNearestFilter,
  type MagnificationTextureFilter,
  type MinificationTextureFilter,
  MirroredRepeatWrapping,
  NearestFilter,
  NearestMipmapLinearFilter,
  NearestMipmapNearestFilter,
  RepeatWrapping,
  Texture,
  TextureSource,
  type WebGLRenderer,
  type Wrapping,
} from 'three'
import type { GLTFParser } from 'three/addons/loaders/GLTFLoader.js'
import { fetchReadable } from '../model-files'
import { firstPictures } from './first-pictures'
import { freeTexture } from './free-texture'
import { readPicture } from './read-picture'
import { showPixels } from './show-pixels'
import { decodesKTX2, isKTX2, prepareKTX2 } from './texture-decoder'
import type { TextureVariant } from './texture-level'

/** One texture of the document whose pixels come and go. */
export interface TextureResidency {
  readonly index: number
  /** In rising order of size. */
  readonly variants: readonly TextureVariant[]
  /** Every texture object that shows it: the loader and others make copies. */
  readonly targets: Set<Texture>
  loaded: { readonly key: string; readonly pixels: Texture } | null
}

interface TextureDef {
  source?: number
  readonly sampler?: number
  extensions?: { KHR_texture_basisu?: { readonly source: number } }
}

interface ImageDef {
  readonly name?: string
  readonly extras?: { readonly pellitonVariants?: readonly TextureVariant[] }
}

const FILTERS = new Map<number, MinificationTextureFilter>([
  [9728, NearestFilter],
  [9729, LinearFilter],
  [9984, NearestMipmapNearestFilter],
  [9985, LinearMipmapNearestFilter],
  [9986, NearestMipmapLinearFilter],
  [9987, LinearMipmapLinearFilter],
])

const WRAPPINGS = new Map<number, Wrapping>([
  [33071, ClampToEdgeWrapping],
  [33648, MirroredRepeatWrapping],
  [10497, RepeatWrapping],
])

/** The textures of a model whose pictures lie there in several sizes. */
export class ResidentTextures {
  private readonly records = new Map<number, TextureResidency>()
  /** Pictures that were fetched before anybody needed them, by file. */
  private readonly ahead = new Map<string, Promise<Texture>>()
  private compressedFails = false
  private disposed = false

  constructor(
    private readonly parser: GLTFParser,
    private readonly renderer: WebGLRenderer,
  ) {
    const { textures = [], images = [] } = parser.json as { textures?: TextureDef[]; images?: ImageDef[] }
    textures.forEach((texture, index) => {
      const source = texture.extensions?.KHR_texture_basisu?.source ?? texture.source
      const variants = images[source ?? -1]?.extras?.pellitonVariants
      if (!variants?.length) return
      // The loader's own plugin for compressed textures is asked first and would load the picture.
      texture.source = source
      delete texture.extensions
      const rising = [...variants].sort((a, b) => a.size - b.size)
      this.records.set(index, { index, variants: rising, targets: new Set(), loaded: null })
    })
  }

  /** The texture object of a managed texture, still without pixels; null leaves it to the loader. */
  claim(index: number): Promise<Texture> | null {
    const record = this.records.get(index)
    if (!record) return null
    const { textures, images, samplers = [] } = this.parser.json
    const sampler = samplers[textures[index].sampler] ?? {}
    const texture = new Texture()
    texture.flipY = false
    texture.name = images[textures[index].source].name ?? ''
    texture.magFilter = (FILTERS.get(sampler.magFilter) ?? LinearFilter) as MagnificationTextureFilter
    texture.minFilter = FILTERS.get(sampler.minFilter) ?? LinearMipmapLinearFilter
    texture.wrapS = WRAPPINGS.get(sampler.wrapS) ?? RepeatWrapping
    texture.wrapT = WRAPPINGS.get(sampler.wrapT) ?? RepeatWrapping
    // Copies of the texture take this along.
    texture.userData.residentTexture = index
    record.targets.add(texture)
    return Promise.resolve(texture)
  }

  /** The record behind a value of a material, which from then on shows what the record holds. */
  recordOf(value: unknown): TextureResidency | undefined {
    if (!(value instanceof Texture)) return undefined
    const record = this.records.get(value.userData.residentTexture)
    record?.targets.add(value)
    return record
  }

  /** Whether any of them lies there as a compressed texture too. */
  get areCompressed(): boolean {
    return [...this.records.values()].some(({ variants }) => variants.some(({ compressed }) => compressed))
  }

  get installed(): number {
    return [...this.records.values()].filter(({ loaded }) => loaded).length
  }

  /** Fetches what she arrives in, before it is known what of it shows. */
  fetchAhead(level: number): void {
    for (const file of firstPictures(this.parser.json, level)) {
      const coming = this.fetch(file)
      // Whoever needs it hears what failed.
      coming.catch(() => {})
      this.ahead.set(file, coming)
    }
  }

  /** Frees what came and wasn't needed. */
  dropAhead(): void {
    for (const coming of this.ahead.values()) coming.then(freeTexture, () => {})
    this.ahead.clear()
  }

  /**
   * Puts one size of the picture on everything that shows it. What was there stays until then. When that size can't be
   * had, what is there stays, or another one comes; rejects when none does.
   * @param plain Not as a compressed texture where it lies there as both.
   * @returns Whether it shows as it was asked for.
   */
  async ensureTexture(record: TextureResidency, variant: TextureVariant, plain: boolean): Promise<boolean> {
    const [file] = this.filesOf(record, variant, plain)
    if (record.loaded?.key === file) return true
    try {
      this.show(record, file, await this.take(file))
      return true
    } catch (error) {
      if (file === variant.compressed) this.compressedFails = true
      // In the order that is best by now.
      for (const other of this.filesOf(record, variant, plain)) {
        if (record.loaded) return false
        if (other === file) continue
        await this.fetch(other).then(
          (pixels) => this.show(record, other, pixels),
          () => {},
        )
      }
      if (!record.loaded) throw new Error('Wardrobe texture could not be loaded.', { cause: error })
      return false
    }
  }

  /** All files of a picture: this size first, then the others from the smallest. Without a decoder, plain ones first. */
  private filesOf({ variants }: TextureResidency, wanted: TextureVariant, plain: boolean): string[] {
    const forms = ({ uri, compressed }: TextureVariant) =>
      compressed && !plain && !this.compressedFails ? [compressed, uri] : [uri, compressed ?? uri]
    const files = [...new Set([wanted, ...variants].flatMap(forms))]
    return decodesKTX2() ? files : files.sort((a, b) => Number(isKTX2(a)) - Number(isKTX2(b)))
  }

  private show(record: TextureResidency, file: string, pixels: Texture): void {
    if (this.disposed) {
      freeTexture(pixels)
      return
    }
    const before = record.loaded
    for (const target of record.targets) showPixels(target, pixels)
    record.loaded = { key: file, pixels }
    if (before) freeTexture(before.pixels)
  }

  releaseAllBut(needed: { has(record: TextureResidency): boolean }): void {
    for (const record of this.records.values()) if (!needed.has(record)) releaseTexture(record)
  }

  dispose(): void {
    this.disposed = true
    this.dropAhead()
    for (const record of this.records.values()) releaseTexture(record)
  }

  private take(file: string): Promise<Texture> {
    const coming = this.ahead.get(file)
    this.ahead.delete(file)
    return coming ?? this.fetch(file)
  }

  private async fetch(uri: string): Promise<Texture> {
    const folder = new URL(this.parser.options.path, document.baseURI)
    // The decoder comes along with what needs it.
    if (isKTX2(uri)) void prepareKTX2(this.renderer)
    return fetchReadable(new URL(uri, folder).href, async (file) =>
      readPicture(this.renderer, uri, await file.arrayBuffer()),
    )
  }
}

function releaseTexture(record: TextureResidency): void {
  if (!record.loaded) return
  for (const target of record.targets) {
    target.dispose()
    target.source = new TextureSource(null)
    target.mipmaps = []
  }
  freeTexture(record.loaded.pixels)
  record.loaded = null
}
