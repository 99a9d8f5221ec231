/*
 * Measures how much that her clothes should cover shows while she moves, and turns it into a list,
 * pictures and an exit code. For the chosen outfits it opens pages in parallel, and in each of
 * them the order is fixed: load her, dress her, then watch one doing after another. The page
 * counts the pixels and draws the pictures; here the counts are gathered, sorted and summed, and
 * the worst are written to disk.
 */
import { mkdir, writeFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { parseArgs } from 'node:util'
import { chosen } from './chosen'
import type { Sight } from './cover-page'
import { momentsOf } from './doings'
import { pictureBytes, withViewer } from './viewer'

const HELP = `Looks for skin, and for clothes under other clothes, that come through what covers them while she stands.
Draws her in every outfit, stance, pose, clip and talking gesture, from the front, a side and the back, with what
should be covered in magenta, and so is the inside of her skin, which shows where she is hollow. What is rightly seen
under a lifted skirt or in an open coat isn't counted; it is dark magenta in the pictures. Lists where most of it
shows, keeps the worst as pictures, and fails if there is any.

  tsx maker/cover.ts [what she does...] [--character character/sarah] [--outfit NAME,...] [--out dist/cover]
                     [--samples 3] [--views 0,90,180] [--height 420] [--worst 24] [--least 1]`

/**
 * Only text and booleans come out of parseArgs, so numbers stay text here and go through Number
 * where they are used.
 */
const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: {
    help: { type: 'boolean' },
    character: { type: 'string', default: 'character/sarah' },
    outfit: { type: 'string' },
    out: { type: 'string', default: 'dist/cover' },
    /** Moments of a clip. */
    samples: { type: 'string', default: '3' },
    views: { type: 'string', default: '0,90,180' },
    /** Of a picture, pixels. */
    height: { type: 'string', default: '420' },
    worst: { type: 'string', default: '24' },
    /** Pixels from which on a picture is kept. */
    least: { type: 'string', default: '1' },
  },
})

/** What she is seen in: the maker's own outfits, and what she composes. */
const LOOKS: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  casual: { outfit: 'casual' },
  tactical: { outfit: 'tactical' },
  dress: { outfit: 'dress' },
  swimwear: { outfit: 'swimwear' },
  'coat-dress': { garments: 'coat+dress+brief+strap-heels' },
}

type Find = Sight & { readonly outfit: string; readonly doing: string }

async function run(): Promise<void> {
  if (values.help) return console.log(HELP)
  await mkdir(values.out, { recursive: true })
  const outfits = chosen(Object.keys(LOOKS), String, values.outfit?.split(',') ?? [])
  // One outfit that fails rejects the whole, so nothing is listed from a run that is incomplete.
  const found = (await Promise.all(outfits.map(lookAt))).flat()
  const worst = found.toSorted((a, b) => b.bare - a.bare).slice(0, Number(values.worst))
  for (const { outfit, doing, time, view, bare, picture } of worst) {
    // The list falls by bare, so from the first zero on there is nothing left to show.
    if (!bare) break
    const name = `${outfit} ${doing} ${time.toFixed(1)}s ${view}°`
    console.log(`${String(bare).padStart(6)}  ${name}`)
    // A find below `least` has no picture: it is still listed and counted.
    if (picture) await writeFile(join(values.out, `${name}.png`), pictureBytes(picture))
  }
  // Summed over all finds, not just the worst: a small `worst` shortens the list but can't turn a
  // failure into a pass.
  const total = found.reduce((sum, { bare }) => sum + bare, 0)
  console.log(`${total} pixels on ${found.length} pictures; the worst are in ${values.out}`)
  if (total > 0) process.exitCode = 1
}

/** All that she does in one outfit, in a browser of its own: with one a core it takes some minutes. */
async function lookAt(outfit: string): Promise<Find[]> {
  const height = Number(values.height)
  const views = values.views.split(',').map(Number)
  const found: Find[] = []
  const viewing = { character: resolve(values.character), script: 'cover-page.ts', ready: 'openWardrobe' }
  await withViewer(viewing, async (page) => {
    // The default height of 420 gives 302.4, rounded to 302 pixels of width.
    const size = [Math.round(height * 0.72), height] as const
    const doings = await page.evaluate((canvas) => window.openWardrobe(canvas), size)
    // Has to come between the two other calls: it needs the performer that openWardrobe sets up,
    // and it gathers the surfaces that watch tests.
    await page.evaluate((look) => window.wear(look), LOOKS[outfit]!)
    for (const doing of chosen(doings, ({ id }) => id, positionals)) {
      // A clip of 3 seconds with 3 samples is seen at 0.5, 1.5 and 2.5. The times rise, as watch
      // needs, which moves her on by the difference from the one before.
      const times = momentsOf(doing, Number(values.samples))
      const order = [doing, times, views, Number(values.least)] as const
      const sights = await page.evaluate((all) => window.watch(...all), order)
      found.push(...sights.map((sight) => ({ ...sight, outfit, doing: doing.id })))
    }
  })
  return found
}

await run()
