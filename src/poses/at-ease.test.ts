/*
 * Records a stance, lets her rest in it, and measures how far her bones travel. Hips and hanging
 * hands must move, while feet stay on their spot and resting hands stay on what they touch.
 */
import { Vector3 } from 'three'
import { expect, it } from 'vitest'
import { MovingSarah } from '../../test/fixtures/moving-sarah'

it.each([
  { stance: 'Ps007.stand', hangs: ['hand.l', 'hand.r'], rests: {} },
  { stance: 'Ps010.stand', hangs: ['hand.r'], rests: { 'hand.l': 'root.x' } },
  { stance: 'Ps011.stand', hangs: [], rests: { 'hand.l': 'hand.r' } },
  { stance: 'Ps012.stand', hangs: [], rests: { 'hand.l': 'c_forearm_stretch.r' } },
])('changes legs in $stance: hands that hang go along, her feet and resting hands stay', async (stands) => {
  const sarah = new MovingSarah()
  const { bones } = sarah.options
  await sarah.record(stands)
  const moments = sarah.rest(40)
  const indexOf = (name: string) => bones.findIndex((bone) => bone.name === name)
  const place = (moment: number, name: string, on?: string) => {
    const world = moments[moment]!.bones
    const at = new Vector3().setFromMatrixPosition(world[indexOf(name)]!)
    // Seen from the bone it rests on, a hand that rides along stands still. The clone keeps the
    // recorded matrix from being inverted for later measurements.
    return on ? at.applyMatrix4(world[indexOf(on)]!.clone().invert()) : at
  }
  const farthest = (name: string, on?: string) =>
    Math.max(...moments.map((_, i) => place(i, name, on).distanceTo(place(0, name, on))))

  for (const name of ['root.x', ...stands.hangs]) expect(farthest(name), name).toBeGreaterThan(0.05)
  for (const foot of ['foot.l', 'foot.r']) expect(farthest(foot), foot).toBeLessThan(1e-3)
  for (const [hand, on] of Object.entries(stands.rests)) expect(farthest(hand, on), hand).toBeLessThan(1e-3)
  for (const { name } of bones) {
    // Measured from one moment to the next, unlike `farthest`: drifting by 0.05 therefore takes
    // more than 25 moments, and a sudden leap fails.
    const fastest = Math.max(...moments.slice(1).map((_, i) => place(i + 1, name).distanceTo(place(i, name))))
    expect(fastest, name).toBeLessThan(0.002)
  }
})
