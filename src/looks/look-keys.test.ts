/*
 * Checks which keys of a selection a look may set and which stay as they were, then what the
 * garment, swatch and built-in look helpers make of the same outfit. The tests share one worn
 * selection and one character's rules, and variants are spread copies, so no test relies on
 * another having run.
 */
import { expect, test } from 'vitest'
import { SARAH_CATALOGUE } from '../../test/fixtures/sarah-catalogue'
import type { LookSelection } from '../options/look-selection'
import { builtinLooks, builtinPictureRevision } from './builtin-looks'
import { isLookKey, lookSelection, sameLook } from './look-keys'
import { rulesFor } from './look-rules'
import { garmentsOf, lookSwatches } from './worn-garments'

const SARAH = rulesFor('sarah')
const WORN: LookSelection = {
  body: 'Ps007.stand',
  outfit: 'casual',
  prop: 'bag',
  lighting: 'classic',
  expression: 'smile',
  'texture:skin': 'sarah-original/skin-002',
  'texture:top': 'sarah-original/top-040',
}

test('a composed look changes her clothes and makeup, not her face, her skin tone, the light or her stance', () => {
  const dress = {
    outfit: 'dress',
    expression: 'sad',
    lighting: 'soft',
    'texture:skin': 'sarah-original/skin-000',
  }
  const look = { selection: dress as LookSelection }
  const { 'texture:top': _, ...kept } = WORN
  // The worn top goes because the look doesn't name one, and the skin passes only because skin-000
  // and the worn skin-002 share a makeup group.
  expect(lookSelection(look, WORN, SARAH, { generated: true })).toEqual({
    ...kept,
    outfit: 'dress',
    'texture:skin': 'sarah-original/skin-000',
    prop: '',
  })
  // A bare selection works like a record that holds one. skin-003 is outside the group of
  // skin-002, so the worn skin stays.
  const other = { outfit: 'dress', 'texture:skin': 'sarah-original/skin-003' }
  expect(lookSelection(other, WORN, SARAH, { generated: true })['texture:skin']).toBe(
    'sarah-original/skin-002',
  )
  // Without the generated flag the face and the light come along, but no makeup group is looked
  // up, so even skin-000 is refused.
  expect(lookSelection(look, WORN, SARAH)).toMatchObject({
    expression: 'sad',
    lighting: 'soft',
    'texture:skin': 'sarah-original/skin-002',
  })
})

test('two looks are the same whatever the makeup', () => {
  const other: LookSelection = { ...WORN, 'texture:skin': 'sarah-original/skin-000', prop: '' }
  expect(sameLook(WORN, other, SARAH)).toBe(true)
  // Lighting counts in the plain comparison and is left out of the generated one, hence false,
  // then true.
  const lit: LookSelection = { ...WORN, lighting: 'soft' }
  expect([sameLook(WORN, lit, SARAH), sameLook(WORN, lit, SARAH, { generated: true })]).toEqual([false, true])
})

// Slots are matched whole: bag is a held thing, baggy-jeans isn't. Brows belong to a look for zov
// because its rules count them as hair, which takes them off the default identity slots.
test.each([
  ['zov', 'texture:brows', true],
  ['sarah', 'texture:brows', false],
  ['cute-cat', 'texture:brows', false],
  ['sarah', 'texture:bag', false],
  ['sarah', 'texture:baggy-jeans', true],
  ['sarah', 'prop', false],
])('%s: %s belongs to a look: %s', (id, key, belongs) => {
  expect(isLookKey(key, rulesFor(id))).toBe(belongs)
})

test('an authored outfit is told apart into her garments, and a card shows their colours', () => {
  const worn = (selection: LookSelection) => garmentsOf(SARAH_CATALOGUE, selection)?.map(({ id }) => id)
  expect(worn({})).toEqual(['tie-top', 'chain-pants', 'sandals'])
  expect(worn({ outfit: 'dress' })).toEqual(['brief', 'dress', 'strap-heels'])
  expect(worn({ outfit: 'swimwear' })).toEqual(['bikini'])
  expect(worn({ garments: 'dress+cape' })).toBeUndefined()
  expect(lookSwatches(SARAH_CATALOGUE, WORN)).toEqual(['#252528', '#6a7ea1', '#f3f0ea'])
})

test('the signature look stands for its outfit until it colours it', () => {
  const ids = (defaults: LookSelection | null) => builtinLooks(SARAH_CATALOGUE, defaults).map(({ id }) => id)
  const outfits = ['tactical', 'dress', 'swimwear'].map((id) => `builtin:${id}`)
  // A pose in the defaults doesn't count as colouring, so casual isn't listed a second time.
  expect(ids({ outfit: 'casual', body: 'sit' })).toEqual(['builtin:signature', ...outfits])
  expect(ids(WORN)).toEqual(['builtin:signature', 'builtin:casual', ...outfits])
  const [original] = builtinLooks(SARAH_CATALOGUE, null)
  expect(original).toMatchObject({
    name: 'Original look',
    selection: { expression: 'neutral', lighting: 'soft' },
  })
})

test('new pictures are due when the default look changes, not when her stance does', () => {
  const revision = (look: LookSelection) => builtinPictureRevision('r'.repeat(60), look, SARAH)
  // 51 of the 60 characters remain, then a dot and eight hex digits, so the result is again 60
  // long.
  expect(revision(WORN)).toMatch(/^r{51}\.[0-9a-f]{8}$/)
  expect(revision({ ...WORN, body: '', prop: '' })).toBe(revision(WORN))
  expect(revision({ ...WORN, outfit: 'dress' })).not.toBe(revision(WORN))
})
