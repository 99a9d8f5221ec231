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

it('keeps her tongue in between two words, whatever she did before she spoke', async () => {
  // The dice always say that she licks her lips.
  const before = `${await simulatedClock()}; Math.random = () => 0.2`
  const { page, until, call } = await lab.stage({ before, width: 64, height: 64 })
  await until('ready')
  await call('visible', true)
  const farthest = (ms: number) =>
    page.evaluate(async (ms) => {
      let tongue = 0
      await window.simulation.run(ms, () => {
        for (const { mesh, index } of window.character.channels.get('tongueOut') ?? [])
          tongue = Math.max(tongue, mesh.morphTargetInfluences?.[index] ?? 0)
      })
      return tongue
    }, ms)
  expect(await farthest(2400)).toBeGreaterThan(0.5)
  await page.evaluate((pcm) => {
    const now = performance.now() / 1000
    window.puppy.audio(pcm, now, now, 'reply')
  }, speech)
  await farthest(400)
  expect(await farthest(2000)).toBeLessThan(0.1)
})
