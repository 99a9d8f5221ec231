/*
 * Starts the page with small made-up characters and checks what the host gets to see: a picture
 * after it asks for one, or a single error if the character can't be used. The lab serves one
 * temporary folder for all of the tests, and waiting is done in real time.
 */
import { mkdtemp } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { PNG } from 'pngjs'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { writeFixtures } from './fixtures'
import { Lab } from './stage'

let lab: Lab

beforeAll(async () => {
  const folder = await mkdtemp(join(tmpdir(), 'characters-'))
  await writeFixtures(folder)
  lab = await Lab.open({ characters: folder, data: folder })
})
afterAll(() => lab.close())

test('she is drawn only once the app shows her, with compressed textures under the page policy', async () => {
  const stage = await lab.stage({ character: 'board', width: 300, height: 300 })
  await stage.until('ready')
  await wait(500)
  // Being ready isn't being shown: half a second passes so that a message sent too early would be
  // caught.
  expect((await stage.messages()).some(({ type }) => type === 'shown')).toBe(false)

  await stage.call('visible', true)
  await stage.until('shown')
  await wait(600) // the picture fades in
  const shot = PNG.sync.read(await stage.page.screenshot({ omitBackground: true }))
  // Four bytes a pixel, row by row: (110, 150) begins at (150 * 300 + 110) * 4 = 180,440.
  const pixel = (x: number, y: number) => [...shot.data.subarray((y * 300 + x) * 4, (y * 300 + x) * 4 + 4)]
  const [left, right, corner] = [pixel(110, 150), pixel(190, 150), pixel(2, 2)]
  expect(left[1]).toBeGreaterThan(left[0] + 60)
  expect(right[0]).toBeGreaterThan(right[1] + 60)
  // Beside her the page stays transparent, which the screenshot keeps by `omitBackground`.
  expect(corner[3]).toBe(0)
  await stage.close()
})

test.each([
  ['nobody', /^The character isn't available \(404\)$/],
  ['flat', /^The character is not a 3D avatar$/],
  ['torn', /JSON/],
  ['noise', /./],
])('a character that is %s gives one clear error', async (character, message) => {
  const stage = await lab.stage({ character })
  await stage.until('error')
  // Leaves time for a second error to come, which the count below would catch.
  await wait(300)
  const errors = (await stage.messages()).filter(({ type }) => type === 'error')
  expect(errors).toHaveLength(1)
  expect(errors[0].message).toMatch(message)
  expect(await stage.call('clips')).toEqual([])
  expect(await stage.call('catalogue')).toBeNull()
  await stage.close()
})
