import type { Texture } from 'three'

/** Frees a texture with its picture, which the browser would keep for long. */
export function freeTexture(texture: Texture): void {
  const picture: unknown = texture.image
  if (picture instanceof ImageBitmap) picture.close()
  texture.dispose()
}
