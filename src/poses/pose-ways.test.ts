/*
 * Takes a figure from one pose or stance into another and looks for named kinds of fault in the
 * motion recorded on the way. The same figure records the start first, and only the second
 * recording is judged.
 */
import { expect, it } from 'vitest'
import { faultsOf } from '../../test/fixtures/move-faults'
import { MovingSarah } from '../../test/fixtures/moving-sarah'

it.each([
  // From one leg onto the other.
  ['tree-pose', 'running'],
  ['running', 'tree-pose'],
  // Up from one knee, and on into a wide stance without a halt.
  ['superhero-landing', 'warrior-two'],
])('gets from "%s" to "%s" with no leg through the other one, and without a leap', async (from, to) => {
  const sarah = new MovingSarah()
  await sarah.record({ pose: from })
  const faults = faultsOf(sarah.options.bones, await sarah.record({ pose: to }))
  // A kind that did not occur is expected to have no entry at all, so an entry of zero would fail
  // here too.
  for (const what of ['leaps', 'sinks', 'shins too near'] as const) expect(faults.get(what)).toBeUndefined()
})

it.each([
  ['proposal', 'wave'],
  ['proposal', 'chair'],
  ['chair', 'proposal'],
])('steps on its way from "%s" to "%s", and slides neither a foot nor a knee', async (from, to) => {
  const sarah = new MovingSarah()
  await sarah.record({ pose: from })
  const faults = faultsOf(sarah.options.bones, await sarah.record({ pose: to }))
  // Only sliding is judged for these pairs: a leap or a sink on the way would not fail them.
  for (const what of ['foot slides', 'knee slides'] as const) expect(faults.get(what)).toBeUndefined()
})

it.each([
  ['Ps004.sit', 'hands-on-hips'],
  ['Ps008.kneel', 'legs-out-lean-back'],
])('gets from her stance "%s" into the pose "%s" without a leap', async (stance, pose) => {
  const sarah = new MovingSarah()
  await sarah.record({ stance })
  const faults = faultsOf(sarah.options.bones, await sarah.record({ pose }))
  for (const what of ['leaps', 'sinks'] as const) expect(faults.get(what)).toBeUndefined()
})
