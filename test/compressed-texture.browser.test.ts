import { PNG } from 'pngjs'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { Lab } from './browser/stage'
import { writeBoard } from './fixtures/board'

let lab: Lab
beforeAll(async () => {
  lab = await Lab.open(writeBoard)
})
afterAll(() => lab?.close())

test('compressed textures reach the picture under the content policy of the page', async () => {
  const stage = await lab.stage({ character: 'board', width: 300, height: 300 })
  await stage.until('ready')
  await stage.call('visible', true)
  await stage.until('shown')
  const colours = async () => {
    const shot = PNG.sync.read(await stage.page.screenshot({ omitBackground: true }))
    return [110, 190, 2].map((x) => {
      const [red, green, , alpha] = shot.data.subarray((150 * 300 + x) * 4)
      return !alpha ? 'nothing' : red > green + 60 ? 'red' : green > red + 60 ? 'green' : 'grey'
    })
  }
  // She fades in.
  await expect.poll(colours).toEqual(['green', 'red', 'nothing'])
  await stage.close()
})
