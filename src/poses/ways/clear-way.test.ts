/*
 * Checks that ways between solved library poses keep her parts out of each other and her hands off
 * her face. Each test solves poses to angles, lays a route between them, has it bent clear, and
 * samples the result along the way. All share one rig and one posed body, which holds a single
 * pose at a time, so measurements are taken right after setting it.
 */
import { expect, it } from 'vitest'
import { flatRig } from '../../../test/fixtures/anatomy'
import type { JointAngles } from '../body/joint-angles'
import { PoseBody } from '../body/pose-body'
import { segmentDistance } from '../body/segment-distance'
import { PoseProblem } from '../solve/pose-solve'
import { PosedBody } from '../solve/posed-body'
import { poseById } from '../written/pose-library'
import { clearWay } from './clear-way'
import { routeBetween } from './route-between'

const problem = new PoseProblem(new PoseBody(flatRig()))
const { volumes, body } = problem
const posed = new PosedBody(volumes)

/** How deep each two of her parts lie in each other (metres). */
const inside = (angles: JointAngles) =>
  new Map(volumes.penetrations(volumes.pose(body.fk(angles))).map(({ a, b, depth }) => [`${a} ${b}`, depth]))

it('takes no part of her through another, also when arms and legs are crossed at both ends', () => {
  const poses = ['arms-crossed', 'shy', 'hand-to-chin', 'cross-legged'].map(
    (id) => problem.solve(poseById(id)!.solve).angles,
  )
  const ends = poses.map(inside)
  const grazes = poses.flatMap((from, i) =>
    poses.flatMap((to, j) => {
      const way = clearWay(
        volumes,
        routeBetween(posed, from, to, () => 1000),
      )
      // A pair may lie as deep as at the worse of the two ends, plus 2 cm. With 0.03 and 0.01 at
      // the ends, 0.045 on the way passes and 0.055 fails. A hundred samples also fall between the
      // 48 steps at which the way is cleared.
      return Array.from({ length: 100 }, (_, k) => [...inside(way.at(k / 100))]).flatMap((pairs) =>
        pairs
          .map(([pair, depth]) => depth - Math.max(ends[i].get(pair) ?? 0, ends[j].get(pair) ?? 0))
          .filter((depth) => depth > 0.02),
      )
    }),
  )
  expect(grazes).toEqual([])
})

it('leads her hands up on either side of her face, not across it', () => {
  const [from, to] = ['contrapposto', 'surprised'].map((id) => problem.solve(poseById(id)!.solve).angles)
  const way = clearWay(
    volumes,
    routeBetween(posed, from, to, () => 1000),
  )
  // Positive while her left hand is further to her left than the right one; crossed hands would
  // turn it negative.
  const apart = Array.from({ length: 50 }, (_, k) => {
    posed.set(way.at(k / 50))
    const [l, r] = ['hand.l', 'hand.r'].map((name) => posed.capsule(name).b.dot(body.L))
    return l - r
  })
  expect(Math.min(...apart)).toBeGreaterThan(0.08)
})

it.each([
  ['surprised', 'hand-on-heart'],
  // She turns her body away under her face.
  ['arms-overhead', 'over-shoulder'],
])('takes no hand between her face and the viewer from "%s" to "%s"', (...ids) => {
  const [from, to] = ids.map((id) => problem.solve(poseById(id)!.solve).angles)
  const way = clearWay(
    volumes,
    routeBetween(posed, from, to, () => 1000),
  )
  // Cloned first, since multiplyScalar changes the vector it is called on.
  const viewer = body.F.clone().multiplyScalar(5).addScaledVector(body.U, 0.85)
  const beside = Array.from({ length: 35 }, (_, k) => {
    // Covers the way from 0.3 to 0.98, leaving out its beginning.
    posed.set(way.at(0.3 + k / 50))
    const face = posed.capsule('head').a
    const hands = ['hand.l', 'hand.r'].map((name) => posed.capsule(name))
    return Math.min(...hands.map(({ a, b }) => segmentDistance(face, viewer, a, b).d))
  })
  expect(Math.min(...beside)).toBeGreaterThan(0.1)
})
