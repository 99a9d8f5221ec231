import {
  CompressedCubeTexture,
  type CompressedPixelFormat,
  type CompressedTextureMipmap,
  DataUtils,
  HalfFloatType,
  RGBAFormat,
} from 'three'

/** Edges of the cubes' faces in texels: from what a mirror shows to what chalk does. */
export const CUBE_SIZES = Object.freeze([64, 32, 16, 8])
const TEXELS = CUBE_SIZES.reduce((sum, size) => sum + 6 * size ** 2, 0)

/** A byte is a brightness: so many steps double it. */
const STEPS = 24
const DARKEST = 1 / 16

export const byteOf = (light: number): number =>
  Math.min(255, Math.max(0, Math.round(STEPS * Math.log2(light / DARKEST))))

/**
 * Surroundings as surfaces of every roughness mirror them, ready-made: drawn from their picture on the page, they take
 * up to a tenth of the time until her first picture.
 * @param file By `maker/light/mirrored.ts`: red, green and blue one after the other, or grey alone; of each all cubes,
 * face by face.
 */
export function mirroredLight(file: Uint8Array): CompressedCubeTexture {
  if (file.length !== TEXELS && file.length !== 3 * TEXELS) throw new Error('Invalid surroundings.')
  const half = Uint16Array.from({ length: 256 }, (_, byte) =>
    DataUtils.toHalfFloat(DARKEST * 2 ** (byte / STEPS)),
  )
  const colours = [0, 1, 2].map((colour) => (colour * TEXELS) % file.length)
  const opaque = DataUtils.toHalfFloat(1)
  const [width] = CUBE_SIZES
  const faces = Array.from({ length: 6 }, () => ({
    width,
    height: width,
    mipmaps: [] as CompressedTextureMipmap[],
  }))
  let at = 0
  for (const size of CUBE_SIZES)
    for (const { mipmaps } of faces) {
      const data = new Uint16Array(4 * size ** 2)
      for (let texel = 0; texel < data.length; texel += 4, at++) {
        for (let k = 0; k < 3; k++) data[texel + k] = half[file[colours[k] + at]]
        data[texel + 3] = opaque
      }
      mipmaps.push({ data, width: size, height: size })
    }
  // Nothing in it is compressed, but the library takes no other cube with levels of its own.
  const light = new CompressedCubeTexture(
    faces,
    RGBAFormat as unknown as CompressedPixelFormat,
    HalfFloatType,
  )
  light.isPMREMTexture = true
  light.needsUpdate = true
  return light
}
