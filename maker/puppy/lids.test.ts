import { expect, test } from 'vitest'
import { add, pointAt, scale } from '../forms/vec3'
import { EYE } from './forms'
import { flattening, lids, seenFromEye } from './lids'

test('at no stage of a blink does the eyeball show through a lid', () => {
  let nearest = Number.POSITIVE_INFINITY
  for (const { loft, shapes, away } of lids()) {
    const side = shapes.has('eyeBlinkLeft') ? 1 : -1
    const blink = shapes.get(side > 0 ? 'eyeBlinkLeft' : 'eyeBlinkRight')!
    const { positions, triangles } = loft.mesh
    for (let weight = 0; weight <= 1; weight += 0.1)
      for (let t = 0; t < triangles.length; t += 3) {
        const corners = [triangles[t], triangles[t + 1], triangles[t + 2]]
        if (corners.some((vertex) => away[vertex] < 1)) continue // the rim's inner side lies in the eye
        const middle = corners
          .map((vertex) => add(pointAt(positions, vertex), pointAt(blink, vertex), weight))
          .reduce((sum, point) => add(sum, point))
        const { across, up, radius } = seenFromEye(side, scale(middle, 1 / 3))
        if (Math.abs(across) > 1 || Math.abs(up) > 1.2) continue // inside the socket
        const ball = EYE.radius * (1 - weight * flattening(across * side, up))
        nearest = Math.min(nearest, radius - ball)
      }
  }
  expect(nearest).toBeGreaterThan(0)
})
