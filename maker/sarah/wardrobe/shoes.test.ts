import { expect, test } from 'vitest'
import { bodyField } from '../../person/body-field'
import { BODY } from '../shape'
import { pumpSoles, UNDER_PUMPS } from './heels'
import { rubberSoles } from './shoes'

const { body } = bodyField(BODY)

/** Where a sole faces the floor. */
function undersides({
  mesh,
  normals,
}: ReturnType<typeof rubberSoles>): (readonly [number, number, number])[] {
  const places = Array.from({ length: normals.length / 3 }, (_, v) => v).filter(
    (v) => normals[v * 3 + 1]! < -0.5,
  )
  return places.map((v) => [mesh.positions[v * 3]!, mesh.positions[v * 3 + 1]!, mesh.positions[v * 3 + 2]!])
}

test('no skin comes through the sole of a canvas shoe', () => {
  const nearest = Math.min(...undersides(rubberSoles()).map((place) => body(...place)))
  // Her skin is drawn with fewer triangles than it is measured with.
  expect(nearest).toBeGreaterThan(0.0015)
})

test('no skin hangs below the sole of a pump where that climbs to the heel', () => {
  const shown = ([x, y, z]: readonly [number, number, number]) =>
    !UNDER_PUMPS.some(({ min, max }) => y <= max[1] && z <= max[2] && z >= min[2]) && body(x, y, z) < 0
  const hanging = undersides(pumpSoles()).flatMap(([x, top, z]) =>
    Array.from({ length: 40 }, (_, i) => [x, i * 0.001, z] as const).filter(
      (place) => place[1] < top && shown(place),
    ),
  )
  expect(hanging).toEqual([])
})
