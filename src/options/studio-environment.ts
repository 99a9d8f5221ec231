import {
  type CompressedCubeTexture,
  DataTexture,
  EquirectangularReflectionMapping,
  HalfFloatType,
  LinearFilter,
  LinearSRGBColorSpace,
  PMREMGenerator,
  RGBAFormat,
  type Texture,
  WebGLCubeRenderTarget,
  type WebGLRenderer,
} from 'three'
import { mirroredLight } from '../renderer/view/mirrored-light'
import { type AppearancePack, readFile, type StudioEnvironment } from './appearance-packs'

const LARGEST = 1024 // px
const PIXEL = 8 // bytes: four half floats

/** A picture of what is all around, or what surfaces of every roughness mirror of it. */
export type Surroundings = DataTexture | CompressedCubeTexture

/** The light and reflections of surroundings, on the graphics card. */
export interface Reflections {
  readonly texture: Texture
  dispose(): void
}

/** A pack's surroundings. They stay in memory: a lost graphics context needs them again. */
export async function loadEnvironment(
  pack: AppearancePack,
  { file, width, height, mirrored }: StudioEnvironment,
): Promise<Surroundings> {
  if (mirrored) return mirroredLight(new Uint16Array(await readFile(pack, mirrored)))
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
  surroundings: Surroundings,
  target: Reflections | null = null,
): Reflections {
  if (surroundings.isPMREMTexture) return { texture: surroundings, dispose: () => surroundings.dispose() }
  const prefilter = new PMREMGenerator(renderer)
  try {
    return prefilter.fromEquirectangular(
      surroundings,
      target instanceof WebGLCubeRenderTarget ? target : null,
    )
  } finally {
    // Only what the graphics card holds of it.
    surroundings.dispose()
    prefilter.dispose()
  }
}
