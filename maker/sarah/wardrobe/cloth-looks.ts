import type { Look, TextureFile, TextureSize } from '../../gltf/model'
import { linear, png, srgb } from '../../gltf/png'
import { specular } from '../looks'
import { type Fabric, fileOf, plainOf, RELIEF_SIZE, reliefOf, SIZES } from './cloths'

/** A picture that the page loads in the size it needs. */
function streamed({ file, type }: Fabric): TextureFile {
  const sizes = SIZES.map((size): TextureSize => ({ size, uri: fileOf(file, size, type) }))
  return sized(type === 'image/ktx2' ? [withPlain(sizes[0]!), ...sizes.slice(1)] : sizes)
}

/** In a single size, and yet only for who wears it. */
const reliefLook = (fabric: Fabric): TextureFile =>
  sized([withPlain({ size: fabric.reliefSize ?? RELIEF_SIZE, uri: reliefOf(fabric) })])

const withPlain = ({ size, uri }: TextureSize): TextureSize => ({ size, uri: plainOf(uri), compressed: uri })

const sized = (variants: readonly TextureSize[]): TextureFile => ({
  path: variants[0]!.uri,
  type: 'image/jpeg',
  variants,
})

/**
 * How much of the light soft cloth mirrors. It has no sheen on top: that is white whatever the cloth's colour, and lay
 * like a clouded pane on her lap and on the floor, which are seen along their surface.
 */
const SOFT = 0.14

/** Cloth whose colour is in its picture alone, so that another picture gives it another colour. */
export function fabricLook(name: string, fabric: Fabric): Look {
  return {
    name,
    picture: streamed(fabric),
    relief: fabric.relief ? reliefLook(fabric) : undefined,
    roughness: 0.88,
    bothSides: true,
    finish: specular(fabric.gloss ?? SOFT),
  }
}

/** Smooth stuff of one colour, which too lies in a picture of its own: in the model's file, for the smallest of requests. */
export function plainLook(name: string, hex: string, roughness: number): Look {
  const colour = [...srgb(hex).map((v) => Math.round(v * 255)), 255]
  const pixels = Uint8Array.from({ length: 64 }, (_, i) => colour[i % 4]!)
  const picture = Buffer.from(png({ width: 4, height: 4, pixels }, true)).toString('base64')
  const path = `data:image/png;base64,${picture}`
  return {
    name,
    // As one of its sizes it is unpacked only when it is worn.
    picture: { path, type: 'image/png', variants: [{ size: 4, uri: path }] },
    roughness,
    bothSides: true,
    finish: specular(0.45),
  }
}

/** For what is drawn once more only for a shadow that nobody would miss: under her, or on the cloth that it lies on. */
export const shadowless = (look: Look): Look => ({
  ...look,
  extras: { ...look.extras, avatarShadowless: true },
})

export const GOLD: Look = {
  name: 'Ac_Chain_M',
  colour: linear('#d9b56a'),
  roughness: 0.32,
  metalness: 0.85,
  extras: { avatarShadowless: true },
}
