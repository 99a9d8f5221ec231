/*
 * Photographs a character from Node by driving a browser page, and writes three PNG sheets into
 * the output folder. The page first loads the character and answers its shape names; from these
 * the face sheet is composed, while the other two follow fixed lists. Each sheet is then drawn in
 * the page and comes back as a data URL.
 */
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { parseArgs } from 'node:util'
import type { Shot } from './look-page'
import { pictureBytes, withViewer } from './viewer'

const HELP = `Draws a character as the page draws her, to judge her by eye: all sides, her face with each
shape at full weight, and her whole at the sizes she is seen at.

  tsx maker/look.ts [--character character/puppy] [--out dist/looks]`

const { values } = parseArgs({
  options: {
    help: { type: 'boolean' },
    character: { type: 'string', default: 'character/puppy' },
    out: { type: 'string', default: 'dist/looks' },
  },
})

const SIDES = [0, 35, 90, 145, 180, -145, -90, -35]
/** Heights in pixels: in a list, on a phone's stage, filling a phone. */
const SIZES = [200, 600, 1200]

async function run(): Promise<void> {
  if (values.help) {
    console.log(HELP)
    return
  }
  const folder = resolve(values.character)
  await mkdir(values.out, { recursive: true })
  await withViewer({ character: folder, script: 'look-page.ts', ready: 'openCharacter' }, async (page) => {
    const packs = await packsOf(folder)
    // The callback runs in the browser and can't see this scope, so `packs` goes along as an
    // argument.
    const shapes = await page.evaluate((library) => window.openCharacter('/model.gltf', library), packs)
    const face = { close: true, size: 300, turn: 12 }
    // Each key becomes a file name.
    const sheets: Record<string, readonly Shot[]> = {
      sides: SIDES.map((turn) => ({ title: `${turn}°`, turn, size: 420 })),
      face: [{ title: 'at rest', weights: {} }, ...pairs(shapes)].map((shot) => ({ ...face, ...shot })),
      sizes: SIZES.map((size) => ({ title: `${size}`, size, turn: 20 })),
    }
    for (const [name, shots] of Object.entries(sheets)) {
      const url = await page.evaluate((all) => window.drawSheet(all), shots)
      await writeFile(join(values.out, `${name}.png`), pictureBytes(url))
    }
    console.log(`${Object.keys(sheets).join(', ')} in ${values.out}`)
  })
}

/** The address of a character's appearance packs. The built-in one has none, nor a record that would name them. */
async function packsOf(folder: string): Promise<string | undefined> {
  // A record that can't be read counts as empty; one with broken JSON still throws.
  const record = await readFile(join(folder, 'info.json'), 'utf8').catch(() => '{}')
  const { appearance } = JSON.parse(record)
  return appearance && `/${appearance}`
}

/** Each face shape by itself, the two halves of a pair together. */
function pairs(shapes: readonly string[]) {
  // Right halves are dropped here because their left twins bring them along.
  return shapes
    .filter((name) => !name.endsWith('Right'))
    .map((name) => {
      // `smileLeft` becomes `smileLeft` and `smileRight` at 1, titled `smile`. A twin that no mesh
      // has does nothing, since the page looks up only names the meshes know.
      const weights = name.endsWith('Left')
        ? { [name]: 1, [name.replace(/Left$/, 'Right')]: 1 }
        : { [name]: 1 }
      return { title: name.replace(/Left$/, ''), weights }
    })
}

await run()
