/*
 * Checks by name alone that her library's lists agree with the garments made and the poses there
 * are.
 */
import { expect, test } from 'vitest'
import { checkLibrary } from '../../../src/options/character-library'
import { library } from '../library'
import { POSED_BONES } from '../posed-joints'
import { GARMENTS } from './garments'

const { outfits = [], props = [], accessories = [], poses } = library()

// Through JSON and back, functions and undefined fields drop out before the check.
test('the page takes her library as it is', () => {
  expect(() => checkLibrary(JSON.parse(JSON.stringify(library())), POSED_BONES)).not.toThrow()
})

// Outfits may share a garment: each list becomes a set first, so only repeats across lists count.
test('everything she can wear or hold is made, and nothing belongs to two lists', () => {
  const lists = [outfits, props, accessories].map((list) => new Set(list.flatMap(({ nodes }) => nodes)))
  const all = lists.flatMap((nodes) => [...nodes])
  expect(all.toSorted()).toEqual(Object.keys(GARMENTS).toSorted())
  expect(new Set(all).size).toBe(all.length)
})

// A prop without a pose is passed over; one with a pose needs its hands listed too.
test('what she holds has its poses', () => {
  const ids = poses.map(({ id }) => id)
  for (const { pose, hands } of props) if (pose) expect(ids).toEqual(expect.arrayContaining([pose, hands]))
})
