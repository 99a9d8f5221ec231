/*
 * Checks that a hand led to the floor turns without a leap, both as its wrist passes under the
 * shoulder and at the very start of its way. The tests share one posed body, so each sets its pose
 * before reading from it.
 */
import { expect, it } from 'vitest'
import { flatRig } from '../../../test/fixtures/anatomy'
import { DEG, zeroAngles } from '../body/joint-angles'
import { PoseBody } from '../body/pose-body'
import { PoseProblem } from '../solve/pose-solve'
import { PosedBody } from '../solve/posed-body'
import { hold, holdUnder } from './hand-hold'

const posed = new PosedBody(new PoseProblem(new PoseBody(flatRig())).volumes)

it('never flips a hand on the floor as a nearly straight arm passes over it', () => {
  const { U, F, L } = posed.volumes.body
  posed.set(zeroAngles())
  const flat = holdUnder(posed, 'l')
  const shoulder = posed.pose.at.get('upperArm.l')!.clone()
  const arm = shoulder.distanceTo(posed.pose.at.get('hand.l')!)
  const under = shoulder.addScaledVector(U, -0.95 * arm).addScaledVector(L, -0.05)
  const turns = Array.from({ length: 120 }, (_, i) => {
    // From 15 cm behind the shoulder to nearly 15 cm before it, 2.5 mm a step.
    const wrist = under.clone().addScaledVector(F, i * 0.0025 - 0.15)
    const angles = zeroAngles()
    hold(posed, angles, 'l', { ...flat, wrist: wrist.toArray() }, 1)
    posed.set(angles)
    return posed.pose.P.get('hand.l')!.clone()
  })
  const steps = turns.slice(1).map((turn, i) => turn.angleTo(turns[i]) / DEG)
  expect(Math.max(...steps)).toBeLessThan(30)
})

it.each([-9, 0, 20])('leads a hand on from where it is, its elbow bent by %i degrees', (flex) => {
  const angles = zeroAngles()
  angles.l.shoulder = { raise: 60, plane: 70, rot: 10 }
  angles.l.elbow.flex = flex
  posed.set(angles)
  const before = posed.pose.P.get('hand.l')!.clone()
  // A share of 0 would return at once; this tiny one solves shoulder and elbow afresh while the
  // hand has hardly moved.
  hold(posed, angles, 'l', holdUnder(posed, 'l'), 1e-6)
  posed.set(angles)
  expect(posed.pose.P.get('hand.l')!.angleTo(before) / DEG).toBeLessThan(20)
})
