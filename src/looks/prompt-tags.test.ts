/*
 * Pins down how free text in English or Chinese is read: into occasions, colours and hair by
 * `promptTags`, and into kinds of garment by `garmentWishes`. The last test goes one step further,
 * to the garments of a given character, which `wishFor` splits into wanted and missing.
 */
import { expect, test } from 'vitest'
import { garmentWishes, wishFor } from './garment-wishes'
import { rulesFor } from './look-rules'
import { promptTags } from './prompt-tags'

// The last row puts "red" at characters 201 to 203, past the 200 that are read.
test.each([
  ['a cozy winter evening in dark red', ['winter', 'cozy', 'evening'], ['red', 'dark']],
  ['a skirt and a tank top', [], []],
  ['a tan coat for skiing? No: ski wear', ['winter'], ['brown']],
  ['by the ocean', ['beach'], ['blue']],
  ['by the ocean in white', ['beach'], ['white']],
  ['海边派对，粉色', ['beach', 'party'], ['pink']],
  [`${' '.repeat(200)}red`, [], []],
])('%s', (text, tags, colors) => {
  const reading = promptTags(text)
  // Order counts: tags follow the occasion table and not the text, so "cozy winter evening" gives
  // winter first. Shades come after the colour families, so "dark red" gives red, then dark.
  expect([[...reading.tags], reading.colors]).toEqual([tags, colors])
})

test('hair has a colour only when it is named, and a surprise is only what asks for nothing else', () => {
  expect(promptTags('red dress')).toMatchObject({ hair: false, hairColor: '' })
  expect(promptTags('red hair')).toMatchObject({ hair: true, hairColor: 'red' })
  // No separate word "hair" stands here to look beside, so the whole text is searched for the
  // colour.
  expect(promptTags('a redhead')).toMatchObject({ hair: true, hairColor: 'red' })
  for (const text of [undefined, ' ', 'Surprise me!!', '随便来一套'])
    expect(promptTags(text).empty).toBe(true)
  expect(promptTags('surprise me with something red').empty).toBe(false)
})

test.each([
  ['pink jeans and a top', ['jeans', 'top']],
  ['boots with a dress', ['dress', 'boots']],
  ['denim pants', ['jeans']],
  ['a raincoat', ['coat']],
  ['dress up, dressed, she dresses well', []],
  ['three dresses', ['dress']],
  ['on top of the world, top left', []],
  ['a crop top, tops', ['top']],
  ['裙子', ['skirt-or-dress']],
  ['连衣裙', ['dress']],
  ['长裙礼服', ['dress']],
  ['短裤', ['shorts']],
  ['黑色裤子', ['pants']],
])('%s names %j', (text, kinds) => {
  expect(garmentWishes(text).map(({ kind }) => kind)).toEqual(kinds)
})

test('a garment she lacks is answered by the nearest that she has', () => {
  expect(wishFor(rulesFor('iselda'), 'a dress')).toEqual({
    wanted: [],
    missing: [{ kind: 'dress', say: 'a dress', ids: ['long-skirt', 'short-skirt'] }],
  })
  expect(wishFor(rulesFor('ming-mei'), 'trousers and a hat').missing.map(({ ids }) => ids)).toEqual([
    ['sports-shorts', 'casual-shorts'],
    [],
  ])
  // By its label, never by its id.
  expect(wishFor(rulesFor('iselda'), 'a top').wanted[0]!.ids).toContain('dress-top')
})
