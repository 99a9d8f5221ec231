import type { AppearanceItem, AppearancePack } from '../../../src/options/appearance-packs'
import type { MadeFile, MakePart } from '../../recipe'
import { SIZES } from '../wardrobe/fabrics'
import { ENVIRONMENT, studio } from './environment'
import { sculpted } from './expression'
import { EYES, HAIR, itemId, PLAIN, PRINTS, SKIN } from './items'
import { INDEX, PACK } from './place'

type Item = Omit<AppearanceItem, 'pack'>

const FACE_SIZES = [512, 1024]
const COUNTS = { skin: 6, eyes: 11, hair: 5 }

/** The pack that a look may choose colours, a studio and an expression from, and the index that lists it. */
export const make: MakePart = async (progress, made) => {
  progress('sculpting an expression')
  const own: MadeFile[] = [
    { path: `${PACK.folder}/${ENVIRONMENT.file}`, bytes: studio() },
    { path: `${PACK.folder}/sly-smile.json`, bytes: await sculpted(made) },
  ]
  const variants: Record<string, { size: number; file: string }[]> = {}
  const pictures: string[] = []
  /** A picture by its smallest size, or by its only one. */
  const picture = (id: string, sizes: readonly number[]): string => {
    const all = sizes.map((size) => ({ size, file: `${id}-${size}.ktx2` }))
    const file = all[0]?.file ?? `${id}.ktx2`
    if (all.length) variants[file] = all
    pictures.push(...(all.length ? all.map((one) => one.file) : [file]))
    return file
  }
  const painted = ({ slot, material, first }: typeof SKIN, label: string, count: number, sizes: number[]) =>
    Array.from({ length: count }, (_, i): Item => {
      const id = itemId(slot, first + i)
      return { id, label: `${label} ${i + 1}`, kind: 'texture', slot, material, file: picture(id, sizes) }
    })

  const items: Item[] = [
    ...painted(SKIN, 'Face', COUNTS.skin, FACE_SIZES),
    ...painted(EYES, 'Eyes', COUNTS.eyes, []),
    ...painted(HAIR, 'Hair', COUNTS.hair, []),
    ...PLAIN.flatMap(({ slot, material, first, colours }) =>
      colours.map(([label, hex], i): Item => {
        const id = itemId(slot, first + i)
        const surface = id in PRINTS ? { file: picture(id, SIZES) } : { solid: hex }
        return { id, label, kind: 'texture', slot, material, ...surface }
      }),
    ),
    { id: 'sly-smile', label: 'Sly smile', kind: 'expression', region: 'mouth', file: 'sly-smile.json' },
  ]

  const files: Record<string, { bytes: number }> = {}
  for (const { path, bytes } of own) files[path.slice(PACK.folder.length + 1)] = { bytes: bytes.length }
  for (const file of pictures) files[file] = { bytes: (await made(`${PACK.folder}/${file}`)).length }
  const pack: Omit<AppearancePack, 'base' | 'items'> & { directory: string; items: Item[] } = {
    id: PACK.id,
    label: PACK.label,
    directory: PACK.id,
    items,
    files,
    variants,
    environment: ENVIRONMENT,
  }
  const index = new TextEncoder().encode(JSON.stringify({ version: 1, packs: [pack] }))
  return [{ path: INDEX, bytes: index }, ...own]
}
