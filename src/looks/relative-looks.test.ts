/*
 * Runs `relativeLooks` against a fixture catalogue and checks both halves of its result: the
 * looks, best first, and the notes for the user. Most tests go through `change`, which starts from
 * one white and black outfit unless another base is given. Together they cover changes that
 * succeed, changes that only come near, and a character with nothing to change.
 */
import { expect, test } from 'vitest'
import { SARAH_CATALOGUE } from '../../test/fixtures/sarah-catalogue'
import type { LookSelection } from '../options/look-selection'
import { relativeLooks } from './relative-looks'

const worn = (top: string, pants: string): LookSelection => ({
  outfit: 'casual',
  accessory: 'none',
  'texture:top': `sarah-original/${top}`,
  'texture:pants': `sarah-original/${pants}`,
  'texture:sandals': 'sarah-original/sandals-047',
})
const WHITE_ON_BLACK = worn('top-039', 'pants-036')
/**
 * No seed is passed, so each call runs with the default of 1.
 */
const change = (direction: string, prompt = '', base = WHITE_ON_BLACK) =>
  relativeLooks(SARAH_CATALOGUE, { base, direction, prompt })

test.each(['brighter', 'darker', 'more_formal', 'warmer', 'lighter', 'simpler', 'cuter'])(
  '%s',
  (direction) => {
    const { looks, notes, base } = change(direction)
    expect(looks[0]!.relative).toMatchObject({ direction, closest: false })
    expect(looks[0]!.relative!.gain).toBeGreaterThan(0.05)
    // Ids are given anew by place after sorting, so look-0 is the best answer whatever the
    // generator called it.
    expect(looks.map(({ id }) => id)).toEqual(looks.map((_, i) => `look-${i}`))
    expect(notes).toEqual([])
    expect(base).toBe('Wearing white tie-front top, black chain-belt jeans, black sneakers.')
  },
)

test('another colour is the same clothes in another colour', () => {
  const { looks } = change('another_colour')
  // The loop below would pass on an empty list, so the length is checked first.
  expect(looks.length).toBeGreaterThan(1)
  for (const { garments } of looks) expect(garments).toEqual(['tie-top', 'chain-pants', 'sandals'])
})

test('a colour that her clothes lack is worn in others, and she says so', () => {
  const { looks, notes } = change('another_colour', 'brown', { outfit: 'dress', accessory: 'none' })
  expect(looks[0]!.garments).toContain('coat')
  // The verb depends on the label's ending: "dress" ends in a double s and takes "doesn't", while
  // "jeans" would take "don't".
  expect(notes).toEqual(["Sarah's v-neck dress doesn't come in brown."])
  const assets = SARAH_CATALOGUE.assets.filter(({ id }) => !/-(?:087|094)$/.test(id))
  const request = { base: WHITE_ON_BLACK, direction: 'another_colour', prompt: 'purple' }
  // With those two assets gone no candidate comes in purple, which gives this note instead of one
  // about the clothes that she wears.
  expect(relativeLooks({ ...SARAH_CATALOGUE, assets }, request).notes).toContain(
    'Sarah has nothing purple to wear.',
  )
  // Silence takes two things here: some candidate has the colour, and the best look is a real
  // answer and not merely the closest.
  expect(change('another_colour', 'completely black').notes).toEqual([])
})

test('one piece is changed and the rest stays as it is', () => {
  // 'none' is no key of `DIRECTIONS`, so the request falls back to `swap_piece` and the prompt
  // names the piece.
  const { looks } = change('none', 'strap heels instead')
  expect(looks[0]!.relative!.direction).toBe('swap_piece')
  expect(looks[0]!.selection).toMatchObject({
    'texture:top': WHITE_ON_BLACK['texture:top'],
    'texture:pants': WHITE_ON_BLACK['texture:pants'],
  })
  expect(looks[0]!.garments.slice(0, 2)).toEqual(['tie-top', 'chain-pants'])
})

test('where nothing goes further, the nearest is shown as that', () => {
  const dressiest: LookSelection = { garments: 'brief+dress+strap-heels', outfit: 'dress' }
  const { looks, notes } = change('more_formal', '', dressiest)
  expect(looks[0]!.relative!.closest).toBe(true)
  expect(notes).toEqual(["Sarah's wardrobe has nothing dressier than this, so this is the closest."])
})

test('nobody who wants her more casual gets her bikini', () => {
  const { looks, notes } = change('less_formal')
  expect(looks.filter(({ garments }) => garments.includes('bikini'))).toEqual([])
  // This wording also proves that a look was found, since without one the note would end in "that
  // still goes together".
  expect(notes).toEqual(["Sarah's wardrobe has nothing more casual than this, so this is the closest."])
  expect(change('less_formal', 'for the beach').looks[0]!.garments).toContain('bikini')
})

test('without clothes there is nothing to change', () => {
  // A character without garments is answered before the base is measured, so an empty selection
  // will do and the result has no `base`.
  const catalogue = { ...SARAH_CATALOGUE, characterId: 'cute-cat' }
  expect(relativeLooks(catalogue, { base: {}, direction: 'darker' })).toEqual({ looks: [], notes: [] })
})
