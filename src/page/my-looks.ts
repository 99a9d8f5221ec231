import type { NewLook, SavedLook } from '../looks/look-preview'
import { dated, newestFirst } from '../poses/studio/kept'
import type { Avatar3D } from '../renderer/avatar3d'
import { isRecord } from '../skeleton/record'
import { store } from './bridge'
import { keepChosen } from './choose'
import type { Page } from './page'

const PICTURE = { width: 96, height: 144 } // pixels
const PICTURE_TRIES = 6 // frames

/** Reads My Looks from the app. Refused, the list stays as it was: at first it is empty. */
export async function loadMyLooks({ studios, address: { slug } }: Page): Promise<void> {
  const { ok, value } = await store({ method: 'looks-list', slug })
  if (ok) studios.mine = Array.isArray(value) ? newestFirst(value).flatMap(readSavedLook) : []
}

/** Wears a built-in or a saved look of the menu: "builtin:" or "mine:" and an id. */
export async function wearListed({ studios }: Page, ref: string): Promise<boolean> {
  const { looks } = studios
  if (!looks) return false
  const saved = /^mine:(.*)$/s.exec(ref)?.[1]
  const look =
    saved === undefined
      ? looks.builtins().find(({ id }) => id === ref)
      : studios.mine.find(({ id }) => id === saved)
  if (!look) {
    studios.notice('look', 'That look is no longer available.')
    return false
  }
  studios.endPosing()
  studios.stylist?.dress({ isSaved: saved !== undefined, since: performance.now() })
  return looks.wear(look, { label: look.name ?? '' })
}

/**
 * Keeps the look she wears in My Looks and for her next start. Gives the name that it got, or null where it couldn't be
 * saved; fails with the store's words.
 */
export async function saveWorn(page: Page, name = ''): Promise<string | null> {
  const { avatar, address, studios } = page
  const { lookParts, looks } = studios
  if (!looks || !lookParts || !avatar?.options) return null
  const rules = lookParts.rulesFor(avatar.characterId ?? address.slug)
  const saved = await saveMyLook(page, avatar, {
    name: name || 'My look',
    selection: lookParts.lookPart(avatar.options.selection, rules, { generated: true }),
    recipe: { prompt: '', tags: [], palette: [], source: 'rules' },
  })
  // She may have it from a try-on that a pose has ended.
  if (saved) keepChosen(page)
  return saved?.name ?? null
}

/** Stores a look with its picture. Null when she is no longer on the stage; fails with the store's words. */
export async function saveMyLook(
  page: Page,
  avatar: Avatar3D,
  look: NewLook,
): Promise<{ id: string; name: string } | null> {
  if (avatar !== page.avatar) return null
  const thumbnail = (await page.pictures.nextPicture(avatar, PICTURE, PICTURE_TRIES)) ?? ''
  const reply = await store({
    method: 'looks-save',
    slug: page.address.slug,
    look: dated({ ...look, thumbnail }),
  })
  if (!reply.ok) throw new Error(reply.error || 'Could not save')
  await loadMyLooks(page)
  page.studios.tellMenus()
  const { id, name } = isRecord(reply.value) ? reply.value : {}
  return typeof id === 'string' ? { id, name: String(name ?? look.name) } : null
}

/** One entry of My Looks, or none. A look keeps its place in the list though its name can't be read. */
function readSavedLook(value: unknown): SavedLook[] {
  if (!isRecord(value) || typeof value.id !== 'string' || !isRecord(value.selection)) return []
  const { name, recipe } = value
  const asked = isRecord(recipe) && typeof recipe.prompt === 'string' ? { asked: recipe.prompt } : {}
  return [{ ...value, name: typeof name === 'string' ? name : '', ...asked } as SavedLook]
}
