import { expect, test } from 'vitest'
import { add, dot, length, pointAt, sub, type Vec3 } from '../forms/vec3'
import { bodyIn, SHAPES } from './body-shapes'
import { eyeball } from './eyes'
import { LIDS_TIGHT } from './feelings'
import { EYE, EYE_AHEAD } from './forms'
import { lids } from './lids'
import { lidSheets } from './sheets'

const { loft, shapes } = eyeball(1)
/** Her left eye's lids, and how far from its edge each of their vertices lies. */
const sheets = lidSheets()
const [upper, lower] = lids().map(({ away }, i) => ({ ...sheets[i].surface, away }))

/** Each shape by itself, and the one that comes on top of a blink. */
const WAYS = [...SHAPES.map((name) => [name]), ['eyeBlinkLeft', LIDS_TIGHT]]

test.each(WAYS)('her eyeball stays round and behind its lids on its way to %s', (name, onTop) => {
  for (const weight of [0.25, 0.5, 0.75, 1]) {
    const centre = add(EYE.centre, bodyIn(name)(EYE.centre), weight)
    const moved = (positions: ArrayLike<number>, offsets: readonly ArrayLike<number>[], i: number) =>
      sub(
        offsets.reduce<Vec3>((at, way) => add(at, pointAt(way, i), weight), pointAt(positions, i)),
        centre,
      )
    const ball = loft.places.map((_, i) => moved(loft.mesh.positions, [shapes.get(name)!], i))
    expect(Math.max(...ball.map(length)), `swollen at ${weight}`).toBeLessThan(EYE.radius * 1.01)
    for (const { mesh, shapes, away } of [upper, lower]) {
      const offsets = [name, ...(onTop ? [onTop] : [])].map((way) => shapes!.get(way)!.positions)
      const lid = away.flatMap((far, i) => (far < 0 ? [] : [moved(mesh.positions, offsets, i)]))
      const before = lid.filter((point) => dot(point, EYE_AHEAD) > 0.55 * length(point)) // the rest lies in the socket
      const room = Math.min(...before.map((point) => length(point) - length(beneath(point, ball))))
      expect(room, `in a lid at ${weight}`).toBeGreaterThan(EYE.radius * -0.005)
    }
  }
})

/** The vertex of the ball that lies nearest to the line from its centre to a point. */
function beneath(point: Vec3, ball: readonly Vec3[]): Vec3 {
  const nearness = (other: Vec3) => dot(other, point) / length(other)
  return ball.reduce((best, other) => (nearness(other) > nearness(best) ? other : best))
}
