import {
  DataTexture,
  EquirectangularReflectionMapping,
  HalfFloatType,
  LinearFilter,
  LinearSRGBColorSpace,
  PMREMGenerator,
  RGBAFormat,
  type WebGLRenderer,
  type WebGLRenderTarget,
} from 'three'
import { type AppearancePack, readFile, type StudioEnvironment } from './appearance-packs'

const LARGEST = 1024 // px
const PIXEL = 8 // bytes: four half floats

/** A pack's surroundings as light and reflections, prepared for every roughness. The caller owns the target. */
export async function loadEnvironment(
  renderer: WebGLRenderer,
  pack: AppearancePack,
  { file, width, height }: StudioEnvironment,
): Promise<WebGLRenderTarget> {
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
  const prefilter = new PMREMGenerator(renderer)
  try {
    return prefilter.fromEquirectangular(picture)
  } finally {
    picture.dispose()
    prefilter.dispose()
  }
}
