import type { MenuCatalogue } from '../stage/menus'
import { messageOf, tellUser } from './bridge'
import type { Page } from './page'
import { uuid } from './uuid'

const PROMPT = 140 // characters

/** What she wears. Every promise tells whether it was done, and none fails. */
export const lookCommands = (page: Page) => ({
  /** Null before she is here. */
  catalogue: (): MenuCatalogue | null => page.studios.catalogue(),

  look(kind: unknown, value: unknown): boolean {
    page.instinct?.pause()
    if (kind === 'body') page.studios.route?.giveWay('body')
    else if (kind !== 'expression' && kind !== 'lighting') page.studios.route?.giveWay('clothes')
    if (kind === 'body') {
      page.studios.releasePoseControl()
      page.studios.noteOwnPose(String(value))
    }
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
  newLook: (prompt: unknown = '') =>
    answered(async () => {
      const { looks } = page.studios
      if (!looks || !page.avatar?.options) return false
      page.instinct?.pause()
      page.studios.route?.giveWay('clothes')
      page.studios.stylist?.dress({ since: performance.now() })
      const answer = await looks.another({ prompt: String(prompt ?? '').slice(0, PROMPT) })
      const { preview, notes, message } = looks.state
      // Where no look came of it, the first of them is told already.
      if (preview && !notes.includes(message)) tellUser(notes.join(' '))
      page.studios.tellMenus()
      return answer
    }),

  keepLook: () => answered(() => page.studios.endTryOn('keep')),
  putBack: () =>
    answered(() => {
      page.studios.route?.giveWay('clothes')
      return page.studios.endTryOn('undo')
    }),
  saveLook: () => answered(() => page.studios.saveLook()),

  /** "builtin:" or "mine:" and an id. */
  wearLook: (ref: unknown) =>
    answered(async () => {
      page.instinct?.pause()
      page.studios.route?.giveWay('clothes')
      const worn = await page.studios.wearLook(String(ref))
      page.studios.tellMenus()
      return worn
    }),

  removeLook: (id: unknown) => page.studios.removeLook(String(id)),

  /** A small show of looks to choose from. */
  show: () =>
    answered(async () => {
      const { route } = page.studios
      if (!route || !page.avatar?.options) return false
      page.instinct?.pause()
      await route.run(
        { kind: 'show', source: 'menu', explicit: true },
        { turn: `menu-${uuid()}`, via: 'typed' },
      )
      page.studios.tellMenus()
      return true
    }),
})

/** What fails in a studio is told to the user; the app hears false. */
async function answered<Answer>(deed: () => Promise<Answer>): Promise<Answer | false> {
  try {
    return await deed()
  } catch (error) {
    tellUser(messageOf(error))
    return false
  }
}
