/*
 * Sends one small square through `modelFiles` as two pieces, one in the main buffer and one
 * deferred, then unpacks the result with a separate reader. What comes back is compared with
 * numbers that rounding, clamping or a wrong joint placement would upset.
 */
import { NodeIO } from '@gltf-transform/core'
import { ALL_EXTENSIONS } from '@gltf-transform/extensions'
import { MeshoptDecoder } from 'meshoptimizer'
import { expect, test } from 'vitest'
import { type Look, modelFiles, type Surface } from './model'

const look: Look = { name: 'skin' }
const quad: Surface = {
  look,
  mesh: {
    positions: Float64Array.from([0, 0, 0, 1, 0, 0, 0, 1, 0, 1, 1, 0]),
    triangles: Uint32Array.from([0, 1, 2, 1, 3, 2]),
  },
  normals: [0, 0, 1, 0, 0, 1, 0, 0, 1, 0, 0, 1],
  colours: [1, 1, 1, 1.2, 1, 1, 0, 0, 0, 1, 1, 1],
  weights: {
    joints: Uint16Array.from({ length: 16 }, (_, i) => (i % 4 ? 0 : 1)),
    shares: Float32Array.from({ length: 16 }, (_, i) => [0.5, 0.3, 0.1, 0.1][i % 4]!),
  },
  shapes: new Map([['jawOpen', { positions: [0, 0, 0, 0, -0.25, 0, 0, 0, 0, 0, 0, 0] }]]),
}

test('writes a skinned model with face shapes that reads back true', async () => {
  // With this as x and w, the root is turned a quarter about x, so the head's place under it
  // differs from its place in the world.
  const half = Math.SQRT1_2
  const files = await modelFiles({
    joints: [
      { name: 'root.x', parent: null, at: [0, 1, 0], turn: [half, 0, 0, half] },
      { name: 'head.x', parent: 'root.x', at: [0, 2, 0.5] },
    ],
    pieces: [
      { name: 'face', surfaces: [quad] },
      { name: 'later', surfaces: [quad], layered: true, deferred: 'later.bin' },
    ],
    extras: { note: 'kept' },
  })
  const resources = Object.fromEntries(files.map(({ path, bytes }) => [path, Uint8Array.from(bytes)]))
  // `jawOpen` of the face goes to the speech buffer; the deferred piece keeps its own shapes in
  // `later.bin`.
  expect(Object.keys(resources).sort()).toEqual(['later.bin', 'model.bin', 'model.gltf', 'speech.bin'])
  const text = new TextDecoder().decode(resources['model.gltf'])
  const io = new NodeIO()
    .registerExtensions(ALL_EXTENSIONS)
    .registerDependencies({ 'meshopt.decoder': MeshoptDecoder })
  const root = (await io.readJSON({ json: JSON.parse(text), resources })).getRoot()
  expect(root.getExtras()).toEqual({ note: 'kept' })
  const joints = root.listSkins()[0].listJoints()
  // The writer stores the head at (0, 0.5, -1) under the turned root; the reader has to arrive at
  // its world place again.
  joints[1].getWorldTranslation().forEach((v, k) => {
    expect(v).toBeCloseTo([0, 2, 0.5][k], 5)
  })
  const primitive = root.listMeshes()[0].listPrimitives()[0]
  const moved = primitive.listTargets()[0].getAttribute('POSITION')!.getArray()!
  // A quarter is a whole multiple of the shapes' step, so it must come back exactly.
  expect([...moved].filter((v) => v !== 0)).toEqual([-0.25])
  const [a, b, c, d] = primitive.getAttribute('WEIGHTS_0')!.getArray()!
  // Rounded to steps of 128 the shares are 32768, 19712, 6528 and 6528, one too many together; the
  // largest gives it up.
  expect(a + b + c + d).toBe(65_535)
  // A colour above full white stays white instead of turning over to black.
  expect(Math.min(...primitive.getAttribute('COLOR_0')!.getElement(1, []))).toBeGreaterThanOrEqual(0)
  // Just the three channels of the black vertex are zero.
  expect([...primitive.getAttribute('COLOR_0')!.getArray()!].filter((v) => v === 0)).toHaveLength(3)
})
