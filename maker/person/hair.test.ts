/*
 * Grows hair on half a ball, once for each side of the parting, and checks that the triangles'
 * winding agrees with the normals returned beside them, since mirroring a sheet reverses its
 * winding.
 */
import { expect, test } from 'vitest'
import { cross, dot, pointAt, sub, type Vec3 } from '../forms/vec3'
import { type HairSheet, hair } from './hair'

/** Head millimetres. */
const RADIUS = 80

/** Hair over one half of a ball, from the parting down; guides run from front to back. */
function half(side: 1 | -1): HairSheet {
  const guides = [60, 30, 0, -30, -60].map((turn) =>
    Array.from({ length: 7 }, (_, i): Vec3 => {
      // Seven steps go from 0.1 to 1.6 radians, so a guide ends just past the ball's equator, 6 mm
      // off its surface all the way.
      const [around, down] = [(turn * Math.PI) / 180, 0.1 + i * 0.25]
      const reach = (RADIUS + 6) * Math.sin(down)
      return [side * reach * Math.cos(around), (RADIUS + 6) * Math.cos(down), reach * Math.sin(around)]
    }),
  )
  return { guides, side, lengths: [1, 1], locks: 5, hairline: 0.4, strands: 2, width: 5 }
}

test.each([1, -1] as const)('hair faces outwards on side %i, or lamps would bleach its inside', (side) => {
  const sheets = [half(side)]
  const style = {
    sheets,
    onSkin: [],
    chains: [],
    colours: [
      [0, 0, 0],
      [0, 0, 0],
      [0, 0, 0],
    ],
    wave: 4,
    waves: 2,
  } as const
  const { mass } = hair(style, (x, y, z) => Math.hypot(x, y, z) - RADIUS)
  const { mesh, normals } = mass
  let inwards = 0
  for (let t = 0; t < mesh.triangles.length; t += 3) {
    const [a, b, c] = [0, 1, 2].map((k) => pointAt(mesh.positions, mesh.triangles[t + k]!)) as [
      Vec3,
      Vec3,
      Vec3,
    ]
    // The cross product points to the side from which the corners run anticlockwise; a triangle
    // without area gives 0 and isn't counted.
    if (dot(cross(sub(b, a), sub(c, a)), pointAt(normals, mesh.triangles[t]!)) < 0) inwards++
  }
  // An empty mesh fails too: 0 / 0 is NaN, which is not less than anything.
  expect(inwards / (mesh.triangles.length / 3)).toBeLessThan(0.02)
})
