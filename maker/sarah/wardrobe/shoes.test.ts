import { expect, test } from 'vitest'
import { bodyField } from '../../person/body-field'
import { BODY } from '../shape'
import { heeledSoles, rubberSoles } from './shoes'

test.each([
  ['a canvas shoe', rubberSoles],
  ['a shoe with a heel', heeledSoles],
])('no skin comes through the sole of %s', (_name, soles) => {
  const field = bodyField(BODY)
  const { mesh, normals } = soles(field)
  let nearest = 1
  for (let i = 0; i < mesh.positions.length; i += 3) {
    const [x, y, z] = mesh.positions.slice(i, i + 3)
    if (normals[i + 1]! < -0.5) nearest = Math.min(nearest, field.body(x!, y!, z!))
  }
  // Her skin is drawn with fewer triangles than it is measured with.
  expect(nearest).toBeGreaterThan(0.0015)
})
