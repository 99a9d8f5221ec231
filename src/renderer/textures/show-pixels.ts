import type { CompressedTexture, Texture } from 'three'

/** Shows other pixels under the same texture object. */
export function showPixels(target: Texture, pixels: Texture): void {
  const compressed = (pixels as Partial<CompressedTexture>).isCompressedTexture === true
  // Storage on the graphics card can't change its size: without this the old picture stays.
  target.dispose()
  target.source = pixels.source
  target.mipmaps = pixels.mipmaps
  target.format = pixels.format
  target.type = pixels.type
  target.internalFormat = pixels.internalFormat
  target.generateMipmaps = !compressed
  Object.assign(target, { isCompressedTexture: compressed })
  target.needsUpdate = true
}
