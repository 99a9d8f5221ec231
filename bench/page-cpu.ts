/*
 * Measures how much processor time the page's main thread spends at each quality level while she
 * rests, is in a call and dances. Each level gets a new stage, on which the doings follow one
 * another: begin one, let it settle, then take the difference of two readings. The reading for
 * dancing also yields the figure that all three are compared with.
 */
import { setTimeout as wait } from 'node:timers/promises'
import type { CDPSession, Page } from 'playwright-core'
import { QUALITIES, type Quality } from '../src/stage/quality'
import { unseenCharacter } from '../test/browser/simulation'
import type { Lab } from '../test/browser/stage'
import type { Measurement } from './measurement'

const SETTLE = 2000 // ms
const WATCH = 5000 // ms

const DOINGS = ['at rest', 'in a call', 'dancing'] as const

/**
 * The processor time that the page's thread takes in a second, for what she does and at each quality level,
 * against drawing her on every frame of a 60 Hz display.
 */
export async function measurePageCpu(lab: Lab, character: string): Promise<Measurement[]> {
  const measured: Measurement[] = []
  for (const quality of QUALITIES) measured.push(...(await measureLevel(lab, character, quality)))
  return measured
}

async function measureLevel(lab: Lab, character: string, quality: Quality): Promise<Measurement[]> {
  const stage = await lab.stage({ character, query: { quality }, before: await unseenCharacter() })
  const session = await stage.page.context().newCDPSession(stage.page)
  await session.send('Performance.enable', { timeDomain: 'threadTicks' })
  try {
    await stage.until('ready')
    await stage.call('visible', true)
    const seconds: { doing: string; cpu: number; frames: number }[] = []
    for (const doing of DOINGS) {
      await begin(stage.page, doing)
      // What starting a doing costs is over before the first reading is taken.
      await wait(SETTLE)
      seconds.push({ doing, ...(await watch(stage.page, session)) })
    }
    const busiest = seconds.at(-1)!
    // The last doing, dancing, tells what one frame costs, and 60 of those make the comparison.
    // With 200 ms/s at 40 frames a second, a frame costs 5 ms and every frame of a 60 Hz display
    // would cost 300 ms/s.
    const everyFrame = (60 * busiest.cpu) / busiest.frames
    return seconds.map(({ doing, cpu }) => ({
      label: `${character} ${doing}, ${quality}`,
      value: cpu,
      against: everyFrame,
      unit: 'ms/s',
    }))
  } finally {
    await stage.close()
  }
}

async function begin(page: Page, doing: (typeof DOINGS)[number]): Promise<void> {
  await page.evaluate(
    ([what, ms]) => {
      const { puppy } = window
      if (what === 'in a call') {
        puppy.call(true)
        // As the app does while she speaks.
        const level = window.setInterval(() => puppy.level(0.3 + 0.2 * Math.random()), 50)
        // The level keeps changing for 7000 ms, through settling and watching, and stops by itself
        // so that it doesn't run on into the dance.
        window.setTimeout(() => window.clearInterval(level), ms)
      } else if (what === 'dancing') {
        puppy.call(false)
        const clips = puppy.clips()
        puppy.play(clips.find((id) => /danc|sway/.test(id)) ?? clips[0] ?? '', true)
      }
    },
    [doing, SETTLE + WATCH] as const,
  )
}

/** Milliseconds of processor time and drawn frames in a second. */
async function watch(page: Page, session: CDPSession): Promise<{ cpu: number; frames: number }> {
  const read = async () => {
    const { metrics } = await session.send('Performance.getMetrics')
    const frames = await page.evaluate(() => window.character.renderer.info.render.frame)
    // The metric is a running total in seconds, so it is turned into milliseconds here and means
    // something only as a difference between two readings.
    return { cpu: metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000, frames }
  }
  const before = await read()
  await wait(WATCH)
  const after = await read()
  const seconds = WATCH / 1000
  return { cpu: (after.cpu - before.cpu) / seconds, frames: (after.frames - before.frames) / seconds }
}
