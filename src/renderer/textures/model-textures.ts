import { CompressedTexture, Loader, LoaderUtils, Texture, type WebGLRenderer } from 'three'
import type { GLTFLoaderPlugin, GLTFParser } from 'three/addons/loaders/GLTFLoader.js'
import { materialsOf } from '../../skin/materials-of'
import type { Avatar3D } from '../avatar3d'
import { fetchFile } from '../model-files'
import { freeTexture } from './free-texture'
import { readPicture } from './read-picture'
import { showPixels } from './show-pixels'
import { prepareKTX2 } from './texture-decoder'

/** What of a model's document is read here. */
interface ModelDocument {
  readonly images?: readonly { readonly uri?: string; readonly extras?: { readonly avatarPlain?: string } }[]
}

interface ModelPicture {
  /** What all copies of its texture have in common, until they show other pixels. */
  source: Texture['source']
  /** Of the compressed file. */
  readonly address: string
  /** Null when it can't be had. */
  pixels: Promise<Texture | null>
}

/**
 * Loads the compressed pictures of a model that has each in one size only. The model's loader is given textures without
 * pixels at once: it would wait for them, and nothing of her be built while her coat is on the line and decoded. Where the
 * model names a plain picture beside a compressed one, she comes in that: it has a third of the bytes, and waits for no
 * decoder.
 */
export class ModelTextures extends Loader<CompressedTexture> {
  private readonly pictures: ModelPicture[] = []
  /** Addresses of plain pictures, by that of the compressed one. */
  private readonly plain = new Map<string, string>()

  constructor(private readonly renderer: WebGLRenderer) {
    super()
  }

  /** For the model's loader, before it loads anything. */
  plugin({ json, options }: GLTFParser): GLTFLoaderPlugin {
    const addressOf = (uri: string) => LoaderUtils.resolveURL(uri, options.path)
    for (const { uri, extras } of (json as ModelDocument).images ?? [])
      if (uri && extras?.avatarPlain) this.plain.set(addressOf(uri), addressOf(extras.avatarPlain))
    return { name: 'MODEL_TEXTURES' }
  }

  override load(address: string, onLoad: (texture: CompressedTexture) => void): void {
    const texture = new CompressedTexture([], 1, 1)
    const first = this.plain.get(address)
    // The decoder comes along with what needs it.
    if (!first) prepareKTX2(this.renderer)
    this.pictures.push({ address, source: texture.source, pixels: this.bring(first ?? address) })
    onLoad(texture)
  }

  /** Gives the textures of the model their pixels. Settles when all are there; what can't be had is left out of its material. */
  async finish(avatar: Avatar3D): Promise<void> {
    for (const picture of this.pictures) show(avatar, picture, await picture.pixels)
  }

  /** Puts the compressed pictures in the place of the plain ones, which take eight times the room on the graphics card. */
  async pack(avatar: Avatar3D): Promise<void> {
    for (const picture of this.pictures) {
      if (!this.plain.has(picture.address)) continue
      const [before, packed] = [await picture.pixels, await this.bring(picture.address)]
      if (!before || !packed) continue
      picture.pixels = Promise.resolve(packed)
      show(avatar, picture, packed)
      freeTexture(before)
    }
  }

  private async bring(address: string): Promise<Texture | null> {
    try {
      const file = await fetchFile(address)
      return await readPicture(this.renderer, address, await file.arrayBuffer())
    } catch {
      return null
    }
  }
}

function show(avatar: Avatar3D, picture: ModelPicture, pixels: Texture | null): void {
  if (avatar.disposed) {
    if (pixels) freeTexture(pixels)
    return
  }
  const { source } = picture
  avatar.model!.traverse((node) => {
    for (const material of materialsOf(node)) {
      for (const [slot, value] of Object.entries(material)) {
        if (!(value instanceof Texture) || value.source !== source) continue
        if (pixels) showPixels(value, pixels)
        else Object.assign(material, { [slot]: null, needsUpdate: true })
      }
    }
  })
  if (pixels) picture.source = pixels.source
}
