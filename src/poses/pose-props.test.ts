/*
 * Builds the stool for a solved sitting pose and compares its bounding box with the body's
 * capsules, then plays frames to see it stay and go. The body must have its angles set before
 * take, which measures it there and then.
 */
import { Box3, Group } from 'three'
import { expect, it } from 'vitest'
import { flatRig } from '../../test/fixtures/anatomy'
import { PoseBody } from './body/pose-body'
import { PoseProps } from './pose-props'
import { PoseProblem } from './solve/pose-solve'
import { PosedBody } from './solve/posed-body'
import { poseById } from './written/pose-library'

it('bears her hips where her thighs slope down from them', () => {
  const problem = new PoseProblem(new PoseBody(flatRig()))
  const posed = new PosedBody(problem.volumes)
  const { angles } = problem.solve(poseById('chair')!.solve)
  // Less bend at the hips lets the far ends of the thighs sink. The seat's height counts only
  // their near ends, or it would sink along with them.
  for (const side of ['l', 'r'] as const) angles[side].hip.flex -= 25
  posed.set(angles)
  const model = new Group()
  new PoseProps().take(model, 'sit_chair', () => posed)
  const { a, r } = posed.capsule('thigh.l')
  expect(new Box3().setFromObject(model).max.y).toBeGreaterThan(a.y - r - 0.03)
})

it('puts a stool under her that reaches from her seat to the floor, and takes it away when she is off it', () => {
  const problem = new PoseProblem(new PoseBody(flatRig()))
  const posed = new PosedBody(problem.volumes)
  posed.set(problem.solve(poseById('chair')!.solve).angles)
  const [model, props] = [new Group(), new PoseProps()]
  props.take(model, 'sit_chair', () => posed)
  expect(model.children).toHaveLength(1)
  const { min, max } = new Box3().setFromObject(model)
  const { floor } = problem.body
  // One digit allows 0.05 either way, room for the slanted legs, whose rims dip slightly below the
  // floor.
  expect(min.y).toBeCloseTo(floor, 1)
  expect(max.y).toBeCloseTo(posed.seatHeight(), 1)
  const hips = posed.capsule('pelvis').a
  expect(min.x < hips.x && hips.x < max.x).toBe(true)

  for (let now = 0; now < 2000; now += 16) props.follow('sit_chair', now)
  // She leaves at 2000 and the stool lingers for 700 ms, so it is still there at 2500; then it
  // fades, and is removed once its share falls below 0.01.
  for (let now = 2000; now < 2500; now += 16) props.follow('stand', now)
  expect(model.children).toHaveLength(1)
  for (let now = 2500; now < 5000; now += 16) props.follow('stand', now)
  expect(model.children).toHaveLength(0)
})
