import type { Texture } from 'three'

/** What the rendering library sets a program's samplers by. */
interface LibraryTextures {
  /** The next free unit of this draw. */
  allocateTextureUnit(): number
}

interface Places extends LibraryTextures {
  /** @param last Where the sampler found its texture in the last draw. */
  allocateTextureUnit(texture?: Texture | null, last?: number): number
}

/**
 * Units that stay with the library: for what goes with a mesh and not with its material, such as her bones and shapes.
 * The library counts those from 0 for each mesh.
 */
const MESH_UNITS = 8

const kept = new WeakMap<LibraryTextures, { readonly places: Places; begin(): void }>()

/**
 * Stands in for the library's textures while it sets a material's samplers, and gives each texture a unit of its own
 * on the graphics card. The library counts anew for every mesh, so that nearly all textures lay elsewhere in the next
 * one and were bound again: half of all that a picture told the graphics card.
 */
export function texturePlaces(textures: LibraryTextures, gl: WebGL2RenderingContext): LibraryTextures {
  let own = kept.get(textures)
  if (!own) {
    own = makePlaces(textures, gl.getParameter(gl.MAX_COMBINED_TEXTURE_IMAGE_UNITS) - MESH_UNITS)
    kept.set(textures, own)
  }
  own.begin()
  return own.places
}

function makePlaces(textures: LibraryTextures, count: number) {
  /** Texture ids by place. Samplers without a texture have ids below 0, in their material's order. */
  const holds: number[] = []
  /** The material that last asked for what a place holds, by its number. */
  const usedBy: number[] = []
  let material = 0
  let nameless = 0

  /** The place whose texture hasn't been needed for longest. Those of this material are the newest. */
  const free = (): number => {
    if (holds.length < count) return holds.length
    let oldest = 0
    for (let at = 1; at < count; at++) if (usedBy[at] < usedBy[oldest]) oldest = at
    return oldest
  }
  const find = (id: number): number => {
    const at = holds.indexOf(id)
    return at < 0 ? free() : at
  }

  const allocateTextureUnit: Places['allocateTextureUnit'] = (texture, last = MESH_UNITS) => {
    const id = texture ? texture.id : --nameless
    const before = last - MESH_UNITS
    const at = holds[before] === id ? before : find(id)
    holds[at] = id
    usedBy[at] = material
    return MESH_UNITS + at
  }
  const begin = () => {
    material++
    nameless = 0
  }
  return { places: { ...textures, allocateTextureUnit }, begin }
}
