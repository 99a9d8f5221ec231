/*
 * Checks `solveLeg` on a bare four-joint leg, without a skeleton. The solver changes the matrices
 * in place and returns where the ankle came to rest, so the cases read both. They cover a goal
 * within reach, goals too far and too near, and poles that give the knee no side.
 */
import { Matrix4, Quaternion, Vector3 } from 'three'
import { describe, expect, it } from 'vitest'
import { kneeSide, solveLeg } from './leg-solver'

const LEG = { thigh: [0], shin: [1], foot: [2, 3] }
const FORWARD = new Vector3(0, 0, 1)

/** A leg hanging from (0, 0.9, 0), thigh 0.45 m and shin 0.4 m, its knee a little ahead; and the ball of its foot. */
function leg(knee = 0.02): Matrix4[] {
  const joints = [
    new Vector3(0, 0.9, 0),
    new Vector3(0, 0.45, knee),
    new Vector3(0, 0.05, 0),
    new Vector3(0, 0, 0.12),
  ]
  // The joints start without rotation, so what is later read from a matrix is the turn the solver
  // gave it.
  return joints.map((at) => new Matrix4().setPosition(at))
}

const at = (world: Matrix4[], i: number) => new Vector3().setFromMatrixPosition(world[i])

describe('a leg brought to a place for its ankle', () => {
  it('keeps its lengths, bends towards the pole and turns the foot with it', () => {
    const world = leg()
    // Measured before solving, because `world` itself is changed.
    const [thigh, shin] = [at(world, 0).distanceTo(at(world, 1)), at(world, 1).distanceTo(at(world, 2))]
    const goal = new Vector3(0.2, 0.3, 0.1)
    expect(solveLeg(world, LEG, goal, FORWARD, Math.PI / 2).distanceTo(goal)).toBeLessThan(1e-9)
    expect(at(world, 2).distanceTo(goal)).toBeLessThan(1e-9)
    expect(at(world, 0).distanceTo(at(world, 1))).toBeCloseTo(thigh, 9)
    expect(at(world, 1).distanceTo(at(world, 2))).toBeCloseTo(shin, 9)
    expect(kneeSide(world, LEG)!.z).toBeGreaterThan(0.9)
    // The ball starts at (0, -0.05, 0.12) from the ankle; the quarter turn about the upright
    // brings its 0.12 from z to x.
    expect(at(world, 3).sub(goal).toArray()).toEqual([0.12, -0.05, 0].map((v) => expect.closeTo(v, 9)))
  })

  it.each([
    ['ahead', FORWARD],
    ['aside', new Vector3(1, 0, 0)],
    ['behind', new Vector3(0.1, 0, -1)],
  ])('bends its knee about the hinge alone where it comes to point %s', (_, pole) => {
    const world = leg(0.1)
    solveLeg(world, LEG, new Vector3(0.2, 0.5, 0.2), pole)
    const [thigh, shin] = [0, 1].map((i) => new Quaternion().setFromRotationMatrix(world[i]))
    // The shin's turn as seen from the thigh. The leg was built in the plane of y and z, so its
    // hinge is x, and anything in y or z would be a twisted or sideways knee.
    const { x, y, z } = thigh.invert().multiply(shin)
    expect(Math.abs(x)).toBeGreaterThan(0.3)
    expect(Math.hypot(y, z)).toBeLessThan(1e-6)
  })

  it('stretches towards a place that is too far, and folds for one at its hip', () => {
    const far = leg(0)
    const reached = solveLeg(far, LEG, new Vector3(0, 0.9, 5), FORWARD)
    // Thigh and shin in one line give 0.45 + 0.4 = 0.85 m. Folded, the ankle can come no nearer
    // than 0.45 - 0.4 = 0.05 m, hence 0.85 for a hip at 0.9.
    expect(reached.toArray()).toEqual([0, 0.9, 0.85].map((v) => expect.closeTo(v, 4)))
    expect(solveLeg(leg(0), LEG, new Vector3(0, 0.9, 0), FORWARD).y).toBeCloseTo(0.85, 4)
  })

  it('finds a side for its knee where the pole gives none', () => {
    const behind = leg(-0.1)
    // The pole runs along the line from hip to ankle here, so the knee keeps the side it had,
    // behind. A straight leg has none to keep and bends ahead.
    solveLeg(behind, LEG, new Vector3(0, 0.2, 0), new Vector3(0, -1, 0))
    expect(kneeSide(behind, LEG)!.z).toBeCloseTo(-1, 6)
    const straight = leg(0)
    expect(kneeSide(straight, LEG)).toBeNull()
    solveLeg(straight, LEG, new Vector3(0, 0.2, 0), new Vector3(0, -1, 0))
    expect(kneeSide(straight, LEG)!.z).toBeCloseTo(1, 6)
  })
})
