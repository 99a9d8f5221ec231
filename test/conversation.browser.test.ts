import { afterAll, beforeAll, expect, it } from 'vitest'
import { simulatedClock, unseenCharacter } from './browser/simulation'
import { Lab, type Stage } from './browser/stage'

let lab: Lab
beforeAll(async () => {
  lab = await Lab.open()
})
afterAll(() => lab?.close())

/** One line of a call, whole. */
const says = (stage: Stage, role: string, id: string, text: string, start: number) =>
  stage.call('transcript', { id, role, text, start_ms: start, end_ms: start + 500 })

const clipPlayed = (stage: Stage, clip: string) =>
  expect.poll(() => stage.messages()).toContainEqual(expect.objectContaining({ type: 'finished', id: clip }))

it.each([
  ['stalls', '() => new Promise(() => {})'],
  ['fails', '() => Promise.reject(new Error("down"))'],
  [
    'lies',
    `({ body }) => ({ state: 'ready', answers: Object.fromEntries(Object.keys(body.questions).map((name) =>
      [name, { choice: 'clip:moonwalk', confidence: 9, noul: NaN, probabilities: 7 }])) })`,
  ],
])('keeps her word and steps back when asked, also when the decision service %s', async (_, answer) => {
  const stage = await lab.stage({ before: `${await unseenCharacter()}; window.hostAnswer = ${answer}` })
  await stage.until('ready')
  await stage.call('visible', true)
  await stage.until('shown')
  await stage.call('call', true)
  await says(stage, 'user', 'u1', 'Hello there', 0)
  await says(stage, 'assistant', 'a1', 'Hi! I will wave to you now.', 600)
  await clipPlayed(stage, 'wave')

  await stage.call('closeup')
  expect(await stage.call('viewChanged')).toBe(true)
  await says(stage, 'user', 'u2', 'Could you uh, take a step back?', 9000)
  await expect.poll(() => stage.call('viewChanged')).toBe(false)
  await stage.close()
})

/** The desktop with her in it, on a clock that runs only when it is told to. */
async function desktop(character: string) {
  const page = await lab.newPage({ viewport: { width: 1000, height: 600 } })
  await page.addInitScript(await simulatedClock())
  await page.goto(`${lab.host.origin}/desktop/?character=${character}`)
  const run = (ms: number) => page.evaluate((time) => window.simulation.run(time), ms)
  const status = async () => {
    await run(100)
    return page.evaluate(() => document.getElementById('status')?.textContent)
  }
  // No faster than the real clock: her textures are decoded in real time, and given up after a while.
  await expect.poll(status, { interval: 100 }).toBe('here')
  await run(500)
  return { page, run }
}

it('walks about the desktop’s stage, as its panel or a line asks', async () => {
  const { page, run } = await desktop('puppy')
  /** The part of her image that the stage shows: the larger it is, the farther away she stands. */
  const view = () => page.evaluate(() => window.character.currentView!)
  const whole = await view()

  await page.getByText('Dynamic motions').click()
  await page.getByLabel('Walk to').selectOption('Upper right')
  await run(40_000)
  const away = await view()
  expect(away.w).toBeGreaterThan(2.5 * whole.w)
  expect(-away.x / away.w).toBeGreaterThan(0.6)
  expect(await page.evaluate(() => window.character.motion!.active)).toBeNull()

  await page.getByLabel('Tell her what to do').fill('come closer')
  await page.keyboard.press('Enter')
  await run(60_000)
  expect((await view()).w).toBeLessThan(whole.w)
  await page.close()
})

it('steps round on the desktop before she walks', async () => {
  const { page, run } = await desktop('sarah')
  await page.getByLabel('Tell her what to do').fill('go to the right')
  await page.keyboard.press('Enter')
  await run(400)
  expect(await page.evaluate(() => window.character.options!.footing!.busy())).toBe(true)
  await page.close()
})
