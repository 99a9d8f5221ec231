import { expect, it } from 'vitest'
import { faultsOf } from '../../../test/fixtures/move-faults'
import { MovingSarah } from '../../../test/fixtures/moving-sarah'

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
