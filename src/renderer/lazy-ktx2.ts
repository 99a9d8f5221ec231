import { type CompressedTexture, Loader, type WebGLRenderer } from 'three'
import type { KTX2Loader } from 'three/addons/loaders/KTX2Loader.js'
import { createKtx2Loader } from './ktx2'

/** Fetches the texture decoder only when a model really brings a compressed texture. */
class LazyKtx2Loader extends Loader<CompressedTexture> {
  private decoder: Promise<KTX2Loader> | null = null

  constructor(private readonly renderer: WebGLRenderer) {
    super()
  }

  override load(
    url: string,
    onLoad: (texture: CompressedTexture) => void,
    onProgress?: (event: ProgressEvent) => void,
    onError?: (error: unknown) => void,
  ): void {
    this.decoder ??= createKtx2Loader(this.renderer)
    this.decoder
      .then((decoder) => decoder.load(url, onLoad, onProgress, onError))
      .catch((error) => onError?.(error))
  }
}

/** For the model loader, which only ever calls `load`. */
export const lazyKtx2 = (renderer: WebGLRenderer): KTX2Loader =>
  new LazyKtx2Loader(renderer) as unknown as KTX2Loader
