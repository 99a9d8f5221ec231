/*
 * Packs two small shapes of two vertices and reads the texels back as the shader would: first a
 * vertex's own texel, then the moves it points to.
 */
import { BufferAttribute, DataUtils, Float32BufferAttribute } from 'three'
import { expect, it } from 'vitest'
import { pack } from './shape-textures'

it('keeps for each vertex what every shape adds to it, and nothing else', () => {
  const places = [
    new Float32BufferAttribute([0, 0, 0, 1, 2, 3], 3),
    new Float32BufferAttribute([0, 0, 0, 0, 0, -4], 3),
  ]
  // Normalized bytes, so 127 must come back as 1.
  const normals = [
    new Float32BufferAttribute(new Float32Array(6), 3),
    new BufferAttribute(new Int8Array([127, 0, -127, 0, 0, 0]), 3, true),
  ]
  const texels = pack(2, places, normals).image.data as unknown as Uint32Array
  const half = (bits: number) => DataUtils.fromHalfFloat(bits & 0xffff)
  const movesOf = (vertex: number) => {
    // Two vertex texels come first, so vertex 0's single move is at 2 and vertex 1's two begin at
    // 3.
    const [from, count] = texels.subarray(4 * vertex)
    return Array.from({ length: count }, (_, i) => {
      const [xy, z, turn, turnZ] = texels.subarray(4 * (from + i))
      return {
        shape: z >>> 16,
        place: [half(xy), half(xy >>> 16), half(z)],
        normal: [half(turn), half(turn >>> 16), half(turnZ)],
      }
    })
  }
  // Shape 1 turns only this normal, which is enough to keep the move.
  expect(movesOf(0)).toEqual([{ shape: 1, place: [0, 0, 0], normal: [1, 0, -1] }])
  expect(movesOf(1)).toEqual([
    { shape: 0, place: [1, 2, 3], normal: [0, 0, 0] },
    { shape: 1, place: [0, 0, -4], normal: [0, 0, 0] },
  ])
})
