/*
 * Checks with a small hand-made document which picture files are fetched first.
 */
import { expect, it } from 'vitest'
import { firstPictures } from './first-pictures'

it('names what she arrives in at its size, and nothing that only other clothes show', () => {
  const sizes = (name: string) => ({
    extras: { pellitonVariants: [1024, 512].map((size) => ({ size, uri: `${name}-${size}.ktx2` })) },
  })
  const materials = [0, 1].map((index) => ({ pbrMetallicRoughness: { baseColorTexture: { index } } }))
  const document = {
    images: [{}, sizes('denim'), sizes('wool')],
    textures: [{ source: 2 }, { extensions: { KHR_texture_basisu: { source: 1 } } }],
    materials,
    meshes: [
      { primitives: [{ material: 0 }], extras: { pellitonDeferred: true } },
      { primitives: [{ material: 1 }, {}] },
    ],
  }
  // The mesh that isn't deferred has material 1, whose texture 1 names image 1, the denim. Of 1024
  // and 512, only 512 fits under 800.
  expect(firstPictures(document, 800)).toEqual(['denim-512.ktx2'])
})
