/*
 * Feeds readLibrary one library with faults at several depths and checks both what survives and
 * how many warnings come.
 */
import { expect, it } from 'vitest'
import { readLibrary } from './read-library'

it('leaves out only what is wrong in a library, and tells what', () => {
  const left: string[] = []
  const coat = { id: 'coat', nodes: ['coat'] }
  const library = readLibrary(
    {
      version: 1,
      rest: {},
      characterId: 7,
      traits: { longHair: true, clothes: 3 },
      poses: [{ id: 'sit', group: 'body', deltas: {}, label: 5 }],
      outfits: [{ ...coat, label: 12 }, null, { id: 'hat', nodes: 'hat' }],
      props: 'none',
      expressions: [null, { id: 'glad', weights: { smile: 'much' } }],
    },
    (what) => left.push(what),
  )
  expect(library).toEqual({
    version: 1,
    rest: {},
    traits: { longHair: true },
    poses: [{ id: 'sit', group: 'body', deltas: {} }],
    outfits: [coat],
    expressions: [{ id: 'glad' }],
  })
  // One each for characterId, traits.clothes, props, the pose's label, the coat's label, two whole
  // outfits, the null expression and glad's weights.
  expect(left).toHaveLength(9)
})
