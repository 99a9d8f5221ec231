/*
 * Loads a tiny glTF face whose morph targets lie partly in separate buffers, and checks how
 * `LateShapes` fills them in. `load` registers it as a loader plugin together with
 * `fetchPatiently` and hands back a reader for the shapes. Each test then swaps the global `fetch`
 * to lose one file, and looks at what moves before and after `bring` is called.
 */
import { LoaderUtils, type Mesh } from 'three'
import { GLTFLoader } from 'three/addons/loaders/GLTFLoader.js'
import { afterEach, expect, it, vi } from 'vitest'
import { LateShapes } from './late-shapes'
import { fetchPatiently } from './model-files'

/**
 * Three 32-bit floats of four bytes each.
 */
const POINT = 12 // bytes

/**
 * A buffer as a data address, so the tests need no server and each file can be told by its
 * address.
 */
const file = (...numbers: number[]) =>
  `data:application/octet-stream;base64,${Buffer.from(new Float32Array(numbers).buffer).toString('base64')}`

/** One point with a smile that came with it; a frown and a shout lie in files of their own, of which the shout comes first. */
const FACE = {
  asset: { version: '2.0' },
  scenes: [{ nodes: [0] }],
  nodes: [{ mesh: 0 }],
  meshes: [
    { primitives: [{ attributes: { POSITION: 0 }, targets: [1, 2, 3].map((POSITION) => ({ POSITION })) }] },
  ],
  accessors: [0, 1, 2, 3].map((bufferView) => ({
    bufferView,
    componentType: 5126,
    count: 1,
    type: 'VEC3',
    min: [0, 0, 0],
    max: [3, 3, 3],
  })),
  bufferViews: [
    { buffer: 0, byteLength: POINT },
    { buffer: 0, byteOffset: POINT, byteLength: POINT },
    { buffer: 1, byteLength: POINT },
    { buffer: 2, byteLength: POINT },
  ],
  buffers: [
    { byteLength: 2 * POINT, uri: file(0, 0, 0, 1, 1, 1) },
    { byteLength: POINT, uri: file(2, 2, 2), extras: { avatarLateShapes: 2 } },
    { byteLength: POINT, uri: file(3, 3, 3), extras: { avatarLateShapes: 1 } },
  ],
}

const pauses = { unpacked: async () => {}, worn: async () => {} }

// Otherwise the next test would take a losing `fetch` for the real one.
afterEach(() => vi.unstubAllGlobals())

/** Loads the face. */
async function load(withModel: boolean) {
  // Set within the plugin callback, because the parser exists only once parsing starts.
  let late: LateShapes | undefined
  const loader = new GLTFLoader().register((parser) => {
    late = new LateShapes(parser, withModel)
    fetchPatiently(
      parser,
      () => {},
      () => {},
      () => Promise.reject(new Error('She has no pictures')),
    )
    return { name: 'LATE_SHAPES' }
  })
  const { scene } = await loader.parseAsync(
    JSON.stringify(FACE),
    LoaderUtils.extractUrlBase('/her/model.gltf'),
  )
  const { geometry } = scene.children[0] as Mesh
  // Reads the attribute list anew at each call, as `bring` puts another list in its place. The x
  // of the single point tells the shapes apart: 1 smile, 2 frown, 3 shout, 0 not there yet.
  const shapes = () => geometry.morphAttributes.position!.map((offsets) => offsets.getX(0))
  return { late: late!, scene, geometry, shapes }
}

it('has shapes that wait move nothing until their file comes, also when it is lost at first', async () => {
  const { late, scene, geometry, shapes } = await load(false)
  expect(shapes()).toEqual([1, 0, 0])

  const arrived = fetch
  const asked: unknown[] = []
  const losing = (lost: string) => (address: string) => {
    asked.push(address)
    return address === lost ? Promise.reject(new Error('lost')) : arrived(address)
  }
  vi.stubGlobal('fetch', losing(FACE.buffers[1].uri))
  await expect(late.bring(scene, pauses)).rejects.toThrow()
  // The lost frown makes `bring` reject, but the shout that did arrive is in place all the same.
  expect(shapes()).toEqual([1, 0, 3])

  vi.stubGlobal('fetch', losing(''))
  // Emptied before the second try, so that the list shows what that one alone asks for.
  asked.length = 0
  const before = geometry.morphAttributes.position
  await late.bring(scene, pauses)
  expect(shapes()).toEqual([1, 2, 3])
  // Only the file that was lost is fetched again.
  expect(asked).toEqual([FACE.buffers[1].uri])
  expect(geometry.morphAttributes.position).not.toBe(before)
})

it('comes without the shapes of her first picture that are lost, and has them later', async () => {
  const arrived = fetch
  // Set before loading, since with `withModel` the late files are already fetched while the model
  // loads.
  vi.stubGlobal('fetch', (address: string) =>
    address === FACE.buffers[1].uri ? Promise.reject(new Error('lost')) : arrived(address),
  )
  const { late, scene, shapes } = await load(true)
  // A lost file doesn't fail the load here: the frown stays at zero, and a later `bring` makes up
  // for it.
  expect(shapes()).toEqual([1, 0, 3])
  vi.stubGlobal('fetch', arrived)
  await late.bring(scene, pauses)
  expect(shapes()).toEqual([1, 2, 3])
})
