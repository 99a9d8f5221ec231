import { expect, it } from 'vitest'
import { faultsOf } from '../../../test/fixtures/move-faults'
import { MovingSarah } from '../../../test/fixtures/moving-sarah'
import { createPoseTransition } from '../../options/avatar3d-pose-transition'

it('gets from each of her stances to every other without sliding a foot or a knee that bears her', async () => {
  const sarah = new MovingSarah()
  const { bones, poses } = sarah.options
  const stances = [...poses.values()].filter(({ group }) => group === 'body').map(({ id }) => id)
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

it('gets up from stretched legs over her feet, and from her shins over a knee', async () => {
  const sarah = new MovingSarah()
  const { options } = sarah
  const wayUp = () =>
    options.footing!.stops(options.drawn, options.idle, (from, to, share) =>
      createPoseTransition(options.bones, from, to).sample(share),
    )
  await sarah.record({ pose: 'legs-out-lean-back' })
  expect(wayUp()?.poses).toHaveLength(1)
  await sarah.record({ pose: 'seiza' })
  expect(wayUp()?.poses).toHaveLength(3)
})
