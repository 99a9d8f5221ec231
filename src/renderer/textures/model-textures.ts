import { CompressedTexture, Loader, Texture, type WebGLRenderer } from 'three'
import { materialsOf } from '../../skin/materials-of'
import type { Avatar3D } from '../avatar3d'
import { fetchFile } from '../model-files'
import { freeTexture } from './free-texture'
import { showPixels } from './show-pixels'
import { transcodeKTX2 } from './texture-decoder'

/**
 * Loads the compressed pictures of a model that has each in one size only. The model's loader is given textures without
 * pixels at once: it would wait for them, and nothing of her be built while her coat is on the line and decoded.
 */
export class ModelTextures extends Loader<CompressedTexture> {
  /** By what all copies of a texture have in common. */
  private readonly coming = new Map<Texture['source'], Promise<CompressedTexture | null>>()

  constructor(private readonly renderer: WebGLRenderer) {
    super()
  }

  override load(address: string, onLoad: (texture: CompressedTexture) => void): void {
    const texture = new CompressedTexture([], 1, 1)
    this.coming.set(texture.source, this.bring(address))
    onLoad(texture)
  }

  /** Gives the textures of the model their pixels. Settles when all are there; what can't be had is left out of its material. */
  async finish(avatar: Avatar3D): Promise<void> {
    for (const [none, coming] of this.coming) {
      const pixels = await coming
      if (avatar.disposed) {
        if (pixels) freeTexture(pixels)
        continue
      }
      avatar.model!.traverse((node) => {
        for (const material of materialsOf(node)) {
          for (const [slot, value] of Object.entries(material)) {
            if (!(value instanceof Texture) || value.source !== none) continue
            if (pixels) showPixels(value, pixels)
            else Object.assign(material, { [slot]: null, needsUpdate: true })
          }
        }
      })
    }
  }

  private async bring(address: string): Promise<CompressedTexture | null> {
    try {
      const file = await fetchFile(address)
      return await transcodeKTX2(this.renderer, await file.arrayBuffer())
    } catch {
      return null
    }
  }
}
