import {
  CompressedCubeTexture,
  type CompressedPixelFormat,
  type CompressedTextureMipmap,
  HalfFloatType,
  RGBAFormat,
} from 'three'

/** Edges of the cubes' faces in texels: from what a mirror shows to what chalk does. */
export const CUBE_SIZES = Object.freeze([64, 32, 16, 8])
const VALUES = CUBE_SIZES.reduce((sum, size) => sum + 6 * 4 * size ** 2, 0)

/** Light comes in steps, of which so many double it, and a byte counts them: other light packs to three times the size. */
const STEPS = 24
const DARKEST = 1 / 16

export const lightOf = (steps: number): number => DARKEST * 2 ** (steps / STEPS)
export const stepsOf = (light: number): number =>
  Math.min(255, Math.max(0, Math.round(STEPS * Math.log2(light / DARKEST))))

/**
 * Surroundings as surfaces of every roughness mirror them, ready-made: drawn from their picture on the page, they take
 * up to a tenth of the time until her first picture.
 * @param light By `maker/light/mirrored.ts`: half floats, four a texel, cube after cube and face after face.
 */
export function mirroredLight(light: Uint16Array): CompressedCubeTexture {
  if (light.length !== VALUES) throw new Error('Invalid surroundings.')
  const [width] = CUBE_SIZES
  const faces = Array.from({ length: 6 }, () => ({
    width,
    height: width,
    mipmaps: [] as CompressedTextureMipmap[],
  }))
  let at = 0
  for (const size of CUBE_SIZES)
    for (const { mipmaps } of faces) {
      const end = at + 4 * size ** 2
      mipmaps.push({ data: light.subarray(at, end), width: size, height: size })
      at = end
    }
  // Nothing in it is compressed, but the library takes no other cube with levels of its own.
  const texture = new CompressedCubeTexture(
    faces,
    RGBAFormat as unknown as CompressedPixelFormat,
    HalfFloatType,
  )
  texture.isPMREMTexture = true
  texture.needsUpdate = true
  return texture
}
