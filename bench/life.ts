import { readFile } from 'node:fs/promises'
import type { Page } from 'playwright-core'
import type { Avatar3D } from '../src/renderer/avatar3d'
import { simulatedClock } from '../test/browser/simulation'
import type { Lab } from '../test/browser/stage'
import { type Measurement, median } from './measurement'
import { DEEDS, type Deed } from './yardstick/deeds'
import { withYardstick } from './yardstick-page'

const ROUNDS = 5
/** Seconds of a life in each round. Ten of the plain figure's take 30 ms, and half as much more by chance. */
const SPAN = Object.freeze({ hers: 10, plain: 60 })
/** A layer that takes less than this share of her time has no line. */
const WORTH_A_LINE = 0.05

interface WatchedLayer {
  /** Where the character holds it. */
  readonly layer: keyof Avatar3D
  /** What a frame calls of it. */
  readonly calls: readonly string[]
}

/** The layers that may get a line of their own. */
const LAYERS: Readonly<Record<string, WatchedLayer>> = {
  'pose, clip and feet': { layer: 'options', calls: ['update'] },
  gestures: { layer: 'talkLayer', calls: ['apply'] },
  hands: { layer: 'handLayer', calls: ['restore', 'preGuards', 'apply', 'guards'] },
  'hair on her shoulders': { layer: 'hairContact', calls: ['update'] },
  'cloth off her body': { layer: 'clearance', calls: ['hands', 'update'] },
  'cloth over skin': { layer: 'clothOcclusion', calls: ['beforeRender'] },
}

/**
 * The processor time that the page's thread takes for a second of her life, all but the pixels, against
 * a plain figure that does the same on every frame of a 60 Hz display. Then her layers' part of it
 * while she speaks.
 * @param outfit She only dances in it, which moves it most, and that is what her layers are told of.
 */
export async function measureLife(lab: Lab, character: string, outfit?: string): Promise<Measurement[]> {
  const deeds: readonly Deed[] = outfit ? ['dancing'] : DEEDS
  const watched: Deed = outfit ? 'dancing' : 'speaking'
  const clock = await simulatedClock()
  const speech = (await readFile('test/fixtures/speech.pcm')).toString('base64')
  const { page, until, call, close } = await lab.stage({
    character,
    query: { quality: 'balanced' },
    before: clock,
  })
  await until('ready')
  await call('visible', true)
  if (outfit) await call('look', 'outfit', outfit)
  await page.evaluate(watchLayers, Object.values(LAYERS))
  const costs = await withYardstick(lab, clock, async (yardstick) => {
    const hers = await stopwatch(page)
    const plain = await stopwatch(yardstick)
    const round = async (deed: Deed) => {
      // The simulated clock gives the page its turns all the same when nobody sees her.
      const clock = await hers(() => page.evaluate(unseen, SPAN.hers))
      const her = (await hers(() => page.evaluate(live, { deed, speech, seconds: SPAN.hers }))) - clock
      const against = await plain(() =>
        yardstick.evaluate(([what, span]) => window.yardstick.live(what, span), [deed, SPAN.plain] as const),
      )
      return { her, against, layers: await page.evaluate(() => window.layerTimes.splice(0)) }
    }
    const rounds: Map<Deed, Awaited<ReturnType<typeof round>>>[] = []
    // The first one doesn't count: the browser still compiles, and she lives for hours.
    for (let at = 0; at <= ROUNDS; at++) {
      rounds[at] = new Map()
      for (const deed of deeds) rounds[at].set(deed, await round(deed))
    }
    return rounds.slice(1)
  })
  await close()

  type Cost = typeof costs extends Map<Deed, infer Of>[] ? Of : never
  const line = (label: string, deed: Deed, value: (cost: Cost) => number) => ({
    label,
    value: median(costs.map((round) => value(round.get(deed)!))) / SPAN.hers,
    against: median(costs.map((round) => round.get(deed)!.against)) / SPAN.plain,
    unit: 'ms/s',
  })
  const worn = outfit ? ` in her ${outfit}` : ''
  const whole = deeds.map((deed) => line(`${character} ${deed}${worn}`, deed, ({ her }) => her))
  const least = WORTH_A_LINE * whole[deeds.indexOf(watched)].value
  // Not everybody has every layer.
  const layers = Object.keys(LAYERS).map((name, i) =>
    line(`  ${name}`, watched, ({ layers }) => layers[i] ?? 0),
  )
  return [...whole, ...layers.filter(({ value }) => value >= least)]
}

/** Milliseconds of processor time that this page's thread spends on something. */
async function stopwatch(page: Page): Promise<(act: () => Promise<unknown>) => Promise<number>> {
  const session = await page.context().newCDPSession(page)
  await session.send('Performance.enable', { timeDomain: 'threadTicks' })
  const read = async () => {
    const { metrics } = await session.send('Performance.getMetrics')
    return 1000 * metrics.find(({ name }) => name === 'TaskDuration')!.value
  }
  return async (act) => {
    const before = await read()
    await act()
    return (await read()) - before
  }
}

// These run in her page.

declare global {
  interface Window {
    /** Milliseconds spent in each watched layer. */
    layerTimes: number[]
  }
}

async function live({ deed, speech, seconds }: { deed: Deed; speech: string; seconds: number }) {
  const { puppy, simulation } = window
  puppy.naps(false)
  // A new mood puts off what she does unasked until the round is over: some had nine seconds of that, others none.
  puppy.mood('listen')
  puppy.mood('idle')
  puppy.call(deed === 'speaking')
  if (deed === 'dancing') puppy.play('hip-hop-dance', true)
  else puppy.stop()
  for (let second = 0; second < seconds; second++) {
    const now = performance.now() / 1000
    if (deed === 'speaking' && second % 3 === 0) puppy.audio(speech, now + 0.1, now, 'reply')
    if (deed === 'speaking') puppy.level(0.4)
    await simulation.run(1000)
  }
  puppy.hush()
}

async function unseen(seconds: number) {
  const { puppy, simulation } = window
  puppy.visible(false)
  await simulation.run(1000 * seconds)
  puppy.visible(true)
}

/** The simulated clock has taken the place of the page's own: the real one is still behind it. */
function watchLayers(layers: readonly WatchedLayer[]) {
  window.layerTimes = []
  for (const [index, { layer, calls }] of layers.entries()) {
    const watched = window.character[layer] as unknown as Record<string, (...values: unknown[]) => unknown>
    for (const name of watched ? calls : []) {
      const call = watched[name]
      watched[name] = (...values) => {
        const from = Performance.prototype.now.call(performance)
        const answer = call.apply(watched, values)
        window.layerTimes[index] =
          (window.layerTimes[index] ?? 0) + Performance.prototype.now.call(performance) - from
        return answer
      }
    }
  }
}
