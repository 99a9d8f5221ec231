/*
 * Pins down when a part has to be made again: makingKey must follow the code that runs, and Ledger
 * must trust only a making that was finished. The tests work on real files, each in a temporary
 * folder of its own.
 */
import { mkdtemp, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { Ledger, makingKey } from './freshness'

test('a part is out of date when code that it runs changes, even far away, and only then', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'freshness-'))
  const put = (name: string, text: string) => writeFile(join(folder, name), text)
  await put('part.ts', "import { a } from './near'\nexport const make = a")
  // Reaches far.ts through an import over several lines with a type among its names, which still
  // counts as code that runs.
  await put(
    'near.ts',
    "import type { B } from './types'\nimport {\n  type C,\n  c,\n} from './far'\nexport const a: B = c",
  )
  await put('types.ts', 'export type B = number')
  await put('far.ts', 'export const c = 1')
  const key = () => makingKey(join(folder, 'part.ts'))
  const before = await key()
  // Types leave nothing behind in what is made.
  await put('types.ts', 'export type B = 1')
  expect(await key()).toBe(before)
  await put('far.ts', 'export const c = 2')
  expect(await key()).not.toBe(before)
})

test('a part is fresh once all its files are there, and not when its making was cut short', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'ledger-'))
  const put = (name: string) => writeFile(join(folder, name), '')
  await put('model.bin')
  const ledger = new Ledger(folder)
  ledger.finish('body', 'a', ['model.bin'])
  expect(ledger.isFresh('body', 'a')).toBe(true)
  expect(ledger.isFresh('body', 'b')).toBe(false)
  // Drops the key but keeps the list of files.
  ledger.begin('body')
  expect(ledger.isFresh('body', 'a')).toBe(false)
  // Nothing ever writes gone.bin, so the matching key alone isn't enough.
  ledger.finish('body', 'a', ['model.bin', 'gone.bin'])
  expect(ledger.isFresh('body', 'a')).toBe(false)
  // A full disk, or a run that was ended while it wrote.
  await writeFile(join(folder, '.made.json'), '{ "body": {')
  // Broken JSON is read as an empty ledger instead of throwing.
  expect(ledger.isFresh('body', 'a')).toBe(false)
})

test('what a part made before is left over, unless another part makes it now', async () => {
  const ledger = new Ledger(await mkdtemp(join(tmpdir(), 'ledger-')))
  ledger.finish('body', 'a', ['model.bin', 'cloth.png', 'old.png'])
  ledger.begin('body')
  ledger.finish('cloth', 'a', ['cloth.png'])
  // Of the three files from before, model.bin is made again and cloth.png now belongs to cloth,
  // which leaves old.png. The list from before has to outlast begin for this.
  expect(ledger.finish('body', 'b', ['model.bin'])).toEqual(['old.png'])
})
