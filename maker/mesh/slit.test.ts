/*
 * Slits a sphere of radius 1 along part of its equator and checks the outcome through directed
 * edges. An edge without its reverse borders the hole; such edges must form one loop, with equally
 * many vertices on both lips and two shared ends.
 */
import { expect, test } from 'vitest'
import { pointAt } from '../forms/vec3'
import { slit } from './slit'
import { gridLines, meshField } from './surface-nets'

test('opens a mesh along a line into one hole whose lips part, and leaves its ends joined', () => {
  const lines = gridLines(-1.3, 1.3, 0.15)
  const ball = meshField((x, y, z) => Math.hypot(x, y, z) - 1, [lines, lines, lines])
  const front = (x: number, z: number) => z > 0 && Math.abs(Math.atan2(x, z)) < 0.8
  const { mesh, side } = slit(ball, {
    snap: 0.02,
    // Elsewhere the height is undefined, which `slit` stores as NaN; a product with NaN is never
    // below 0, so edges there stay uncut.
    height: ([x, y, z]) => (front(x, z) && Math.abs(y) < 0.4 ? y : undefined),
    onLine: ([x, , z]) => [x / Math.hypot(x, z), 0, z / Math.hypot(x, z)],
  })

  const border = new Map<number, number>()
  const edges = new Set<string>()
  for (let t = 0; t < mesh.triangles.length; t += 3)
    for (let k = 0; k < 3; k++) edges.add(`${mesh.triangles[t + k]} ${mesh.triangles[t + ((k + 1) % 3)]}`)
  for (const edge of edges) {
    const [from, to] = edge.split(' ').map(Number) as [number, number]
    if (!edges.has(`${to} ${from}`)) border.set(from, to)
  }
  // Walking along the hole's border comes back to its start after passing every border vertex.
  const [start] = border.keys()
  // Counts the start itself; the bound on `steps` ends a walk caught in a loop that misses it.
  let steps = 1
  for (let at = border.get(start!)!; at !== start && steps <= border.size; at = border.get(at)!) steps++
  expect(steps).toBe(border.size)
  const lips = [...border.keys()].map((vertex) => side[vertex])
  expect(lips.filter((lip) => lip === 1).length).toBe(lips.filter((lip) => lip === -1).length)
  expect(lips.filter((lip) => lip === 0).length).toBe(2)
  for (const vertex of border.keys()) expect(pointAt(mesh.positions, vertex)[1]).toBeCloseTo(0, 6)
})
