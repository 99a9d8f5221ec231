import { type AppearanceItem, readFile, textureKey } from './appearance-packs'
import type { Avatar3DAppearance, PreparedLook } from './avatar3d-appearance'
import type { LookSelection, PerformanceProfile } from './look-selection'
import { BrokenChoice, Cancelled } from './wardrobe-textures'

/** Changes hair, clothes, the sculpted face and the colours to those of a look. Only what it names is loaded. */
export function updateAssets(appearance: Avatar3DAppearance, selection: LookSelection): void {
  const key = keyOf(appearance, selection)
  const prepared = appearance.preparedSelection
  appearance.preparedSelection = null
  const ready = prepared?.key === key ? prepared.textures : null
  if (!ready) prepared?.textures.dispose()
  if (key === appearance.assetSelectionKey) {
    ready?.dispose()
    return
  }
  appearance.assetSelectionKey = key
  appearance.generation++
  showWardrobe(appearance, selection)
  void wearFace(appearance, selection)
  if (ready) ready.commit()
  else void loadTextures(appearance, selection)
}

/** Shows what the look's hair and clothes items show, and hides what they hide. */
export function showWardrobe(appearance: Avatar3DAppearance, selection: LookSelection): void {
  const { items, originalVisibility } = appearance
  const nodes = appearance.avatar.options?.nodes
  if (!nodes) return
  const named = (names: readonly string[] = []) => names.flatMap((name) => nodes.get(name) ?? [])
  for (const item of items) {
    if (item.kind !== 'hair') continue
    for (const node of named([...(item.nodes ?? []), ...(item.hideNodes ?? [])])) {
      node.visible = originalVisibility.get(node) ?? true
    }
  }
  for (const kind of ['clothes', 'hair'] as const) {
    const item = items.find((one) => one.kind === kind && one.id === selection[kind])
    for (const node of named(item?.hideNodes)) node.visible = false
    for (const node of named(item?.nodes)) node.visible = true
  }
}

/** Loads a look's colours unseen, for the next `select` of the same look. */
export async function prepareLook(
  appearance: Avatar3DAppearance,
  selection: LookSelection,
  valid: () => boolean,
): Promise<PreparedLook> {
  const key = keyOf(appearance, selection)
  const textures = await appearance.textures.prepare(
    coloursOf(appearance, selection),
    profileOf(selection),
    valid,
  )
  return {
    commit: () => {
      appearance.preparedSelection = { key, textures }
    },
    dispose: () => textures.dispose(),
  }
}

async function wearFace(appearance: Avatar3DAppearance, selection: LookSelection): Promise<void> {
  const { sculpted, items, generation, avatar } = appearance
  const item = items.find(({ kind, id }) => kind === 'expression' && id === selection.expression)
  if (sculpted.active && item === appearance.sculptedItem) return
  if (!item?.file || !item.pack) {
    sculpted.wear([])
    appearance.sculptedItem = undefined
    appearance.wornExpression = selection.expression
    return
  }
  appearance.status = 'Loading original expression…'
  const current = () => generation === appearance.generation && !avatar.disposed
  try {
    const bytes = await readFile(item.pack, item.file)
    if (!current()) return
    const face = appearance.decodeFace(bytes)
    sculpted.wear(face)
    appearance.sculptedItem = item
    appearance.wornExpression = item.id
    appearance.status = ''
  } catch (error) {
    if (current()) refuse(appearance, 'expression', item, appearance.wornExpression, error)
  }
}

async function loadTextures(appearance: Avatar3DAppearance, selection: LookSelection): Promise<void> {
  const { textures, generation, avatar } = appearance
  const current = () => generation === appearance.generation && !avatar.disposed
  try {
    const batch = await textures.prepare(coloursOf(appearance, selection), profileOf(selection), current)
    if (current()) batch.commit()
    batch.dispose()
  } catch (error) {
    if (error instanceof Cancelled || !current()) return
    if (!(error instanceof BrokenChoice)) throw error
    const key = textureKey(error.item)
    refuse(appearance, key, error.item, textures.wornUnder(key), error)
  }
}

/**
 * Puts the look back to what she wears: a choice that could not be shown counts as never made, so that
 * the same one can be tried again.
 */
function refuse(
  appearance: Avatar3DAppearance,
  key: 'expression' | `texture:${string}`,
  item: AppearanceItem,
  worn: string | undefined,
  reason: unknown,
): void {
  const message = reason instanceof Error ? reason.message : String(reason)
  const { options } = appearance.avatar
  // At another quality she may fail to get a colour anew that she wears already; then she keeps it.
  if (options && worn !== item.id) options.select({ ...options.selection, [key]: worn })
  appearance.status = message
  if (worn !== item.id) appearance.onRefusal?.(item)
}

const coloursOf = ({ items }: Avatar3DAppearance, selection: LookSelection): AppearanceItem[] =>
  items.filter((item) => item.kind === 'texture' && selection[textureKey(item)] === item.id)

/** At Minimal her clothes keep their patterns: the colours are those of the level above. */
const profileOf = ({ performance = 'balanced' }: LookSelection): PerformanceProfile =>
  performance === 'minimal' ? 'eco' : performance

/** Names all that decides which assets are loaded, and at which size. */
function keyOf({ avatar }: Avatar3DAppearance, selection: LookSelection): string {
  const entries = Object.entries(selection).filter(
    ([key, value]) => value !== undefined && /^(hair|clothes|expression|performance)$|^texture:/.test(key),
  )
  return JSON.stringify([entries.sort(([a], [b]) => (a < b ? -1 : 1)), avatar.textureLimit])
}
