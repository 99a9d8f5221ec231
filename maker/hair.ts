/*
 * Has the page in the viewer load the character once, then asks it for the deepest sinking in each
 * chosen doing. They go one after the other because they share the page's one performer. Depths
 * come back in metres, and are held against a limit in millimetres.
 */
import { resolve } from 'node:path'
import { parseArgs } from 'node:util'
import { chosen } from './chosen'
import { momentsOf } from './doings'
import type { Sunk } from './hair-page'
import { withViewer } from './viewer'

const HELP = `Measures how far a character's hair sinks into her chest in every stance, pose, clip and talking gesture, and
in every stance while she looks about. Lists the deepest, and fails if one is deeper than allowed.

  tsx maker/hair.ts [what she does...] [--character character/sarah] [--samples 3] [--most 8]`

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: {
    help: { type: 'boolean' },
    character: { type: 'string', default: 'character/sarah' },
    /** Moments of a clip. */
    samples: { type: 'string', default: '3' },
    /** Millimetres that hair may sink in beyond how it lies while she stands. */
    most: { type: 'string', default: '8' },
  },
})

const AHEAD = [[0, 0]] as const
/**
 * Given several gazes, the page lets her head turn before each measurement; with AHEAD alone it
 * skips that.
 */
const ABOUT = [...AHEAD, [1, 0], [-1, 0], [0.7, 1], [-0.7, -1]] as const

async function run(): Promise<void> {
  if (values.help) return console.log(HELP)
  const found: (Sunk & { readonly id: string })[] = []
  const viewing = { character: resolve(values.character), script: 'hair-page.ts', ready: 'openSalon' }
  await withViewer(viewing, async (page) => {
    const doings = await page.evaluate(() => window.openSalon())
    for (const doing of chosen(doings, ({ id }) => id, positionals)) {
      const times = momentsOf(doing, Number(values.samples))
      const order = [doing, times, doing.kind === 'stance' ? ABOUT : AHEAD] as const
      // `evaluate` passes on a single argument, so the three travel as one tuple, spread again in
      // the page.
      found.push({ id: doing.id, ...(await page.evaluate((all) => window.watchHair(...all), order)) })
    }
  })
  // Strictly more: with the default 8, a depth of 0.008 passes and 0.0083, 8.3 mm, fails.
  const deep = found.filter(({ depth }) => depth * 1000 > Number(values.most))
  // Prints at most twenty, while the count below covers all.
  for (const { id, depth, at, time, gaze } of found.toSorted((a, b) => b.depth - a.depth).slice(0, 20))
    console.log(
      `${(depth * 1000).toFixed(1).padStart(6)} mm  ${id} ${time.toFixed(1)}s, looking ${gaze}, at ${at.map((v) => v.toFixed(2))}`,
    )
  console.log(`${deep.length} of ${found.length} deeper than ${values.most} mm`)
  if (deep.length) process.exitCode = 1
}

await run()
