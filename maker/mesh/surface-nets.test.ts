/*
 * Meshes a ball with blended, mirrored limbs on a partly refined grid, then checks that vertices
 * lie on the surface, that directed edges pair up and that the enclosed volume is positive.
 */
import { expect, test } from 'vitest'
import { sculpt } from '../forms/field'
import { neighbours, vertexCount } from './mesh'
import { gridLines, meshField } from './surface-nets'

/**
 * Outside the fine stretch cells grow by 0.18 per metre, so from 0.004 they are back at 0.008
 * about 0.022 m away.
 */
const lines = () => gridLines(-0.1, 0.1, 0.008, [{ from: 0, to: 0.02, cell: 0.004 }])

test('meshes a melted body as one closed, outward-facing skin that lies on the surface', () => {
  const { field } = sculpt([
    {
      name: 'body',
      join: 0,
      forms: [
        { name: 'ball', centre: [0, 0, 0], radii: [0.05, 0.04, 0.05], blend: 0 },
        {
          name: 'limb',
          from: [0.02, 0, 0],
          to: [0.07, 0.03, 0],
          radii: [0.015, 0.01],
          blend: 0.02,
          mirror: true,
        },
      ],
    },
  ])
  const mesh = meshField(field, [lines(), lines(), lines()])

  for (let i = 0; i < vertexCount(mesh); i++) {
    const [x, y, z] = mesh.positions.subarray(i * 3, i * 3 + 3) as unknown as [number, number, number]
    expect(Math.abs(field(x, y, z))).toBeLessThan(1e-4)
  }
  const edges = new Map<string, number>()
  for (let t = 0; t < mesh.triangles.length; t += 3)
    for (let k = 0; k < 3; k++) {
      const edge = `${mesh.triangles[t + k]} ${mesh.triangles[t + ((k + 1) % 3)]}`
      edges.set(edge, (edges.get(edge) ?? 0) + 1)
    }
  for (const [edge, count] of edges) {
    expect(count).toBe(1) // each direction once: closed, and wound the same way everywhere
    expect(edges.has(edge.split(' ').reverse().join(' '))).toBe(true)
  }
  expect(neighbours(mesh).every((ring) => ring.length >= 3)).toBe(true)
  expect(volume(mesh.positions, mesh.triangles)).toBeGreaterThan(0)
})

/**
 * Adds up signed tetrahedra between the origin and each triangle, six times too large until the
 * end. Corners (1,0,0), (0,1,0), (0,0,1) give 1/6; swapping two gives -1/6, so a closed net wound
 * inwards comes out negative.
 */
function volume(p: Float64Array, triangles: Uint32Array): number {
  let sum = 0
  for (let t = 0; t < triangles.length; t += 3) {
    const [a, b, c] = [triangles[t] * 3, triangles[t + 1] * 3, triangles[t + 2] * 3]
    sum += p[a] * (p[b + 1] * p[c + 2] - p[b + 2] * p[c + 1])
    sum += p[a + 1] * (p[b + 2] * p[c] - p[b] * p[c + 2])
    sum += p[a + 2] * (p[b] * p[c + 1] - p[b + 1] * p[c])
  }
  return sum / 6
}
