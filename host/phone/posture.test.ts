/*
 * Checks both posture helpers against a small hand-made catalogue: one settles which pose counts
 * and judges it by its glyph, the other looks for a library pose's name in a line.
 */
import { expect, it } from 'vitest'
import type { MenuCatalogue } from '../../src/stage/menus'
import { isLow, poseToldIn } from './posture'

/**
 * Without `held` no pose is held and `current.pose` counts; an empty `held` is a held pose with no
 * id, so `isLow` falls back on `taken`.
 */
const menus = (pose: string, held?: string) =>
  ({
    poses: [
      { id: 'stand', glyph: 'stand' },
      { id: 'sit', glyph: 'sit' },
    ],
    current: { pose },
    studio: {
      poses: {
        library: [
          { id: 'lie-back', name: 'Lying down', glyph: 'lie' },
          { id: 'wave', name: 'Waving hello', glyph: 'wave' },
        ],
        mine: [{ id: '7', name: 'On my chair', glyph: 'sit' }],
        holding: held !== undefined,
        current: held ?? '',
      },
    },
  }) as unknown as MenuCatalogue

it.each([
  ['a stance of her own', menus('sit'), 'wave', true],
  ['a pose that she holds over it', menus('sit', ''), 'wave', false],
  ['one that the chat had her take', menus('stand', ''), 'lie-back', true],
  ['one of My Poses', menus('stand', '7'), 'wave', true],
  ['none, after one', menus('stand'), 'lie-back', false],
])('knows from %s whether she is low', (_, catalogue, taken, low) => {
  expect(isLow(catalogue, taken)).toBe(low)
})

it('reads off her answer which pose she took', () => {
  // Case is ignored: "lying down" matches the name "Lying down".
  expect(poseToldIn('Here I am: lying down. Want me to save it to My Poses?', menus(''))).toBe('lie-back')
  expect(poseToldIn('Here you go: green dress.', menus(''))).toBeUndefined()
})
