/*
 * Checks which texts ask for a new look, with the wish left in them, and how the ranking is
 * credited.
 */
import { expect, test } from 'vitest'
import { lookCommand, stylingLabel } from './look-command'

// Empty text is a request without a wish, null is no request. One leading filler goes: "for a
// party!" leaves "a party!".
test.each([
  ['Try a new look: something beachy', 'beachy'],
  ['please try new look', ''],
  ['give yourself a new look for a party!', 'a party!'],
  ['试试新造型，红色的', '红色的'],
  ["don't try a new look", null],
  ['what is a new outfit', null],
  ['不要换造型', null],
  ['a nice look', null],
])('%s asks for %j', (text, prompt) => {
  expect(lookCommand(text)?.prompt ?? null).toBe(prompt)
})

test('says who ordered the looks', () => {
  const provider = { source: 'local', reason: 'paused', candidates: 24 } as const
  expect(stylingLabel(provider)).toBe('Stylist rules · 24 looks · Rulo is paused for a moment')
  // The reason "paused" is still set here, but a ranking by `rulo` ignores it.
  expect(stylingLabel({ ...provider, source: 'rulo', latencyMs: 80 })).toBe('Rulo ranked 24 looks · 80 ms')
})
