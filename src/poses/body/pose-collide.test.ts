/*
 * Checks the geometry under collision and balance, then the collision test on a whole body.
 * Distances between lines and the hull of ground points are compared with values worked out by
 * hand. `BodyVolumes` is calibrated on the zero pose first, because overlaps found there are
 * allowed in later poses.
 */
import { Vector3 } from 'three'
import { expect, it } from 'vitest'
import { flatRig } from '../../../test/fixtures/anatomy'
import { type GroundPoint, hull, outside } from '../solve/support-polygon'
import { zeroAngles } from './joint-angles'
import { PoseBody } from './pose-body'
import { BodyVolumes } from './pose-collide'
import { segmentDistance } from './segment-distance'

// `s` and `t` are fractions along the first and second line. In the crossing case y = 0 lies a
// quarter of the way from -1 to 3, so t is 0.25. Parallel lines are equally near all along, and
// the answer is pinned to their starts.
it.each([
  ['side by side', [0, 0, 0], [1, 0, 0], [0, 2, 0], [1, 2, 0], { d: 2, s: 0, t: 0 }],
  ['one after the other', [0, 0, 0], [1, 0, 0], [3, 0, 0], [4, 0, 0], { d: 2, s: 1, t: 0 }],
  ['crossing', [-1, 0, 0], [1, 0, 0], [0, -1, 1], [0, 3, 1], { d: 1, s: 0.5, t: 0.25 }],
  ['a point and a line', [0, 1, 0], [0, 1, 0], [-1, 0, 0], [3, 0, 0], { d: 1, s: 0, t: 0.25 }],
  ['two points', [0, 0, 0], [0, 0, 0], [0, 0, 3], [0, 0, 3], { d: 3, s: 0, t: 0 }],
])('measures how near two lines come: %s', (_, p1, q1, p2, q2, nearest) => {
  const [a, b, c, d] = [p1, q1, p2, q2].map((at) => new Vector3(...at))
  expect(segmentDistance(a, b, c, d)).toEqual(nearest)
})

it('measures how far a point is outside the ground that points cover', () => {
  const square: GroundPoint[] = [
    [0, 0],
    [2, 0],
    [1, 0],
    [2, 2],
    [1, 1],
    [0, 2],
    [0, 0],
  ]
  // The repeated corner, the point on an edge and the one inside all drop out.
  expect(hull(square)).toEqual([
    [0, 0],
    [2, 0],
    [2, 2],
    [0, 2],
  ])
  expect(outside(hull(square), [1, 0.5])).toBeCloseTo(-0.5, 9)
  // The nearest spot is the corner (2, 2), 3 and 4 away, hence 5.
  expect(outside(hull(square), [5, 6])).toBeCloseTo(5, 9)
  expect(outside(hull(square), [2, 1])).toBeCloseTo(0, 9)
  const line = hull([
    [0, 0],
    [1, 1],
    [2, 2],
    [3, 3],
  ])
  expect(line).toEqual([
    [0, 0],
    [3, 3],
  ])
  expect(outside(line, [0, 2])).toBeCloseTo(Math.SQRT2, 9)
  expect(outside([[1, 1]], [1, 3])).toBe(2)
  expect(outside([], [0, 0])).toBe(Number.POSITIVE_INFINITY)
})

it('finds her arm in her chest, but not what lies together by nature or by design', () => {
  const body = new PoseBody(flatRig())
  const volumes = new BodyVolumes(body).calibrate(body.fk(zeroAngles()))
  expect(volumes.penetrations(volumes.pose(body.fk(zeroAngles())))).toEqual([])
  const folded = zeroAngles()
  // Brings the upper arm across the front of the trunk.
  Object.assign(folded.r.shoulder, { raise: 60, plane: -90 })
  const found = volumes.penetrations(volumes.pose(body.fk(folded)))
  expect(found.map(({ a, b }) => `${a} ${b}`)).toContain('spine5 upperArm.r')
  // One metre of room for each pair, in the order of `pairs`, is more than any overlap here.
  const slack = volumes.pairs.map(() => 1)
  expect(volumes.penetrations(volumes.pose(body.fk(folded)), { slack })).toEqual([])
})
