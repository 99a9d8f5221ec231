import type { MenuCatalogue } from './menus'
import type { Page } from './page'
import { uuid } from './uuid'

const PROMPT = 140 // characters

/** What she wears. Every promise tells whether it was done. */
export const lookCommands = (page: Page) => ({
  /** Null before she is here. */
  catalogue: (): MenuCatalogue | null => page.studios.catalogue(),

  look(kind: unknown, value: unknown): boolean {
    page.instinct?.pause()
    if (kind === 'body') page.studios.releasePose()
    return page.studios.choose(String(kind), value)
  },

  resetLook(): void {
    page.instinct?.pause()
    page.studios.resetLook()
  },

  restoreArtistDefaults(): void {
    page.instinct?.pause()
    page.studios.restoreArtistDefaults()
  },

  /** Composes a look from words; without any, a surprise. */
  async newLook(prompt: unknown = ''): Promise<unknown> {
    const { looks } = page.studios
    if (!looks || !page.avatar?.options) return false
    page.instinct?.pause()
    page.studios.releasePose()
    const answer = await looks.another({ prompt: String(prompt ?? '').slice(0, PROMPT) })
    page.studios.tellMenus()
    return answer
  },

  keepLook: () => page.studios.endTryOn('keep'),
  putBack: () => page.studios.endTryOn('undo'),
  saveLook: () => page.studios.saveLook(),

  /** "builtin:" or "mine:" and an id. */
  async wearLook(ref: unknown): Promise<boolean> {
    page.instinct?.pause()
    const worn = await page.studios.wearLook(String(ref))
    page.studios.tellMenus()
    return worn
  },

  removeLook: (id: unknown) => page.studios.removeLook(String(id)),

  /** A small show of looks to choose from. */
  async show(): Promise<boolean> {
    const { route } = page.studios
    if (!route || !page.avatar?.options) return false
    page.instinct?.pause()
    await route.run(
      { kind: 'show', source: 'menu', explicit: true },
      { turn: `menu-${uuid()}`, via: 'typed' },
    )
    page.studios.tellMenus()
    return true
  },
})
