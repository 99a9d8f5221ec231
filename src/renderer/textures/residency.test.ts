/*
 * Checks how textures and meshes are streamed: which size is chosen, how loads run side by side,
 * and what is asked for over the network. The later tests drive a whole AvatarResources through a
 * tiny model with one texture. They replace fetch and the browser's globals, and judge by the list
 * of addresses requested. The order there is that of the real program: plugin, then bind, then
 * update in every frame, with sharpen once she has been seen.
 */
import { BufferGeometry, Mesh, MeshBasicMaterial } from 'three'
import type { GLTFParser } from 'three/addons/loaders/GLTFLoader.js'
import { expect, it, vi } from 'vitest'
import type { Avatar3D } from '../avatar3d'
import { AvatarResources, forEachAsset } from './residency'
import { ResidentMeshes } from './resident-meshes'
import { type TextureVariant, textureLevel, variantFor } from './texture-level'

// Quality sets no bound of its own here; AvatarResources still caps the level by its two size
// limits.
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
  // With two at once, item 1 hangs until endFirst is called while item 2 fails immediately, so a
  // free runner meets a failure with three items left.
  const visit = async (item: number) => {
    started.push(item)
    if (item === 2) throw new Error('second')
    await first
  }
  let isOver = false
  const all = forEachAsset([1, 2, 3, 4, 5], visit, 2).finally(() => {
    isOver = true
  })
  // Should the promise reject too early, nobody would be listening yet. This keeps that from
  // counting as an unhandled rejection, and the check of isOver reports it instead.
  all.catch(() => {})
  // A timer fires only after all pending promise callbacks, so a third start would have happened
  // by now.
  await new Promise((resolve) => setTimeout(resolve))
  expect({ started, isOver }).toEqual({ started: [1, 2], isOver: false })
  endFirst()
  await expect(all).rejects.toThrow('second')
  expect(started).toEqual([1, 2])
})

it('holds the place of a garment with every attribute that its shading depends on', async () => {
  const primitives = [{ attributes: { POSITION: 0, NORMAL: 1, TANGENT: 2, COLOR_0: 3 } }]
  // COLOR_0 points at accessor 3, whose VEC4 is where the expected colour size of 4 comes from.
  const parser = {
    json: {
      meshes: [{ primitives, extras: { pellitonDeferred: true } }],
      accessors: [{}, {}, {}, { type: 'VEC4' }],
    },
    loadGeometries: async () => [new BufferGeometry()],
  } as unknown as GLTFParser
  // Constructed for its effect on the parser: the geometry that the parser gives by itself has no
  // attributes at all.
  new ResidentMeshes(parser)
  const [place] = await parser.loadGeometries(primitives)
  const sizes = Object.entries(place!.attributes).map(([name, { itemSize }]) => [name, itemSize])
  expect(Object.fromEntries(sizes)).toMatchObject({ position: 3, normal: 3, tangent: 4, color: 4 })
})

/** A model whose one texture lies there in these sizes. */
const parserOf = (pellitonVariants: readonly TextureVariant[]) =>
  ({
    json: {
      extras: { pellitonResources: { version: 1 } },
      meshes: [{ primitives: [{ material: 0 }] }],
      materials: [{ pbrMetallicRoughness: { baseColorTexture: { index: 0 } } }],
      textures: [{ source: 0 }],
      images: [{ extras: { pellitonVariants } }],
    },
    options: { path: '' },
    associations: new Map(),
    loadGeometries: () => {},
  }) as unknown as GLTFParser

it('comes in small textures, and wants those that pay once she has been seen', () => {
  // Never answers, since only the asking matters here.
  const ask = vi.fn((_: URL) => new Promise<Response>(() => {}))
  vi.stubGlobal('fetch', ask)
  vi.stubGlobal('document', { baseURI: 'http://sarah.test/' })
  const resources = new AvatarResources({ renderer: {} } as Avatar3D)
  resources.firstTextureSize = 512
  resources.plugin(parserOf([512, 1024, 2048].map((size) => ({ size, uri: `denim-${size}.png` }))))
  resources.fetchAhead('balanced', 800)
  // Not awaited: with plain pictures it lifts the limit of 512 before it returns, so the next call
  // already asks for 2048.
  resources.sharpen()
  resources.fetchAhead('balanced', 800)
  vi.unstubAllGlobals()
  expect(ask.mock.calls.map(([address]) => new URL(address).pathname)).toEqual([
    '/denim-512.png',
    '/denim-2048.png',
  ])
})

/**
 * Vitest moves vi.mock above the imports, so what its factory refers to has to be hoisted as well.
 */
const decoder = vi.hoisted(() => ({ make: async (): Promise<unknown> => ({ dispose() {} }) }))
vi.mock('./ktx2', () => ({ createKtx2Loader: () => decoder.make() }))

/** Her, wearing the one texture of a model; only files that are `there` can be had. Notes what is asked for. */
async function wearing(variants: readonly TextureVariant[], there: (file: string) => boolean) {
  const asked: string[] = []
  vi.stubGlobal('fetch', async (address: string) => {
    const { pathname } = new URL(address)
    asked.push(pathname)
    return new Response('a picture', { status: there(pathname) ? 200 : 404 })
  })
  vi.stubGlobal('document', { baseURI: 'http://sarah.test/' })
  vi.stubGlobal('createImageBitmap', async () => ({ width: 1, height: 1 }))
  // Code that frees pictures tests them with instanceof, which would throw if the name weren't
  // defined.
  vi.stubGlobal('ImageBitmap', class {})
  const resources = new AvatarResources({ renderer: {}, traits: {} } as Avatar3D)
  resources.firstTextureSize = 512
  const plugin = resources.plugin(parserOf(variants))
  const map = await plugin.loadTexture!(0)
  // Without bind no slots are known, and update would find no texture to ask for.
  resources.bind(new Mesh(new BufferGeometry(), new MeshBasicMaterial({ map })))
  return { resources, asked }
}

it('wears a picture in another size while the right one is missing, and has that as soon as it is there', async () => {
  // Only the clock that update reads is faked; promises and timers go on as usual.
  vi.useFakeTimers({ toFake: ['performance'] })
  let isBack = false
  const sizes = [512, 1024].map((size) => ({ size, uri: `skin-${size}.jpg` }))
  const { resources, asked } = await wearing(sizes, (file) => isBack || file !== '/skin-512.jpg')
  await resources.update('minimal')
  expect(resources.ready).toBe(true)
  isBack = true
  // The file is back, but the needs are the same and the 10 seconds for a retry aren't over, so
  // nothing is requested.
  await resources.update('minimal')
  // 11 seconds exceed the 10 after which a makeshift size is asked for anew. The last update then
  // finds its needs met and fetches nothing.
  vi.advanceTimersByTime(11_000)
  await resources.update('minimal')
  await resources.update('minimal')
  vi.useRealTimers()
  vi.unstubAllGlobals()
  expect(asked).toEqual(['/skin-512.jpg', '/skin-1024.jpg', '/skin-512.jpg'])
})

it('comes in plain pictures, and asks for the compressed ones once she has been seen', async () => {
  const sizes = [{ size: 512, uri: 'denim.jpg', compressed: 'denim.ktx2' }]
  const { resources, asked } = await wearing(sizes, (file) => file.endsWith('jpg'))
  // While firstTextureSize is finite a pass takes plain files, hence the jpg although a compressed
  // one is named.
  await resources.update('minimal')
  expect(asked).toEqual(['/denim.jpg'])
  await resources.sharpen()
  // The size wanted is still 512. A new pass starts only because sharpen forgot the latest one.
  await resources.update('minimal')
  vi.unstubAllGlobals()
  // It can't be had: she keeps the one that she has.
  expect(asked.slice(1)).toEqual(['/denim.ktx2'])
  expect(resources.ready).toBe(true)
})
