/*
 * Makes the picture files for one kind of cloth: its own pattern in each size, its relief if it
 * has one, and the other colours the pack offers for it. The weave is worked out apart from the
 * colour, so one weave at the largest size serves both the cloth itself and the printed variants.
 * Smaller pictures come from halving the larger ones.
 */
import { BUSY, jpeg } from '../gltf/jpeg'
import { type Ktx2Options, ktx2 } from '../gltf/ktx2'
import { type Picture, srgb } from '../gltf/png'
import { halved, relief, remembered, type Weave, woven } from '../person/fabric'
import type { MadeFile, MakePart } from '../recipe'
import { isSized, itemId, PLAIN, PRINTS } from './pack/items'
import { PACK } from './pack/place'
import { FABRICS, type Fabric, fileOf, plainOf, RELIEF_SIZE, reliefOf, SIZES } from './wardrobe/cloths'
import { PRINT } from './wardrobe/prints'

/**
 * The sizes must run from small to large, each twice the one before: the halved pictures are
 * matched against them by width.
 */
const LARGEST = SIZES[SIZES.length - 1]

/** The pictures of what one kind of her clothes is made of, and the pack's other colours of it; each in every size. */
export const make: MakePart = async (progress, _, piece) => {
  // The piece must be a key of the fabrics; the cast doesn't check it.
  const kind = piece as keyof typeof FABRICS
  const fabric: Fabric = FABRICS[kind]
  progress(`weaving ${fabric.file}`)
  const large = remembered(fabric.weave, LARGEST)
  const pictures = await weave(fabric, large)
  progress(`dyeing ${fabric.file}`)
  return [...pictures, ...(await dye(kind, remembered(fabric.weave, SIZES[0]), large))]
}

async function weave(fabric: Fabric, large: Weave): Promise<MadeFile[]> {
  const files: MadeFile[] = []
  // Their shades are so soft that the smaller form of compression would break them into blocks.
  const cloth = woven(large, LARGEST, fabric.colour, fabric.print, fabric.second)
  // A JPEG fabric gets one plain file for each size. Otherwise the sizes are compressed, and the
  // smallest also has a plain copy beside it.
  for (const picture of everySize(cloth)) {
    const path = fileOf(fabric.file, picture.width, fabric.type)
    if (fabric.type === 'image/jpeg') files.push({ path, bytes: await jpeg(picture) })
    else if (picture.width === SIZES[0]) files.push(...(await both(path, picture, { fine: true })))
    else files.push({ path, bytes: await ktx2(picture, { fine: true }) })
  }
  if (!fabric.relief) return files
  const folds = relief(fabric.weave, fabric.reliefSize ?? RELIEF_SIZE, fabric.relief)
  return [...files, ...(await both(reliefOf(fabric), folds, { data: true, fine: true }))]
}

/** A picture that she may come in: compressed, and plain beside it. */
const both = async (path: string, picture: Picture, options: Ktx2Options): Promise<MadeFile[]> => [
  { path, bytes: await ktx2(picture, options) },
  { path: plainOf(path), bytes: await jpeg(picture) },
]

async function dye(kind: string, small: Weave, large: Weave): Promise<MadeFile[]> {
  const files: MadeFile[] = []
  for (const { slot, first, colours } of PLAIN) {
    // A kind without other colours gives an empty list.
    if (slot !== kind) continue
    for (const [i, [, hex]] of colours.entries()) {
      // Ids count on from the slot's first number, so the order of the colours decides which file
      // is which.
      const id = itemId(slot, first + i)
      const path = `${PACK.folder}/${id}`
      // A plain colour needs just the small weave and one JPEG. A print is drawn at the largest
      // size and then halved.
      const printed = PRINTS[id]
      if (!printed) {
        files.push({ path: `${path}.jpg`, bytes: await jpeg(woven(small, SIZES[0], srgb(hex))) })
        continue
      }
      const sizes = everySize(
        woven(large, LARGEST, srgb(printed.ground ?? hex), PRINT[printed.print], srgb(printed.second)),
      )
      // Items without sizes take the last picture, the smallest, since the list starts with the
      // largest.
      if (isSized(id))
        for (const picture of sizes)
          files.push({ path: `${path}-${picture.width}.ktx2`, bytes: await ktx2(picture) })
      else files.push({ path: `${path}.jpg`, bytes: await jpeg(sizes.at(-1)!, BUSY) })
    }
  }
  return files
}

/** From the largest to the smallest. */
function everySize(picture: Picture): Picture[] {
  const sizes = [picture]
  while (sizes.length < SIZES.length) sizes.push(halved(sizes.at(-1)!))
  return sizes
}
