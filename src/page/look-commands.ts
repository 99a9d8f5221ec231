import { post } from './bridge'
import type { MenuCatalogue } from './menus'
import type { Page } from './page'
import { uuid } from './uuid'

const PROMPT = 140 // characters

/** What she wears. Every promise tells whether it was done. */
export const lookCommands = (page: Page) => {
  const tellMenus = () => post('look', { catalogue: page.studios.catalogue() })

  /** Lets the try-on end its session; done when there was one and it is closed. */
  async function endTryOn(how: 'keep' | 'undo'): Promise<boolean> {
    const { looks } = page.studios
    if (!looks?.session) return false
    await looks[how]()
    tellMenus()
    return looks.session === null
  }

  return {
    /** Null before she is here. */
    catalogue: (): MenuCatalogue | null => page.studios.catalogue(),

    look(kind: unknown, value: unknown): boolean {
      page.instinct?.pause()
      if (kind === 'body') page.studios.releasePose()
      return page.studios.choose(String(kind), value)
    },

    resetLook(): void {
      page.instinct?.pause()
      page.studios.resetLook().catch(() => {})
    },

    restoreArtistDefaults(): void {
      page.instinct?.pause()
      page.studios.restoreArtistDefaults().catch(() => {})
    },

    /** Composes a look from words; without any, a surprise. */
    async newLook(prompt: unknown = ''): Promise<unknown> {
      const { looks } = page.studios
      if (!looks || !page.avatar?.options) return false
      page.instinct?.pause()
      page.studios.releasePose()
      const answer = await looks.another({ prompt: String(prompt ?? '').slice(0, PROMPT) })
      tellMenus()
      return answer
    },

    keepLook: () => endTryOn('keep'),
    putBack: () => endTryOn('undo'),
    saveLook: () => page.studios.saveLook(),

    /** "builtin:" or "mine:" and an id. */
    async wearLook(ref: unknown): Promise<boolean> {
      page.instinct?.pause()
      const worn = await page.studios.wearLook(String(ref))
      tellMenus()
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
      tellMenus()
      return true
    },
  }
}
