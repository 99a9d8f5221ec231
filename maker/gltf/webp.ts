import sharp from 'sharp'
import type { Picture } from './png'

/** Of a hundred, for its colours and for what shows through: what is as restless as fur needs no more. */
const QUALITY = { quality: 70, alphaQuality: 60 }

/** A picture with an alpha channel in the fewest bytes that every browser reads by itself. */
export async function webp({ width, height, pixels }: Picture): Promise<Uint8Array> {
  const picture = sharp(pixels, { raw: { width, height, channels: 4 } })
  return picture.webp({ ...QUALITY, effort: 6 }).toBuffer()
}
