import { Texture, type WebGLRenderer } from 'three'
import { isKTX2, transcodeKTX2 } from './texture-decoder'

/** Colours and numbers as they lie in the file. */
export const AS_STORED = Object.freeze({
  premultiplyAlpha: 'none',
  colorSpaceConversion: 'none',
  imageOrientation: 'none',
} satisfies ImageBitmapOptions)

/**
 * A picture's file as a texture: a KTX2 one still compressed, any other in plain pixels. The caller owns it.
 * @param name The file's, by which its kind is known.
 */
export const readPicture = async (
  renderer: WebGLRenderer,
  name: string,
  file: ArrayBuffer,
): Promise<Texture> =>
  isKTX2(name)
    ? transcodeKTX2(renderer, file)
    : new Texture(await createImageBitmap(new Blob([file]), AS_STORED))
