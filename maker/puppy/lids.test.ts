import { expect, test } from 'vitest'
import { add, dot, length, pointAt, sub, type Vec3 } from '../forms/vec3'
import { bodyIn, SHAPES } from './body-shapes'
import { eyeball } from './eyes'
import { GLANCE, ingredients, LIDS_TIGHT } from './feelings'
import { EYE, EYE_AHEAD } from './forms'
import { lids } from './lids'
import { lidSheets } from './sheets'

const { loft, shapes } = eyeball(1)
/** Her left eye's lids, and how far from its edge each of their vertices lies. */
const sheets = lidSheets()
const [upper, lower] = lids().map(({ away }, i) => {
  const { mesh, shapes } = sheets[i].surface
  return { mesh, away, offsets: new Map([...shapes!].map(([name, { positions }]) => [name, positions])) }
})

/** Brows that don't go alike move her eyes by more than they would at full weight, and are played softly. */
const alike = (name: string) => !(GLANCE in ingredients(name))

/** Each shape by itself, what comes on top of another, and how far it is played. */
const WAYS: readonly [names: readonly string[], most: number][] = [
  ...SHAPES.filter(alike).map((name): [string[], number] => [[name], 1]),
  [['eyeBlinkLeft', LIDS_TIGHT], 1],
  [['browDownLeft', 'browDownRight'], 1],
  [['browOuterUpLeft', 'browOuterUpRight'], 1],
  [['browDownRight'], 0.2],
]

test.each(WAYS)('her eyeball stays round and behind its lids on its way to %j', (names, most) => {
  const sum = (start: Vec3, ways: readonly Vec3[], weight: number) =>
    ways.reduce((at, way) => add(at, way, weight), start)
  for (const weight of [0.25, 0.5, 0.75, 1].map((share) => share * most)) {
    const body = names.map((name) => bodyIn(name)(EYE.centre))
    const centre = sum(EYE.centre, body, weight)
    const moved = (
      positions: ArrayLike<number>,
      shapes: ReadonlyMap<string, ArrayLike<number>>,
      i: number,
    ) => {
      const ways = names.flatMap((name) => (shapes.has(name) ? [pointAt(shapes.get(name)!, i)] : []))
      return sub(sum(pointAt(positions, i), ways, weight), centre)
    }
    const ball = loft.places.map((_, i) => moved(loft.mesh.positions, shapes, i))
    expect(Math.max(...ball.map(length)), `swollen at ${weight}`).toBeLessThan(EYE.radius * 1.01)
    for (const { mesh, offsets, away } of [upper, lower]) {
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
