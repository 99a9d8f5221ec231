import {
  DataTexture,
  EquirectangularReflectionMapping,
  HalfFloatType,
  LinearFilter,
  LinearSRGBColorSpace,
  PMREMGenerator,
  RGBAFormat,
  type WebGLCubeRenderTarget,
  type WebGLRenderer,
} from 'three'
import { type AppearancePack, readFile, type StudioEnvironment } from './appearance-packs'

const LARGEST = 1024 // px
const PIXEL = 8 // bytes: four half floats

/** The picture of a pack's surroundings. It stays in memory: a lost graphics context needs it again. */
export async function loadEnvironment(
  pack: AppearancePack,
  { file, width, height }: StudioEnvironment,
): Promise<DataTexture> {
  if (![width, height].every((side) => Number.isInteger(side) && side >= 1 && side <= LARGEST)) {
    throw new Error('Invalid studio environment.')
  }
  const bytes = await readFile(pack, file)
  if (bytes.byteLength !== width * height * PIXEL) throw new Error('Invalid environment pixels.')
  const picture = new DataTexture(new Uint16Array(bytes), width, height, RGBAFormat, HalfFloatType)
  picture.mapping = EquirectangularReflectionMapping
  picture.colorSpace = LinearSRGBColorSpace
  picture.minFilter = LinearFilter
  picture.magFilter = LinearFilter
  // The file's rows run from the top, the graphics card's from the bottom.
  picture.flipY = true
  picture.needsUpdate = true
  return picture
}

/**
 * Draws surroundings as light and reflections for every roughness, into a new target or anew into
 * the one they had. The caller owns it.
 */
export function reflect(
  renderer: WebGLRenderer,
  picture: DataTexture,
  target: WebGLCubeRenderTarget | null = null,
): WebGLCubeRenderTarget {
  const prefilter = new PMREMGenerator(renderer)
  try {
    return prefilter.fromEquirectangular(picture, target)
  } finally {
    // Only what the graphics card holds of it.
    picture.dispose()
    prefilter.dispose()
  }
}
