import { readFileSync } from 'node:fs'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { simulatedClock } from './browser/simulation'
import { Lab } from './browser/stage'

let lab: Lab
beforeAll(async () => {
  lab = await Lab.open()
})
afterAll(() => lab?.close())

/** A synthesiser's "Papa. Boom, boom. Maaa". */
const speech = readFileSync(new URL('./fixtures/speech.pcm', import.meta.url)).toString('base64')

it('reads a reply in the worker and shows its mouth shapes in time', async () => {
  const before = await simulatedClock()
  const stage = await lab.stage({ before, query: { frames: '1' }, width: 64, height: 64 })
  const { page, until, messages } = stage
  await until('ready')
  await stage.call('visible', true)
  // It comes after her programs are compiled, which takes time of the page's.
  const prepared = async () => {
    await page.evaluate(() => window.simulation.run(100))
    return messages()
  }
  await expect.poll(prepared).toContainEqual({ type: 'lipsync', status: 'lip sync model ready' })
  await page.evaluate((pcm) => {
    const now = performance.now() / 1000
    window.puppy.audio(pcm, now + 0.5, now, 'reply')
  }, speech)
  await expect.poll(messages).toContainEqual({ type: 'lipsync', status: 'lip sync visemes received' })
  await page.evaluate(() => window.simulation.run(6000))
  const spoken = (await messages()).filter(({ type }) => type === 'frames')
  const count = (of: 'visemes' | 'sources', name: string): number =>
    spoken.reduce((sum, message) => sum + ((message[of] as Record<string, number>)[name] ?? 0), 0)
  expect(count('visemes', 'aa')).toBeGreaterThan(10)
  expect(count('visemes', 'PP')).toBeGreaterThan(2)
  expect(count('sources', 'audio-model')).toBeGreaterThan(5 * count('sources', 'fallback'))
})
