/*
 * Feeds hand-made indexes and face data to the pack reader and the face decoder, and checks which
 * are refused and with what message. Nothing is downloaded: each case passes plain objects or
 * bytes straight in. Cases start from a valid base and override the fields under test, so the
 * message shows which check fired.
 */
import { Mesh, PlaneGeometry } from 'three'
import { expect, it } from 'vitest'
import { readPacks, variantFile } from './appearance-packs'
import { decodeFace } from './sculpted-face'

const ADDRESS = new URL('https://app.test/character/her/packs/index.json')
const item = { id: 'red', kind: 'texture' }
const pack = { id: 'basic', directory: 'basic', items: [item], files: {} }

// 17 packs is one more than `MOST_PACKS`. "Red" fails because ids are lower case, and although it
// sits in the second pack, the sound first one isn't returned either.
it.each([
  [{ version: 2, packs: [] }, 'Invalid appearance library.'],
  [{ version: 1, packs: Array(17).fill(pack) }, 'Invalid appearance library.'],
  [
    { version: 1, packs: [], baseURL: 'https://elsewhere.test/' },
    'Appearance assets must come from the installed library.',
  ],
  [{ version: 1, packs: [{ ...pack, directory: '../basic' }] }, 'Invalid appearance pack.'],
  [{ version: 1, packs: [{ ...pack, files: undefined }] }, 'Invalid appearance pack.'],
  [{ version: 1, packs: [pack, { ...pack, items: [{ ...item, id: 'Red' }] }] }, 'Invalid appearance choice.'],
  [{ version: 1, packs: [{ ...pack, items: [{ ...item, nodes: [4] }] }] }, 'Invalid appearance choice.'],
])('refuses an index as a whole: %j', (index, message) => {
  expect(() => readPacks(index, ADDRESS)).toThrow(message)
})

it('places a pack beside its index and names its items after it', () => {
  const [read] = readPacks({ version: 1, packs: [pack] }, ADDRESS)
  expect(read).toMatchObject({
    base: 'https://app.test/character/her/packs/basic/',
    items: [{ id: 'basic/red', label: 'red' }],
  })
})

// For 600 the first size that covers it is 1024. For 4096 the file of that size isn't among the
// pack's `files`, so it drops out and the largest one left, 2048, is served.
it.each([
  [1024, 'b.ktx2'],
  [600, 'b.ktx2'],
  [4096, 'c.ktx2'],
])('serves a limit of %d with %s', (limit, file) => {
  const sizes = { 512: 'a.ktx2', 1024: 'b.ktx2', 2048: 'c.ktx2', 4096: 'not-installed.ktx2' }
  const files = Object.fromEntries(['a', 'b', 'c'].map((name) => [`${name}.ktx2`, { bytes: 1 }]))
  const variants = { 'red.ktx2': Object.entries(sizes).map(([size, file]) => ({ size: Number(size), file })) }
  const [read] = readPacks({ version: 1, packs: [{ ...pack, files, variants }] }, ADDRESS)
  expect(variantFile(read, 'red.ktx2', limit)).toBe(file)
  expect(variantFile(read, 'other.png', limit)).toBe('other.png')
})

// The plane has four corners, 0 to 3, so index 4 names none of them.
it.each([
  [{ indices: [3, 3], deltas: [0, 0, 0, 0, 0, 0] }, 'Invalid facial deformation.'],
  [{ indices: [4], deltas: [0, 0, 0] }, 'Invalid facial deformation.'],
  [{ indices: [0], deltas: [0.3, 0, 0] }, 'Invalid facial deformation.'],
  [{ indices: [0], deltas: [Number.NaN, 0, 0] }, 'Invalid facial deformation.'],
  [{ indices: [0], deltas: [0, 0, 0], normals: [0] }, 'Invalid facial normals.'],
  [{ indices: [0], deltas: [0, 0, 0], count: 5 }, 'Expression does not match this model.'],
  [{ indices: [0], deltas: 'no base64' }, 'Invalid facial data.'],
])('refuses a sculpted face that would tear her: %j', (fields, message) => {
  const face = new Mesh(new PlaneGeometry())
  face.name = 'face'
  // Packing numbers as raw bytes lets NaN arrive as NaN, where JSON would make it null. A string
  // passes through unchanged, and undefined leaves its key out of the JSON.
  const encode = (value: unknown, Type: typeof Uint32Array | typeof Float32Array) =>
    Array.isArray(value) ? Buffer.from(Type.from(value).buffer).toString('base64') : value
  // The order matters: `fields` may override `count`, and the encoded arrays then replace the raw
  // ones it brought.
  const mesh = {
    node: 'face',
    primitive: 0,
    count: 4,
    ...fields,
    indices: encode(fields.indices, Uint32Array),
    deltas: encode(fields.deltas, Float32Array),
    normals: encode('normals' in fields ? fields.normals : undefined, Float32Array),
  }
  const bytes = new TextEncoder().encode(JSON.stringify({ version: 1, meshes: [mesh] })).buffer as ArrayBuffer
  expect(() => decodeFace(face, bytes)).toThrow(message)
})
