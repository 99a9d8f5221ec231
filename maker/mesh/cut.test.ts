/*
 * Cuts a ball with two planes and checks that the line along the open edge passes through both
 * points where the planes meet on its surface.
 */
import { expect, it } from 'vitest'
import type { Field } from '../forms/field'
import { distance, type Vec3 } from '../forms/vec3'
import { borderLine, borders, cutMesh } from './cut'
import { type Grid, gridLines, meshField } from './surface-nets'

it('leads a hem right round the corner in which two cuts meet', () => {
  const ball: Field = (x, y, z) => Math.hypot(x, y, z) - 0.1
  const cuts: Field[] = [(x) => x - 0.03, (_x, y) => y - 0.02]
  const grid = [0, 1, 2].map(() => gridLines(-0.12, 0.12, 0.01)) as unknown as Grid
  const cloth = cuts.reduce((mesh, away) => cutMesh(ball, mesh, away, 0.01), meshField(ball, grid))
  const [border] = borders(cloth)
  const line = borderLine(cloth, border, ball, cuts, 0.02)
  for (const side of [1, -1]) {
    // On the sphere z is ±√(0.01 − 0.0009 − 0.0004), about ±0.0933. Points 0.02 apart could miss
    // it by far more than 0.0005.
    const corner: Vec3 = [0.03, 0.02, side * Math.sqrt(0.1 ** 2 - 0.03 ** 2 - 0.02 ** 2)]
    expect(Math.min(...line.map((point) => distance(point, corner)))).toBeLessThan(0.0005)
  }
})
