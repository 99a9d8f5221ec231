import { mkdtemp } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { PNG } from 'pngjs'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { Lab } from './browser/stage'
import { writeBoard } from './fixtures/board'

let lab: Lab

beforeAll(async () => {
  const folder = await mkdtemp(join(tmpdir(), 'characters-'))
  await writeBoard(folder)
  lab = await Lab.open({ characters: folder, data: folder })
})
afterAll(() => lab?.close())

test('compressed textures reach the picture under the content policy of the page', async () => {
  const stage = await lab.stage({ character: 'board', width: 300, height: 300 })
  await stage.until('ready')
  await stage.call('visible', true)
  await stage.until('shown')
  await wait(600) // the picture fades in
  const shot = PNG.sync.read(await stage.page.screenshot({ omitBackground: true }))
  const pixel = (x: number, y: number) => [...shot.data.subarray((y * 300 + x) * 4, (y * 300 + x) * 4 + 4)]
  const [left, right, corner] = [pixel(110, 150), pixel(190, 150), pixel(2, 2)]
  expect(left[1]).toBeGreaterThan(left[0] + 60)
  expect(right[0]).toBeGreaterThan(right[1] + 60)
  expect(corner[3]).toBe(0)
  await stage.close()
})
