import { CompressedTexture, Loader, LoaderUtils, Texture, type WebGLRenderer } from 'three'
import type { GLTFLoaderPlugin, GLTFParser } from 'three/addons/loaders/GLTFLoader.js'
import { materialsOf } from '../../skin/materials-of'
import type { Avatar3D } from '../avatar3d'
import { fetchReadable } from '../model-files'
import { Unanswered } from '../patience'
import { freeTexture } from './free-texture'
import { readPicture } from './read-picture'
import { showPixels } from './show-pixels'
import { prepareKTX2 } from './texture-decoder'

/** What of a model's document is read here. */
interface ModelDocument {
  readonly images?: readonly { readonly uri?: string; readonly extras?: { readonly avatarPlain?: string } }[]
}

interface ModelPicture {
  /** What all its textures show now, and nothing else does. */
  image: unknown
  /** The same picture, the first one that can be had is taken. */
  readonly files: readonly string[]
  /** Null when it can't be had. */
  pixels: Promise<Texture | null>
}

/** Stand for a picture that isn't there, by where it lies: a brown coat and eyes look alive, white ones don't. */
const SPARES = new Map([
  ['map', [112, 74, 50, 255]],
  ['normalMap', [128, 128, 255, 255]],
])
const NO_PICTURE = [255, 255, 255, 255]

/**
 * Loads the compressed pictures of a model that has each in one size only. The model's loader is given textures without
 * pixels at once: it would wait for them, and nothing of her be built while her coat is on the line and decoded. Where the
 * model names a plain picture beside a compressed one, she comes in that: it has a third of the bytes, and waits for no
 * decoder. What can't be had comes later.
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
    if (!first) void prepareKTX2(this.renderer)
    const files = first ? [first, address] : [address]
    this.pictures.push({ files, image: texture.image, pixels: this.bring(files) })
    onLoad(texture)
  }

  /** What the model's loader takes for a picture of its own that it couldn't have. */
  async spare(address: string): Promise<ImageBitmap> {
    const image = await oneColour(NO_PICTURE)
    this.pictures.push({ files: [address], image, pixels: Promise.resolve(null) })
    return image
  }

  /** Gives the textures of the model their pixels. Settles when all are there, or known to come later. */
  async finish(avatar: Avatar3D): Promise<void> {
    for (const picture of this.pictures) {
      const pixels = await picture.pixels
      await show(avatar, picture, pixels)
      if (!pixels) avatar.missing.push(() => this.bringLate(avatar, picture))
    }
  }

  /** Puts the compressed pictures in the place of the plain ones, which take eight times the room on the graphics card. */
  async pack(avatar: Avatar3D): Promise<void> {
    for (const picture of this.pictures) {
      const [, compressed] = picture.files
      const before = await picture.pixels
      if (!compressed || !before || 'isCompressedTexture' in before) continue
      const packed = await this.bring([compressed])
      if (!packed) continue
      picture.pixels = Promise.resolve(packed)
      await show(avatar, picture, packed)
      freeTexture(before)
    }
  }

  private async bringLate(avatar: Avatar3D, picture: ModelPicture): Promise<void> {
    const pixels = await this.bring(picture.files)
    if (!pixels) throw new Unanswered('A picture of hers is still missing.')
    picture.pixels = Promise.resolve(pixels)
    await show(avatar, picture, pixels)
  }

  private async bring(files: readonly string[]): Promise<Texture | null> {
    for (const address of files) {
      const read = async (file: Response) => readPicture(this.renderer, address, await file.arrayBuffer())
      const pixels = await fetchReadable(address, read).catch(() => null)
      if (pixels) return pixels
    }
    return null
  }
}

async function show(avatar: Avatar3D, picture: ModelPicture, pixels: Texture | null): Promise<void> {
  const places = avatar.disposed ? [] : placesOf(avatar, picture)
  const shown = pixels ?? new Texture(await oneColour(SPARES.get(places[0]?.slot) ?? NO_PICTURE))
  if (avatar.disposed) freeTexture(shown)
  else {
    for (const { texture } of places) showPixels(texture, shown)
    picture.image = shown.image
  }
}

function placesOf({ model }: Avatar3D, { image }: ModelPicture): { slot: string; texture: Texture }[] {
  const places: { slot: string; texture: Texture }[] = []
  model!.traverse((node) => {
    for (const [slot, value] of materialsOf(node).flatMap(Object.entries))
      if (value instanceof Texture && value.image === image) places.push({ slot, texture: value })
  })
  return places
}

const oneColour = (pixel: readonly number[]): Promise<ImageBitmap> =>
  createImageBitmap(new ImageData(Uint8ClampedArray.from(pixel), 1, 1))
