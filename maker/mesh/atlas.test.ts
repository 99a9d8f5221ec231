/*
 * Unwraps a bent test body onto one picture, then paints its triangles one at a time to learn
 * which pixels each covers. A pixel claimed from two distant places on the body counts as a clash,
 * and none may occur.
 */
import { expect, test } from 'vitest'
import { layFlat } from './atlas'
import { paintMesh } from './bake'
import { gridLines, meshField } from './surface-nets'

test('lays a folded body flat so that no place of the picture belongs to two places of the body', () => {
  const lines = gridLines(-1.6, 1.6, 0.16)
  // A ring with a thick hook: seen from any side, parts of it lie behind others.
  const ring = meshField(
    (x, y, z) => Math.min(Math.hypot(Math.hypot(x, y) - 1, z) - 0.35, Math.hypot(x, y - 0.9, z - 0.5) - 0.4),
    [lines, lines, lines],
  )
  const size = 256
  const [flat] = layFlat([{ mesh: ring }], { size, gutter: 4 })
  expect(flat!.uvs.every((v) => v >= 0 && v <= 1)).toBe(true)
  expect(flat!.mesh.triangles.length).toBe(ring.triangles.length)

  const { triangles, positions } = flat!.mesh
  const [pixels, painted] = [new Uint8Array(size * size * 4), new Uint8Array(size * size)]
  const owner = new Map<number, ArrayLike<number>>()
  let clashes = 0
  for (let t = 0; t < triangles.length; t += 3) {
    const corner = positions.subarray(triangles[t] * 3, triangles[t] * 3 + 3)
    const one = { ...flat!, mesh: { positions, triangles: triangles.subarray(t, t + 3) } }
    // Cleared for each triangle, since paintMesh skips pixels already marked 2 and would hide an
    // overlap.
    painted.fill(0)
    paintMesh(one, size, pixels, painted, () => {})
    // 2 marks pixels inside the triangle; the margin painted past its edges gets 1 and may
    // overlap.
    for (let at = painted.indexOf(2); at >= 0; at = painted.indexOf(2, at + 1)) {
      const known = owner.get(at)
      // Triangles sharing an edge can both claim a pixel on it, so nearby corners don't count.
      if (known && Math.hypot(...corner.map((v, k) => v - known[k])) > 0.5) clashes++
      owner.set(at, corner)
    }
  }
  expect(owner.size).toBeGreaterThan(size * size * 0.25)
  expect(clashes).toBe(0)
})
