import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { parseArgs } from 'node:util'
import { decodeMotionClip } from '../src/motion/motion-codec'
import { chosen } from './chosen'
import { ramp } from './motion/curve'
import type { StripOrder } from './strip-page'
import { pictureBytes, withViewer } from './viewer'

const HELP = `Draws a strip of moments for each clip of a character, to judge her motion by eye.

  tsx maker/strip.ts [clip...] [--character character/puppy] [--clips FOLDER] [--out dist/strips]
                     [--frames 8] [--from S] [--to S] [--views 28] [--size 220] [--height 0.75]
                     [--width 1] [--columns 8]`

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: {
    help: { type: 'boolean' },
    character: { type: 'string', default: 'character/puppy' },
    /** Where the motion library lies, when it isn't the character's own. */
    clips: { type: 'string' },
    out: { type: 'string', default: 'dist/strips' },
    frames: { type: 'string', default: '8' },
    from: { type: 'string' },
    to: { type: 'string' },
    /** The side that the page shows of her, unless told otherwise. */
    views: { type: 'string' },
    size: { type: 'string', default: '220' },
    height: { type: 'string', default: '0.75' },
    /** How wide a picture is, as a share of its height. */
    width: { type: 'string', default: '1' },
    columns: { type: 'string' },
  },
})

interface LibraryEntry {
  readonly id: string
  readonly file: string
  readonly label: string
  readonly loop: boolean
  readonly expression?: { readonly smile?: number; readonly channels?: Readonly<Record<string, number>> }
}

async function run(): Promise<void> {
  if (values.help) {
    console.log(HELP)
    return
  }
  const folder = resolve(values.character)
  const motions = resolve(values.clips ?? join(folder, 'runtime/motions'))
  const library = JSON.parse(await readFile(join(motions, 'library.json'), 'utf8')) as {
    clips: LibraryEntry[]
  }
  const wanted = chosen(library.clips, ({ id }) => id, positionals)
  const views = (values.views ?? (await usualView(folder))).split(',').map(Number)
  await mkdir(values.out, { recursive: true })

  await withViewer({ character: folder, script: 'strip-page.ts', ready: 'openModel' }, async (page) => {
    await page.evaluate(() => window.openModel('/model.gltf'))
    for (const entry of wanted) {
      const clip = clipIn(entry.file, await readFile(join(motions, entry.file)))
      const url = await page.evaluate((order) => window.drawStrip(order), order(entry, clip, views))
      await writeFile(join(values.out, `${entry.id}.png`), pictureBytes(url))
    }
    console.log(`${wanted.length} strips in ${values.out}`)
  })
}

/** A character with a manifest may stand turned; others are looked at half from the side and from ahead. */
async function usualView(folder: string): Promise<string> {
  const manifest = await readFile(join(folder, 'manifest.json'), 'utf8').catch(() => null)
  return manifest ? String(-(JSON.parse(manifest).yaw ?? 0)) : '50,0'
}

/** How much of a clip's face shows at a time: the page fades it in and out with the clip (seconds). */
const worn = (time: number, seconds: number, loop: boolean): number =>
  ramp(time, 0, 0.35) * (loop ? 1 : ramp(seconds - time, 0, 0.5))

function clipIn(name: string, bytes: Uint8Array): StripOrder['clip'] {
  if (!name.endsWith('.cmo')) return JSON.parse(new TextDecoder().decode(bytes))
  const { frames, ...clip } = decodeMotionClip(bytes)
  return { ...clip, frames: frames.map((frame) => [...frame]) }
}

function order(entry: LibraryEntry, clip: StripOrder['clip'], views: readonly number[]): StripOrder {
  const seconds = (clip.frames.length - 1) / clip.fps
  const from = Number(values.from ?? 0)
  const to = Number(values.to ?? seconds)
  const count = Number(values.frames)
  // A loop's last moment is its first; a motion that ends is looked at from its first move to its last.
  const spread = entry.loop && !values.to ? count : count - 1
  const smile = entry.expression?.smile ?? 0
  return {
    title: `${entry.label} (${entry.id}), ${seconds.toFixed(1)} s${entry.loop ? ', loop' : ''}`,
    clip,
    face: { mouthSmileLeft: smile, mouthSmileRight: smile, ...entry.expression?.channels },
    moments: Array.from({ length: count }, (_, i) => {
      const time = from + ((to - from) * i) / Math.max(1, spread)
      return { time, face: worn(time, seconds, entry.loop) }
    }),
    views,
    size: Number(values.size),
    height: Number(values.height),
    width: Number(values.width),
    columns: Number(values.columns ?? count),
  }
}

await run()
