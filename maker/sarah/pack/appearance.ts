/*
 * Makes the pack's index along with the few files that belong to no other maker: two studios, an
 * expression and a belt colour. The index is built from the tables of painted and plain colours,
 * and building its items also collects the names of the files they need. Only then are the lengths
 * looked up, so the list of files matches what the items refer to.
 */
import type { AppearanceItem } from '../../../src/options/appearance-packs'
import type { Vec3 } from '../../forms/vec3'
import { jpeg } from '../../gltf/jpeg'
import { type Picture, srgb } from '../../gltf/png'
import type { MadeFile, MakePart } from '../../recipe'
import { SIZES } from '../wardrobe/cloths'
import { ENVIRONMENT, mirroredStudio, studio } from './environment'
import { sculpted } from './expression'
import {
  BLACK_BELT,
  EYES,
  HAIR,
  isShaded,
  isSized,
  itemId,
  type PaintedSlot,
  PLAIN,
  type PlainSlot,
  plainId,
  SKIN,
} from './items'
import { FACIAL_RIG, INDEX, PACK, SKIN_MAPS } from './place'

type Item = Omit<AppearanceItem, 'pack'>

const EXPRESSION = 'sly-smile.json'

/** The pack that a look may choose colours, a studio and an expression from, and the index that lists it. */
export const make: MakePart = async (progress, made) => {
  progress('sculpting an expression')
  const own: Record<string, Uint8Array> = {
    [ENVIRONMENT.file]: studio(),
    [ENVIRONMENT.mirrored]: mirroredStudio(),
    [EXPRESSION]: await sculpted(made),
    [BLACK_BELT.file]: await jpeg(plainPicture(srgb(BLACK_BELT.colour))),
  }
  // Files made here are measured from memory, since they are returned only at the end; the others
  // are asked for by path.
  const lengthOf = async (file: string) => (own[file] ?? (await made(`${PACK.folder}/${file}`))).length
  const index = new TextEncoder().encode(JSON.stringify(await packIndex(lengthOf)))
  const files = Object.entries(own).map(
    ([file, bytes]): MadeFile => ({ path: `${PACK.folder}/${file}`, bytes }),
  )
  return [{ path: INDEX, bytes: index }, ...files]
}

/**
 * Sixteen pixels of four bytes make the 64; each fourth byte is alpha and stays 255.
 */
const plainPicture = (colour: Vec3): Picture => ({
  width: 4,
  height: 4,
  pixels: Uint8Array.from({ length: 64 }, (_, i) => (i % 4 < 3 ? Math.round(255 * colour[i % 4]!) : 255)),
})

/** What the page reads first; `lengthOf` gives the bytes of each of the pack's files. */
export async function packIndex(lengthOf: (file: string) => Promise<number>) {
  const variants: Record<string, { size: number; file: string }[]> = {}
  // Starts with files that no painted or plain colour lists itself; `listed` adds the rest.
  const names: string[] = [
    ...[ENVIRONMENT.file, ENVIRONMENT.mirrored, EXPRESSION, BLACK_BELT.file, ...Object.values(SKIN_MAPS)],
    ...FACIAL_RIG.map(({ file }) => file),
  ]
  const listed = (file: string): string => {
    names.push(file)
    return file
  }
  /** A print by its smallest size. */
  const printed = (id: string): string => {
    // SIZES has to begin with the smallest, because the first file becomes both the item's file
    // and the key of its variants.
    const all = SIZES.map((size) => ({ size, file: listed(`${id}-${size}.ktx2`) }))
    variants[all[0]!.file] = all
    return all[0]!.file
  }
  // The type must match the ending under which the pictures are written. Where a slot has a plain
  // material too, a second binding gives it the matching plain picture.
  const painted = ({ slot, material, first, labels, plain }: PaintedSlot, type: 'jpg' | 'ktx2') =>
    labels.map((label, i): Item => {
      const id = itemId(slot, first + i)
      const file = listed(`${id}.${type}`)
      const bindings = plain && [
        { material, file },
        { material: plain, file: listed(`${plainId(slot, first + i)}.${type}`) },
      ]
      return { id, label, kind: 'texture', slot, material, file, ...(bindings && { bindings }) }
    })
  const cloth = (
    id: string,
    { slot, material }: PlainSlot,
    solid: string,
  ): Pick<Item, 'file' | 'solid' | 'bindings'> => {
    // The order decides: a print has files in several sizes, an unshaded garment needs just its
    // colour, and what remains has one shaded picture.
    if (isSized(id)) return { file: printed(id) }
    if (!isShaded(slot)) return { solid }
    const file = listed(`${id}.jpg`)
    // The belt's file is among the first names already, so it isn't listed again for each dress.
    const belted = BLACK_BELT.on.some((dress) => dress === id)
    return {
      file,
      ...(belted && {
        bindings: [
          { material, file },
          { material: BLACK_BELT.material, file: BLACK_BELT.file },
        ],
      }),
    }
  }
  // Skin, eyes, hair and then garments: this order and each group's first number keep the ids
  // running without a gap.
  const items: Item[] = [
    ...painted(SKIN, 'jpg'),
    ...painted(EYES, 'ktx2'),
    ...painted(HAIR, 'ktx2'),
    ...PLAIN.flatMap((garment) =>
      garment.colours.map(([label, hex], i): Item => {
        const { slot, material, first } = garment
        const id = itemId(slot, first + i)
        return { id, label, kind: 'texture', slot, material, ...cloth(id, garment, hex) }
      }),
    ),
    { id: 'sly-smile', label: 'Sly smile', kind: 'expression', region: 'mouth', file: EXPRESSION },
  ]
  // Must come after the items, whose making fills `names`. A name listed twice ends up as one
  // entry.
  const files: Record<string, { bytes: number }> = {}
  for (const name of names) files[name] = { bytes: await lengthOf(name) }
  const { id, label } = PACK
  return {
    version: 1,
    packs: [
      {
        id,
        label,
        directory: id,
        items,
        files,
        variants,
        environment: ENVIRONMENT,
        portrait: SKIN_MAPS,
        facialRig: FACIAL_RIG,
      },
    ],
  }
}
