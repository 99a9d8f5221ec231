import type { LookSelection } from '../options/look-selection'
import { wornName } from './describe-look'
import type { LookCatalogue } from './look-catalogue'
import { lookPart, lookSelection, scopeOf } from './look-keys'
import type { BuiltinLook, LookPreview } from './look-preview'
import type { LookRecord } from './look-record'
import type { NewLook, SavedLook, TryOn } from './try-on'

/** A look is kept longer than the pack that it has a colour of. */
const LOST_COLOUR = 'A colour of this look is no longer installed: the piece shows as it came.'

const NAME_LENGTH = 60 // characters
const TAGS = 12
const COLOURS = 6

/**
 * Saves the look on show to My Looks. Only then does the app keep it for her: otherwise a look that could not be
 * saved, and was put back, would be on her again at the next start.
 */
export async function keep(preview: LookPreview, { name }: { readonly name?: string }): Promise<void> {
  const { session, host, state } = preview
  const recipe = session?.recipe
  if (!session || !recipe || state.busy) return
  const { avatar } = session
  const selection = { ...avatar.options?.selection }
  preview.serial++
  preview.emit({ busy: true, saving: true, message: 'Saving to My Looks…' })
  /** Dropped meanwhile, it stays in My Looks, but something else decides what she wears. */
  const open = () => preview.session === session
  try {
    const saved = await host.saveMine?.(
      avatar,
      newLook(session, recipe, selection, name || nameOf(preview.catalogue(avatar), recipe, selection)),
    )
    if (open()) await host.persist(avatar, selection)
    rememberLiked(preview, recipe)
    if (open()) preview.close(saved ? `Saved as “${saved.name}”.` : 'Kept as her look.')
  } catch {
    if (open()) preview.emit({ busy: false, message: 'Could not save this look. Try Save again.' })
  } finally {
    preview.emit({ saving: false })
  }
}

/** Wears a built-in or saved look for good. A try-on ends when it is on, and not before: it may fail to load. */
export async function wear(
  preview: LookPreview,
  look: BuiltinLook | SavedLook,
  { label }: { readonly label?: string },
): Promise<boolean> {
  const { session, host } = preview
  const avatar = preview.dressable
  if (!avatar || !look.selection) return false
  return preview.act(avatar, 'That look could not load. Her look is unchanged.', async (valid) => {
    if (session) host.release?.(session.avatar)
    preview.emit({ busy: true, message: `Putting on ${label || look.name || 'the look'}…` })
    const worn = avatar.options?.selection
    const selection = lookSelection(look, worn, preview.rules(avatar), scopeOf(look))
    if (!(await preview.put(avatar, selection, valid, { isNew: true }))) return false
    const wears = avatar.options?.selection
    const isLost = Object.entries(selection).some(
      ([key, colour]) =>
        key.startsWith('texture:') && colour && wears?.[key as `texture:${string}`] !== colour,
    )
    preview.close(isLost ? LOST_COLOUR : '')
    await host.persist(avatar, { ...wears })
    return true
  })
}

function newLook(
  { prompt, provider, rules }: TryOn,
  { tags, palette }: LookRecord,
  worn: LookSelection,
  name: string,
): NewLook {
  return {
    name: (name || 'My look').slice(0, NAME_LENGTH),
    selection: lookPart(worn, rules, { generated: true }),
    recipe: {
      prompt,
      tags: tags.slice(0, TAGS),
      palette: palette.slice(0, COLOURS),
      source: provider?.source === 'rulo' ? 'rulo' : 'rules',
    },
  }
}

/** "Black sneakers" is what came last, and no name for all that she wears. */
function nameOf(catalogue: LookCatalogue, { title }: LookRecord, worn: LookSelection): string {
  const whole = wornName(catalogue, worn)
  // "No scarf" is what has changed, and no name for what she wears.
  const isLess = whole !== '' && /^no /i.test(title)
  return isLess || whole.toLowerCase().includes(title.toLowerCase()) ? whole : title
}

/** The look is saved, whatever becomes of the memory. */
function rememberLiked({ host }: LookPreview, look: LookRecord): void {
  try {
    host.remember?.('liked', look)
  } catch {
    // Nothing that the user asked for is missing.
  }
}
