import { expect, test } from 'vitest'
import measured from '../../../src/looks/sarah-swatches.json' with { type: 'json' }
import { hasFile, readPacks, variantFile } from '../../../src/options/appearance-packs'
import { packIndex } from './appearance'
import { swatches } from './swatches'

// Every file counts as one byte long. The trip through JSON drops undefined fields, as it does for
// the page.
test('the page finds every colour of the pack under the number that others know it by', async () => {
  const index = JSON.parse(JSON.stringify(await packIndex(async () => 1)))
  const [pack] = readPacks(index, new URL('http://localhost/appearance/library.json'))
  const textures = pack!.items.filter(({ kind }) => kind === 'texture')
  // Numbers must run from 0 to 94 in this very order, so a gap, a duplicate or a swapped group
  // fails.
  expect(textures.map(({ id }) => Number(id.slice(-3)))).toEqual(Array.from({ length: 95 }, (_, i) => i))
  for (const [id, slot] of [
    ['skin-005', 'skin'],
    ['eyes-016', 'eyes'],
    ['hair-021', 'hair'],
    ['coat-030', 'coat'],
    ['pants-037', 'pants'],
    ['strap-heels-064', 'strap-heels'],
    ['bag-073', 'bag'],
  ])
    expect(textures.find((item) => item.id === `sarah-original/${id}`)?.slot, id).toBe(slot)
  // An item without a solid colour must have a listed file when size 1024 is asked for.
  for (const { id, file, solid } of pack!.items)
    expect(solid ?? hasFile(pack!, variantFile(pack!, file!, 1024)), id).toBeTruthy()
})

test('looks are composed from the colours that the pack has now', () => {
  expect(swatches(), 'Run npx tsx maker/sarah/pack/swatches.ts').toEqual(measured)
  // Her statement prints, and what they are printed on, are known by these very colours elsewhere.
  expect(swatches()).toMatchObject({
    'sarah-original/coat-030': { hex: '#7b6b42', alt: '#9d5529' },
    'sarah-original/pants-037': { hex: '#a85a2a', alt: '#706a44' },
    'sarah-original/coat-028': { hex: '#be6f77' },
    'sarah-original/skin-005': { hex: '#745741' },
  })
})
