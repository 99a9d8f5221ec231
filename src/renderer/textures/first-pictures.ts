import { type TextureVariant, variantFor } from './texture-level'

/** What of a model's document is read here. */
interface ModelDocument {
  readonly meshes?: readonly {
    readonly primitives: readonly { readonly material?: number }[]
    readonly extras?: { readonly pellitonDeferred?: boolean }
  }[]
  readonly materials?: readonly object[]
  readonly textures?: readonly {
    readonly source?: number
    readonly extensions?: { readonly KHR_texture_basisu?: { readonly source: number } }
  }[]
  readonly images?: readonly { readonly extras?: { readonly pellitonVariants?: readonly TextureVariant[] } }[]
}

/** The pictures, of those that lie there in several sizes, on what comes with the model itself: at this level. */
export function firstPictures(document: ModelDocument, level: number): string[] {
  const { meshes = [], materials = [], textures = [], images = [] } = document
  const first = meshes.filter(({ extras }) => !extras?.pellitonDeferred)
  const worn = new Set(first.flatMap(({ primitives }) => primitives.map(({ material = -1 }) => material)))
  // A material names its textures in many places, all of them alike.
  const drawn = JSON.stringify(materials.filter((_, at) => worn.has(at))).matchAll(/(?<="index":)\d+/g)
  const shown = new Set(
    [...drawn].map(([index]) => {
      const { source, extensions } = textures[Number(index)]
      return extensions?.KHR_texture_basisu?.source ?? source
    }),
  )
  return images.flatMap(({ extras }, at) => {
    const rising = [...(extras?.pellitonVariants ?? [])].sort((a, b) => a.size - b.size)
    return shown.has(at) && rising.length > 0 ? variantFor(rising, level).uri : []
  })
}
