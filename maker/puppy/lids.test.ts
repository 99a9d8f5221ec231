import { expect, test } from 'vitest'
import { add, pointAt, scale } from '../forms/vec3'
import { EYE } from './forms'
import { CLOSING, flattening, lids, seenFromEye } from './lids'

test.each([...CLOSING])('the eyeball never shows through a lid on its way to %s', (shape, { together }) => {
  let nearest = Number.POSITIVE_INFINITY
  for (const { loft, shapes, away } of lids()) {
    const side = shapes.has('eyeBlinkLeft') ? 1 : -1
    const closed = shapes.get(together ? shape : shape + (side > 0 ? 'Left' : 'Right'))!
    const { positions, triangles } = loft.mesh
    for (let weight = 0; weight <= 1; weight += 0.1)
      for (let t = 0; t < triangles.length; t += 3) {
        const corners = [triangles[t], triangles[t + 1], triangles[t + 2]]
        if (corners.some((vertex) => away[vertex] < 1)) continue // the rim's inner side lies in the eye
        const middle = corners
          .map((vertex) => add(pointAt(positions, vertex), pointAt(closed, vertex), weight))
          .reduce((sum, point) => add(sum, point))
        const { across, up, radius } = seenFromEye(side, scale(middle, 1 / 3))
        if (Math.abs(across) > 1 || Math.abs(up) > 1.2) continue // inside the socket
        const ball = EYE.radius * (1 - weight * flattening(shape, across * side, up))
        nearest = Math.min(nearest, radius - ball)
      }
  }
  expect(nearest).toBeGreaterThan(0)
})
