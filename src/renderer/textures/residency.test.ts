import { BufferGeometry } from 'three'
import type { GLTFParser } from 'three/addons/loaders/GLTFLoader.js'
import { expect, it } from 'vitest'
import { forEachAsset } from './residency'
import { ResidentMeshes } from './resident-meshes'
import { textureLevel, variantFor } from './texture-level'

it.each([
  ['quality', 100, Number.POSITIVE_INFINITY],
  ['minimal', 3000, 512],
  ['eco', 900, 1024],
  ['eco', 800, 512],
  ['balanced', 400, 2048],
  ['balanced', 300, 1024],
] as const)('at %s and %d pixels wants textures of %d', (profile, pixels, level) => {
  expect(textureLevel(profile, pixels)).toBe(level)
})

it('never takes a picture above the level while there is a smaller one', () => {
  const sizes = (...sizes: number[]) => sizes.map((size) => ({ size, uri: `${size}.ktx2` }))
  expect(variantFor(sizes(512, 4096), 2048).size).toBe(512)
  expect(variantFor(sizes(4096), 2048).size).toBe(4096)
})

it('starts nothing more after a failure, and rejects once all that runs has ended', async () => {
  const started: number[] = []
  let endFirst = () => {}
  const first = new Promise<void>((resolve) => {
    endFirst = resolve
  })
  const visit = async (item: number) => {
    started.push(item)
    if (item === 2) throw new Error('second')
    await first
  }
  let isOver = false
  const all = forEachAsset([1, 2, 3, 4, 5], visit, 2).finally(() => {
    isOver = true
  })
  all.catch(() => {})
  await new Promise((resolve) => setTimeout(resolve))
  expect({ started, isOver }).toEqual({ started: [1, 2], isOver: false })
  endFirst()
  await expect(all).rejects.toThrow('second')
  expect(started).toEqual([1, 2])
})

it('holds the place of a garment with every attribute that its shading depends on', async () => {
  const primitives = [{ attributes: { POSITION: 0, NORMAL: 1, TANGENT: 2, COLOR_0: 3 } }]
  const parser = {
    json: {
      meshes: [{ primitives, extras: { pellitonDeferred: true } }],
      accessors: [{}, {}, {}, { type: 'VEC4' }],
    },
    loadGeometries: async () => [new BufferGeometry()],
  } as unknown as GLTFParser
  new ResidentMeshes(parser)
  const [place] = await parser.loadGeometries(primitives)
  const sizes = Object.entries(place!.attributes).map(([name, { itemSize }]) => [name, itemSize])
  expect(Object.fromEntries(sizes)).toMatchObject({ position: 3, normal: 3, tangent: 4, color: 4 })
})
