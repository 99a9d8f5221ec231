/*
 * Solves a seat alone and then the same seat mixed with an arm pose, and compares the angles to
 * show that the arms change while the seated body stays within small tolerances.
 */
import { expect, it } from 'vitest'
import { MovingSarah } from '../../../test/fixtures/moving-sarah'
import { SIDES } from '../../skeleton/sides'
import { inHerSeat } from './in-her-seat'
import { poseById } from './pose-library'
import { solverForm } from './written-pose'

it.each(['chair', 'cross-legged'])('puts her hands up with her legs as they are: %s', (id) => {
  const { director } = new MovingSarah()
  const seat = poseById(id)!
  const raised = inHerSeat(seat.spec, poseById('arms-overhead')!.spec)
  const [before, after] = [seat.solve, solverForm(raised)].map((spec) => director.solveSpec(spec).angles)
  for (const side of SIDES) {
    // Without this check, a mix that merely returned the seat unchanged would pass the two leg
    // checks below.
    expect(after[side].shoulder.raise).toBeGreaterThan(120)
    // Drift counts both ways: a knee at 90 must end between 84 and 96.
    expect(Math.abs(after[side].knee.flex - before[side].knee.flex)).toBeLessThan(6)
    expect(Math.abs(after[side].hip.flex - before[side].hip.flex)).toBeLessThan(10)
  }
})

it('puts her hands on her hips without lifting them off the chair', () => {
  const { director } = new MovingSarah()
  const chair = poseById('chair')!
  const akimbo = solverForm(inHerSeat(chair.spec, poseById('hands-on-hips')!.spec))
  const [before, after] = [chair.solve, akimbo].map((spec) => director.solveSpec(spec).angles)
  // The absolute difference also catches her sinking into the seat.
  expect(Math.abs(after.root[1] - before.root[1])).toBeLessThan(0.02)
})
