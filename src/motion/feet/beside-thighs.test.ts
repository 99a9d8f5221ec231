/*
 * Leads one thigh past a resting hand in 40 small steps and checks that `BesideThighs` moves the
 * hand aside and then gives it back. The source is read once, with the thigh 0.25 m behind the
 * wrist. Later poses are built from the rest pose again, so what the wrist is off comes from that
 * frame's `apply` alone.
 */
import { Vector3 } from 'three'
import { expect, it } from 'vitest'
import { bodyAvatar, boneModel, posedBones } from '../../../test/fixtures/body'
import { mapTorso } from '../torso-rig'
import { BesideThighs } from './beside-thighs'
import type { WalkingRig } from './measures'
import { PoseDraft } from './pose-draft'

const model = boneModel()
const bones = posedBones(model)
const rest = bones.map((bone) => bone.rest)
const rig = mapTorso(bones, bodyAvatar(model)) as WalkingRig

const STEP = 0.02 // metres

it('takes a hand along with a thigh that nears it, and lets go of it without a leap once that is past', () => {
  const [arm] = rig.reaches
  const leg = rig.legs.l
  const hands = new BesideThighs([arm], [leg])
  const draft = new PoseDraft(rig)
  const place = (i: number) => new Vector3().setFromMatrixPosition(draft.world[i])
  /** Has the middle of her thigh so far ahead of her wrist, and a little beside it. */
  const stand = (ahead: number) => {
    draft.take(rest).touch(leg)
    const to = place(arm.foot[0]).add(new Vector3(0.05, 0, ahead))
    const by = to.sub(place(leg.thigh[0]).lerp(place(leg.shin[0]), 0.5))
    for (const i of [...leg.thigh, ...leg.shin, ...leg.foot]) draft.world[i].setPosition(place(i).add(by))
  }
  stand(-0.25)
  hands.read(draft)
  const given = place(arm.foot[0])
  const shown = Array.from({ length: 40 }, (_, i) => {
    stand(-0.25 + i * STEP)
    hands.apply(draft)
    return place(arm.foot[0])
  })
  const off = shown.map((wrist) => wrist.distanceTo(given))
  expect(Math.max(...off)).toBeGreaterThan(0.05)
  // Exactly 0, as `apply` skips a hand that lacks nothing: by now the thigh is 0.53 m ahead of the
  // wrist.
  expect(off.at(-1)).toBe(0)
  const moves = shown.slice(1).map((wrist, i) => wrist.distanceTo(shown[i]))
  // The thigh moves 2 cm a step, so the wrist may move up to 4 cm.
  expect(Math.max(...moves)).toBeLessThan(2 * STEP)
})
