import { NoColorSpace, Texture } from 'three'
import { freeTexture } from '../renderer/textures/free-texture'

const LARGEST = 2048 // pixels a side

/** A pack's measurements of her skin; each may be missing. */
export interface SkinMaps {
  /** Where little light gets to. */
  readonly skinAO?: Texture
  /** How far light spreads under the surface, in red. */
  readonly skinScatter?: Texture
}

/** Reads the pictures that a pack names. Either all of them come or none is kept. */
export async function loadSkinMaps(
  { skinAO, skinScatter }: { readonly skinAO?: string; readonly skinScatter?: string },
  read: (file: string) => Promise<ArrayBuffer>,
): Promise<SkinMaps> {
  const maps: { -readonly [Name in keyof SkinMaps]: SkinMaps[Name] } = {}
  try {
    if (skinAO) maps.skinAO = await loadMap(await read(skinAO))
    if (skinScatter) maps.skinScatter = await loadMap(await read(skinScatter))
    return maps
  } catch (error) {
    freeSkinMaps(maps)
    throw error
  }
}

export function freeSkinMaps(maps: SkinMaps): void {
  for (const map of Object.values(maps)) freeTexture(map)
}

async function loadMap(bytes: ArrayBuffer): Promise<Texture> {
  const picture = await createImageBitmap(new Blob([bytes]), {
    premultiplyAlpha: 'none',
    colorSpaceConversion: 'none',
  })
  if (Math.max(picture.width, picture.height) > LARGEST) {
    picture.close()
    throw new Error('Portrait map is too large.')
  }
  const map = new Texture(picture)
  map.colorSpace = NoColorSpace
  map.flipY = false
  map.needsUpdate = true
  return map
}
