/*
 * Plays changes of pose on a moving figure and checks the recorded moments for faults in feet,
 * balance and arms; the last test asks for the poses on the way instead. Each test has its own
 * figure, and its recordings are awaited one by one because each change sets out from where the
 * one before ended.
 */
import { expect, it } from 'vitest'
import { imbalance } from '../../../test/fixtures/balance'
import { faultsOf } from '../../../test/fixtures/move-faults'
import { type Moment, MovingSarah } from '../../../test/fixtures/moving-sarah'
import { createPoseTransition } from '../../options/avatar3d-pose-transition'
import { SIDES } from '../../skeleton/sides'

it('gets from each of her stances to every other without sliding a foot or a knee that bears her', async () => {
  const sarah = new MovingSarah()
  const { bones, poses } = sarah.options
  const stances = [...poses.values()].filter(({ group }) => group === 'body').map(({ id }) => id)
  // Going there and back leaves her in `one` again, ready for the next partner. With A, B and C
  // the checked changes are A-B, B-A, A-C, C-A, then B-C and C-B.
  for (const [i, one] of stances.entries()) {
    await sarah.record({ stance: one })
    for (const other of stances.slice(i + 1)) {
      for (const stance of [other, one]) {
        const faults = faultsOf(bones, await sarah.record({ stance }))
        for (const what of ['foot slides', 'knee slides', 'leaps', 'sinks'] as const)
          expect(faults.get(what), `${one} and ${other}`).toBeUndefined()
      }
    }
  }
}, 180_000)

it('has something under her weight all the way from her feet to a seat on the floor, and back', async () => {
  const sarah = new MovingSarah()
  await sarah.record({ stance: 'natural' })
  for (const stance of ['Ps005.sit', 'natural']) {
    const moments = await sarah.record({ stance })
    // A moment without a measure counts as 0, so it can't break the limit.
    const off = imbalance(sarah.director.anatomy.problem!.volumes, moments).map((metres) => metres ?? 0)
    expect(Math.max(...off)).toBeLessThan(0.3)
  }
})

it('holds neither arm out like a wing as she sits down with her legs out, and as she gets up', async () => {
  const sarah = new MovingSarah()
  await sarah.record({ stance: 'natural' })
  // Element 13 is a matrix's y translation. Both lists follow `SIDES`, so an index pairs a
  // shoulder with the hand of its own side.
  const heights = (name: string, { bones }: Moment) =>
    SIDES.map(
      (side) => bones[sarah.options.bones.findIndex((bone) => bone.name === `${name}.${side}`)].elements[13],
    )
  for (const stance of ['Ps005.sit', 'natural']) {
    for (const moment of await sarah.record({ stance })) {
      const shoulders = heights('c_arm_stretch', moment)
      for (const [i, hand] of heights('hand', moment).entries())
        expect(shoulders[i] - hand).toBeGreaterThan(0.15)
    }
  }
})

it('gets up from her shins over a knee', async () => {
  const sarah = new MovingSarah()
  const { options } = sarah
  await sarah.record({ pose: 'seiza' })
  const way = options.footing!.stops(options.drawn, options.idle, (from, to, share) =>
    createPoseTransition(options.bones, from, to).sample(share),
  )
  // No way at all fails here too, as undefined has no length.
  expect(way?.poses).toHaveLength(3)
})
