/*
 * Samples her head once on a 7 mm grid, slits it along the lips, and works out how far each face
 * shape moves each point. The stretch test adds those offsets to the resting points and compares
 * edge lengths. The collar test asks the shape fields directly, and the name test needs no mesh.
 */
import { expect, test } from 'vitest'
import { CHANNEL_ALIASES } from '../../src/renderer/face/face-channels'
import { add, distance, dot, length, pointAt, sub, type Vec3 } from '../forms/vec3'
import { eachPoint, type Mesh } from '../mesh/mesh'
import { slit } from '../mesh/slit'
import { gridLines, meshField } from '../mesh/surface-nets'
import { BODY_SHAPES } from './body-shapes'
import { FACE_SHAPES } from './face-shapes'
import { FACES, FEELINGS, withFeelings } from './feelings'
import { COLLAR } from './forms'
import { BODY_FIELD, LIP_SLIT } from './lips'

const face = slit(
  meshField(BODY_FIELD, [
    gridLines(-0.15, 0.15, 0.007),
    gridLines(0.19, 0.45, 0.007),
    gridLines(-0.06, 0.24, 0.007),
  ]),
  { ...LIP_SLIT, snap: 0.002 },
)

/** What people do with a face at the same time, besides each shape by itself. */
const TOGETHER = [
  ['jawOpen', 'mouthSmileLeft', 'mouthSmileRight'],
  ['jawOpen', 'mouthFunnel', 'mouthPucker'],
  ['jawOpen', 'tongueOut', 'mouthSmileLeft', 'mouthSmileRight', 'cheekSquintLeft', 'cheekSquintRight'],
  ['browInnerUp', 'browOuterUpLeft', 'browOuterUpRight', 'eyeWideLeft', 'eyeWideRight'],
]

const OFFSETS = withFeelings(
  new Map(
    [...FACE_SHAPES].map(([name, shape]) => {
      const positions = new Float64Array(face.mesh.positions.length)
      // Both lips meet along the slit, so position alone can't tell them apart: without the side,
      // the jaw couldn't part them.
      eachPoint(face.mesh, (point, i) => positions.set(shape(point, face.side[i]), i * 3))
      return [name, { positions }]
    }),
  ),
)

test('no face shape tears her skin, alone or in usual company', () => {
  for (const names of [...[...OFFSETS.keys()].map((name) => [name]), ...TOGETHER])
    expect(worstStretch(face.mesh, moved(names)), names.join(' + ')).toBeLessThan(3)
})

test('the page knows every shape of hers, by itself or because a face in her menus names it', () => {
  const named = new Set(FACES.flatMap(({ weights = {} }) => Object.keys(weights)))
  for (const name of Object.keys(CHANNEL_ALIASES)) named.add(name)
  // Comparing with an empty list makes a failure print the missing names.
  expect([...FEELINGS.keys(), ...BODY_SHAPES.keys()].filter((name) => !named.has(name))).toEqual([])
})

test('face shapes end before the collar, where the head meets the body', () => {
  eachPoint(face.mesh, (point) => {
    // Leaves out points over 8 mm from the collar's plane, and those in front, beyond z = 0.12.
    if (Math.abs(dot(sub(point, COLLAR.centre), COLLAR.up)) > 0.008 || point[2] > 0.12) return
    for (const [name, shape] of FACE_SHAPES) expect(length(shape(point, 0)), name).toBeLessThan(2e-4)
  })
})

function moved(names: readonly string[]): Vec3[] {
  const points: Vec3[] = []
  eachPoint(face.mesh, (point, i) => {
    // Full-weight offsets simply add up, so the order of names doesn't matter; a name that OFFSETS
    // lacks throws here.
    points.push(names.reduce((at, name) => add(at, pointAt(OFFSETS.get(name)!.positions, i)), point))
  })
  return points
}

/** How many times longer than at rest the worst edge gets. Edges under 3 mm count as 3 mm. */
function worstStretch({ positions, triangles }: Mesh, after: readonly Vec3[]): number {
  let worst = 0
  for (let t = 0; t < triangles.length; t++) {
    // Each corner pairs with the next in its triangle, and the third with the first: t = 5 goes
    // back to 3.
    const [a, b] = [triangles[t], triangles[t % 3 === 2 ? t - 2 : t + 1]]
    // The floor keeps slivers from failing: 1 mm grown to 6 mm counts as 2, not 6.
    const before = Math.max(distance(pointAt(positions, a), pointAt(positions, b)), 0.003)
    worst = Math.max(worst, distance(after[a], after[b]) / before)
  }
  return worst
}
