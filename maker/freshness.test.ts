import { mkdtemp, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { makingKey, missingFiles } from './freshness'

test('a part is out of date when anything it imports changes, even far away, and only then', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'freshness-'))
  const put = (name: string, text: string) => writeFile(join(folder, name), text)
  await put('part.ts', "import { a } from './near'\nexport const make = a")
  await put('near.ts', "import type { B } from './far'\nexport const a = 1 as B")
  await put('far.ts', 'export type B = number')
  await put('other.ts', 'export const unrelated = 1')
  const key = () => makingKey(join(folder, 'part.ts'))
  const before = await key()
  await put('other.ts', 'export const unrelated = 2')
  expect(await key()).toBe(before)
  await put('far.ts', 'export type B = 1')
  expect(await key()).not.toBe(before)
  expect(await missingFiles(folder, ['near.ts'])).toBe(false)
  expect(await missingFiles(folder, ['near.ts', 'gone.ts'])).toBe(true)
})
