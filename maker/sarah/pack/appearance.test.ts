import { expect, test } from 'vitest'
import { hasFile, readPacks, variantFile } from '../../../src/options/appearance-packs'
import { packIndex } from './appearance'

test('the page finds every colour of the pack under the number that others know it by', async () => {
  const index = JSON.parse(JSON.stringify(await packIndex(async () => 1)))
  const [pack] = readPacks(index, new URL('http://localhost/appearance/library.json'))
  const textures = pack!.items.filter(({ kind }) => kind === 'texture')
  expect(textures.map(({ id }) => Number(id.slice(-3)))).toEqual(Array.from({ length: 74 }, (_, i) => i))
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
  for (const { id, file, solid } of pack!.items)
    expect(solid ?? hasFile(pack!, variantFile(pack!, file!, 1024)), id).toBeTruthy()
})
