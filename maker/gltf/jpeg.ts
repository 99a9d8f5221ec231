import sharp from 'sharp'
import type { Picture } from './png'

/** Of a hundred. Below it the shadows of folds break into squares; above it a file grows fast, and nobody sees why. */
const QUALITY = 90
/** Of a picture all in small pieces, which hide such squares. */
export const BUSY = 70

/** An opaque picture in the fewest bytes that every browser reads by itself: a sixth of a PNG's where it is soft. */
export async function jpeg({ width, height, pixels }: Picture, quality = QUALITY): Promise<Uint8Array> {
  const picture = sharp(pixels, { raw: { width, height, channels: 4 } }).removeAlpha()
  return picture.jpeg({ quality, chromaSubsampling: '4:4:4', mozjpeg: true }).toBuffer()
}
