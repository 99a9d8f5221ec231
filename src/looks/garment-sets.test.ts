/*
 * Pins down which garments go together for each character. One table fixes the number of generated
 * sets and their ends, another the exact problems of chosen keys, and the last test how a key is
 * read.
 */
import { expect, test } from 'vitest'
import { garmentKey, garmentProblems, garmentSets, parseGarments } from './garment-sets'
import { rulesFor } from './look-rules'

// Columns are character, count, first key and last key. The last defaults to the first, which
// suits a single set; without a first key only the count and uniqueness are checked.
test.each<[string, number, string?, string?]>([
  ['sarah', 13, 'tie-top+chain-pants+sandals', 'brief+dress+coat+chain-heels'],
  ['zov', 33],
  ['iselda', 10],
  ['ming-mei', 9],
  ['seraphim', 5],
  ['father', 1, 'sweater+jeans+canvas-shoes'],
  ['tim', 2, 'jeans+coat+boots', 'vest+jeans+boots'],
  ['cute-cat', 0],
])('%s can wear %i sets', (id, count, first, last = first) => {
  const sets = garmentSets(rulesFor(id)).map(garmentKey)
  expect(sets).toHaveLength(count)
  // A repeated set could still give the right length, so distinct keys are counted too.
  expect(new Set(sets).size).toBe(count)
  if (first) expect([sets[0], sets.at(-1)]).toEqual([first, last])
})

const BIKINI = 'Fem-A_Bot_Ac_BknBrzl_1'

// Problems are compared as a whole list, so their wording and order matter, and an empty list
// means the set can be worn.
test.each([
  [
    'sarah',
    'coat',
    ['not dressed: needs a onepiece or a top and a bottom', 'no shoes', 'coat needs tie-top or dress'],
  ],
  ['sarah', 'bikini', []],
  ['sarah', 'brief+bikini', ['brief needs dress', `bikini and brief share ${BIKINI}`]],
  ['sarah', 'tie-top+bikini+sandals', ['a onepiece with a top', 'bikini cannot be worn with feet']],
  ['zov', 'tshirt+skirt+jeans+boots', ['two bottom garments: skirt and jeans']],
  ['zov', 'tshirt+jeans+coat+boots', ['coat cannot be worn with top']],
  ['zov', 'dress+coat+heels', []],
  [
    'zov',
    'tshirt+jeans+legwarmers+sneakers',
    [
      'jeans cannot be worn with legwarmers',
      'legwarmers needs boots',
      'legwarmers cannot be worn with jeans',
    ],
  ],
  ['iselda', 'dress-top+long-skirt+shoes', ['missing base layer panties']],
  [
    'seraphim',
    'bodysuit+light-armor+choker+flight-boots',
    ['light-armor needs flight-suit', 'light-armor cannot be worn with choker'],
  ],
])('%s in %s', (id, key, problems) => {
  const rules = rulesFor(id)!
  expect(garmentProblems(rules, parseGarments(rules, key))).toEqual(problems)
})

test('a key is read in any order, each garment once, and not at all when it names something else', () => {
  const rules = rulesFor('sarah')
  const read = (key: string) => garmentKey(parseGarments(rules, key) ?? [])
  expect(read('+dress+brief++dress')).toBe('brief+dress')
  // Empty names between plus signs are skipped, yet a key needs at least one garment, and one
  // unknown name spoils it all. The last key names only a dress but is refused with its 400 plus
  // signs, so skipping has a limit.
  for (const key of ['', '++', 'dress+cape', `dress+${'+'.repeat(400)}`])
    expect(parseGarments(rules, key)).toBeNull()
})
