/*
 * Lets the character live through long stretches of simulated time in a real browser page and
 * checks what is left behind. The first test repeats a varied round of use, then compares heap and
 * graphics memory after three rounds with that after twelve. The other two count the renderer's
 * shader programs across quality levels and outfits. One Lab serves the whole file, and each test
 * opens its own stage on a simulated clock, so the minutes pass faster than real ones.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { simulatedClock } from './browser/simulation'
import { Lab, type Message } from './browser/stage'

let lab: Lab
beforeAll(async () => {
  lab = await Lab.open()
})
// The lab is missing if opening it failed, and then this must not hide that error behind another.
afterAll(() => lab?.close())

const MINUTE = 60_000

/** Five minutes with the phone: a question, a call, a look at other apps, a long rest. */
async function fiveMinutes(page: Page, round: number): Promise<void> {
  // The function runs in the page and can't see variables out here, so the round is handed over as
  // an argument. Its waits add up to 24 s of moods, 6.1 s of clips, 5 s busy, 15 s of call, 60 s
  // hidden and 150 s of rest.
  await page.evaluate(async (index) => {
    const { puppy } = window
    const { run } = window.simulation
    const clips = puppy.clips()
    puppy.visible(true)
    puppy.quality(['minimal', 'balanced', 'quality'][index % 3])
    for (const mood of ['think', 'search', 'create', 'talk', 'happy', 'idle']) {
      puppy.mood(mood)
      await run(4000)
    }
    puppy.play(clips[index % clips.length])
    await run(100)
    // The second clip is asked for 100 ms after the first. The remainder wraps round, so any round
    // number finds a clip.
    puppy.play(clips[(index + 1) % clips.length])
    await run(6000)
    // This counts index itself up by 20, so later uses see the higher number: round 0 labels its
    // speech "reply 20".
    for (const until = index + 20; index < until; index++) {
      puppy.busy(true)
      await run(250)
    }
    puppy.naps(false)
    puppy.call(true)
    puppy.feel('I lost my job today and I am so sad')
    const slice = btoa('\u0000\u0020'.repeat(24_000))
    for (let second = 0; second < 15; second++) {
      puppy.level(0.4)
      // Both times are in seconds on the page's own clock, the first a tenth of a second ahead of
      // the second.
      puppy.audio(slice, performance.now() / 1000 + 0.1, performance.now() / 1000, `reply ${index}`)
      await run(1000)
    }
    puppy.hush()
    puppy.call(false)
    puppy.visible(false)
    await run(60_000)
    puppy.visible(true)
    // Naps after 30 s leave room for one within the 150 s that follow. The test counts them by
    // their messages.
    puppy.naps(true, 30_000)
    await run(150_000)
    puppy.naps(false)
  }, round)
}

/** What the page holds once everything unused has been let go. */
async function held(page: Page) {
  const session = await page.context().newCDPSession(page)
  // Without this the heap would still count garbage, and the difference between two readings would
  // say little.
  await session.send('HeapProfiler.collectGarbage')
  const { usedSize } = await session.send('Runtime.getHeapUsage')
  await session.detach()
  const gpu = await page.evaluate(() => ({ ...window.character.renderer.info.memory }))
  return { megabytes: usedSize / 1e6, gpu }
}

it(
  'lives through an hour on the phone without a complaint, and holds no more than before',
  async () => {
    const before = await simulatedClock()
    const { page, until } = await lab.stage({ before, width: 64, height: 64 })
    const counts: Record<string, number> = {}
    const complaints: Message[] = []
    const listen = async () => {
      // Taking the messages out of the page's list keeps them from being counted twice, and from
      // adding to the heap that held() measures next.
      for (const message of await page.evaluate(() => window.hostMessages.splice(0))) {
        counts[message.type] = (counts[message.type] ?? 0) + 1
        if (message.type === 'warning' || message.type === 'error') complaints.push(message)
      }
    }
    await until('ready')
    // Three rounds bring every quality level and clip into memory once.
    for (let round = 0; round < 3; round++) await fiveMinutes(page, round)
    await listen()
    const early = await held(page)
    for (let round = 3; round < 12; round++) await fiveMinutes(page, round)
    await listen()
    const late = await held(page)
    expect(complaints).toEqual([])
    // Every round shows her twice and hides her once, yet the page may tell of it just the first
    // time.
    expect(counts.shown).toBe(1)
    expect(counts.napping).toBeGreaterThan(5)
    expect(counts.awake).toBe(counts.napping)
    // Counts on the graphics card have to match exactly. The heap may differ by less than 2 MB.
    expect(late.gpu).toEqual(early.gpu)
    expect(late.megabytes - early.megabytes).toBeLessThan(2)
  },
  10 * MINUTE,
)

it('lets go of what it drew her with at another quality level', async () => {
  const { page, until, call, close } = await lab.stage({
    character: 'sarah',
    query: { quality: 'balanced' },
    before: await simulatedClock(),
    width: 64,
    height: 64,
  })
  await until('ready')
  await call('visible', true)
  /** How many programs the graphics card holds once she has lived at a level for a while. */
  const at = (level: string) =>
    page.evaluate(async (level) => {
      window.puppy.quality(level)
      await window.simulation.run(12_000)
      return window.character.renderer.info.programs!.length
    }, level)
  // The smaller set is counted first, and the best level is held against it: with 40 programs here
  // it has to stay below 50.
  const before = await at('minimal')
  // The best takes a few more, but not all of hers beside all of those.
  expect(await at('quality')).toBeLessThan(1.25 * before)
  await close()
})

it('compiles nothing as she changes her clothes: all was made ready while she stood about', async () => {
  const before = await simulatedClock()
  const { page, until, call, close } = await lab.stage({ character: 'sarah', before, width: 64, height: 64 })
  await until('ready')
  await call('visible', true)
  const programs = () =>
    page.evaluate(async () => {
      await window.simulation.run(12_000)
      return window.character.renderer.info.programs!.length
    })
  // The 12 simulated seconds inside programs() give her time to prepare. The same wait follows
  // each change of clothes, so a late compile would show up in the count too.
  const ready = await programs()
  for (const outfit of ['dress', 'tactical']) {
    await call('look', 'outfit', outfit)
    expect(await programs(), outfit).toBe(ready)
  }
  await close()
})
