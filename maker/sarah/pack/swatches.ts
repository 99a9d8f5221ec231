import { writeFile } from 'node:fs/promises'
import { fileURLToPath } from 'node:url'
import type { Swatch } from '../../../src/looks/look-swatches'
import type { Picture } from '../../gltf/png'
import { LENGTHS, strandPicture } from '../../person/hair-picture'
import type { PrintName } from '../wardrobe/prints'
import { IRISES, MANES, maneColours } from './colours'
import { EYES, HAIR, itemId, PLAIN, PRINTS, SKIN, type Slot } from './items'
import { PACK } from './place'

/*
 * What the pack's colours look like, for those who compose looks out of them. After a change of colours:
 * `npx tsx maker/sarah/pack/swatches.ts` writes the table anew.
 */

const TABLE = fileURLToPath(new URL('../../../src/looks/sarah-swatches.json', import.meta.url))

/** Skin as it appears beside cloth, by complexion: warmer than it is painted. */
const COMPLEXIONS = ['#ffc3c2', '#745741']
const FACES_EACH = 3

/** Prints whose second colour is only sprinkled over the first, by the words for them. */
const CALLED: Readonly<Partial<Record<PrintName, string>>> = {
  sequins: 'sparkly',
  sparks: 'sparkly',
  flowers: 'floral',
  gingham: 'gingham',
  'side stripes': 'striped',
  lightning: 'printed',
}

/** The colours of the pack by asset id. */
export function swatches(): Record<string, Swatch> {
  const named = ({ slot, first }: Slot, list: readonly Swatch[]) =>
    list.map((swatch, i) => [`${PACK.id}/${itemId(slot, first + i)}`, swatch] as const)
  return Object.fromEntries([
    ...named(
      SKIN,
      SKIN.labels.map((_, i) => ({ hex: COMPLEXIONS[Math.floor(i / FACES_EACH)]! })),
    ),
    ...named(
      EYES,
      IRISES.map((hex) => ({ hex })),
    ),
    ...named(
      HAIR,
      MANES.map((mane) => ({ hex: meanColour(lengths(strandPicture(maneColours(mane), 64))) })),
    ),
    ...PLAIN.flatMap((garment) =>
      named(
        garment,
        garment.colours.map(([, hex], i) => {
          const printed = PRINTS[itemId(garment.slot, garment.first + i)]
          if (!printed) return { hex }
          const cloth = CALLED[printed.print]
          return cloth ? { hex, cloth } : { hex, alt: printed.second }
        }),
      ),
    ),
  ])
}

/** Hair without the single ones below it. */
function lengths({ width, height, pixels }: Picture): Picture {
  const rows = Math.floor(height * LENGTHS)
  return { width, height: rows, pixels: pixels.subarray(0, width * rows * 4) }
}

function meanColour({ pixels }: Picture): string {
  const sums = [0, 0, 0]
  pixels.forEach((value, at) => {
    if (at % 4 < 3) sums[at % 4]! += value
  })
  const hex = sums.map((sum) => Math.round((sum * 4) / pixels.length).toString(16))
  return `#${hex.map((digits) => digits.padStart(2, '0')).join('')}`
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  await writeFile(TABLE, `${JSON.stringify(swatches(), null, 2)}\n`)
}
