/*
 * Checks how `settled` drapes a garment over a body, both built as upright tubes on a single bone.
 * Each test says by height what is held, gives one matrix as the pose, and measures the returned
 * offsets. Those are in rest space, whatever the pose. Vertices run ring by ring from the floor
 * up, and the assertions pick theirs by that order.
 */
import { Matrix4, Vector3 } from 'three'
import { expect, test } from 'vitest'
import type { Mesh } from '../mesh/mesh'
import { type Carried, settled } from './settle'

const [ROUND, HIGH] = [24, 12]

/** An upright tube as wide as this, from the floor to 0.3 m, that one bone carries. */
function tube(radius: number): Carried & { readonly mesh: Mesh } {
  // The last column wraps to the first, so the tube closes without doubled vertices.
  const at = (row: number, column: number) => row * ROUND + (column % ROUND)
  const positions = Array.from({ length: (HIGH + 1) * ROUND }, (_, i) => {
    const turn = (2 * Math.PI * (i % ROUND)) / ROUND
    return [radius * Math.sin(turn), (0.3 * Math.floor(i / ROUND)) / HIGH, radius * Math.cos(turn)]
  })
  const triangles = Array.from({ length: HIGH * ROUND }, (_, i) => {
    const [row, column] = [Math.floor(i / ROUND), i % ROUND]
    const [a, b] = [at(row, column), at(row, column + 1)]
    return [a, b, a + ROUND, b, b + ROUND, a + ROUND]
  })
  const count = positions.length
  return {
    mesh: { positions: Float64Array.from(positions.flat()), triangles: Uint32Array.from(triangles.flat()) },
    weights: {
      joints: new Uint16Array(count * 4),
      shares: Float32Array.from({ length: count * 4 }, (_, i) => (i % 4 ? 0 : 1)),
    },
  }
}

test('a wide shirt comes down on her belly as she lies on her back, and never sinks into her', () => {
  const shirt = tube(0.12)
  // This turns +z, her front, upwards, so gravity pulls the front of the shirt towards her.
  const lying = [new Matrix4().makeRotationX(-Math.PI / 2)]
  const { positions } = settled(shirt, (_x, y) => (y > 0.26 ? 1 : 0), [tube(0.1)], lying)
  const places = Array.from({ length: positions.length / 3 }, (_, v) =>
    new Vector3().fromArray(shirt.mesh.positions, v * 3).add(new Vector3().fromArray(positions, v * 3)),
  )
  const off = places.map(({ x, z }) => Math.hypot(x, z) - 0.1)
  expect(Math.min(...off)).toBeGreaterThan(0)
  // Ahead at the hem, 2 cm off her as she stands.
  expect(off[0]).toBeLessThan(0.013)
  const held = places.slice(-ROUND)
  // Even fully held knots drift a little, as evening out mixes in offsets from the free rings
  // below.
  expect(Math.max(...held.map(({ x, z }) => Math.abs(Math.hypot(x, z) - 0.12)))).toBeLessThan(5e-4)
})

test('its hem rises where her thighs push it up, and hangs as low as it was cut elsewhere', () => {
  const held = (_x: number, y: number) => (y > 0.26 ? 1 : 0)
  const front = (_x: number, _y: number, z: number) => (z > 0 ? 0.4 : 0)
  const { positions } = settled(tube(0.11), held, [tube(0.1)], [new Matrix4()], front)
  // Vertex 0 is the hem's front, vertex 12 its back.
  const [ahead, behind] = [positions[1]!, positions[(ROUND / 2) * 3 + 1]!]
  // Held from 0.275 m up, threads 0.4 shorter could lift the hem by 0.11 m at most.
  expect(ahead).toBeGreaterThan(0.06)
  expect(Math.abs(behind)).toBeLessThan(0.03)
})
