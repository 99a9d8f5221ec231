/*
 * Checks how far HandsOffHips shifts a wrist that lies a known depth inside an envelope. The
 * envelope is sized from where the bent arm's wrist stands, then the guard runs over simulated
 * time. That clock carries on between calls, so a row's three checks follow one another.
 */
import { Quaternion, Vector3 } from 'three'
import { expect, it } from 'vitest'
import { bodyAvatar, boneModel, restOf } from '../../../test/fixtures/body'
import { Avatar3DOptions } from '../../options/avatar3d-options'
import type { HandEnvelope } from '../../skin/cloth/clearance-config'
import { rootsOf, turnGroup } from '../turn-group'
import { worldPlace } from '../turns'
import { HandsOffHips } from './hands-off-hips'

/** It acts 14 mm farther out than it was authored. */
const EXTRA = 0.014

/** A figure whose left wrist lies so deep inside an envelope that is carried by her hips (metres). */
function reaching(depth: number) {
  const model = boneModel()
  const avatar = bodyAvatar(model)
  const { lowerArm, hand, finger } = avatar.boneGroups
  avatar.root.updateMatrixWorld(true)
  // Stretched, she couldn't reach farther out.
  const bend = new Quaternion().setFromAxisAngle(new Vector3(1, 0, 0), -0.6)
  const forearm = rootsOf(lowerArm.l, hand.l, finger.l)
  turnGroup(forearm, worldPlace(avatar.bones.lowerArm.l!, new Vector3()), bend)
  avatar.options = new Avatar3DOptions(avatar, { version: 1, rest: restOf(model), poses: [] })
  avatar.options.captureIdle()
  const wrist = avatar.bones.hand.l!
  // Emptied before the layer collects its points, so the wrist alone counts.
  finger.l.length = 0
  const start = worldPlace(wrist, new Vector3())
  // The layer adds EXTRA back, so the surface lies `depth` beyond the wrist: 10 mm for 0.01.
  const across = Math.abs(start.x) + depth - EXTRA
  const envelope: HandEnvelope = {
    bone: 'root.x',
    bottom: start.y - 0.2,
    top: start.y + 0.2,
    radiusBottom: [across, 1],
    radiusTop: [across, 1],
    centerXZ: [0, start.z],
  }
  const layer = new HandsOffHips(avatar, envelope, avatar.bones.hips!)
  let now = 0
  const after = (seconds: number) => {
    for (const end = now + seconds * 1000; now < end; now += 20) layer.guard(now)
    return worldPlace(wrist, new Vector3()).x - start.x
  }
  return after
}

// Up to 10 mm deep the shift is depth² / 0.02, so 0.005 gives 0.00125; deeper, it is 5 mm less
// than the depth.
it.each([
  [0.01, 0.005],
  [0.005, 0.00125],
  [0.03, 0.025],
  [-0.001, 0],
])('takes a wrist that is %s m deep out by %s m, and no farther however long it stays', (depth, out) => {
  const after = reaching(depth)
  // Guard ran at 0 and 20 ms, and the first call has no time step.
  expect(after(0.04)).toBeLessThan(out / 2 + 1e-9)
  expect(after(1)).toBeCloseTo(out, 4)
  expect(after(4)).toBeCloseTo(out, 4)
})
