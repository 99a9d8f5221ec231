import type { Avatar3D } from '../renderer/avatar3d'
import { Unanswered } from '../renderer/patience'
import { messageOf } from './bridge'
import type { Page } from './page'
import { nextFrame, restAfter, sleep } from './sleep'

/** How soon what couldn't be had is asked for again. The next pause is twice as long, up to the longest. */
const PAUSE = { first: 5000, longest: 300_000 } // ms
/** How long her shapes are unpacked at once. In a row of frames, a busy phone took seconds for it. */
const AT_ONCE = 6 // ms

/** Whose rest is on its way. */
const served = new WeakSet<Avatar3D>()

/** Has something brought that she goes on without. `bring` rejects as long as it can't be had. */
export function bringLater(page: Page, avatar: Avatar3D, bring: () => Promise<void>): void {
  avatar.missing.push(bring)
  if (page.avatar === avatar) void bringTheRest(page, avatar)
}

/**
 * Asks again for what she had to come without, such as her motions, her colours or a picture on her, while somebody sees
 * her. The app's menus offer it when it is there.
 */
export async function bringTheRest(page: Page, avatar: Avatar3D): Promise<void> {
  const { missing } = avatar
  if (served.has(avatar)) return
  served.add(avatar)
  for (let pause = PAUSE.first; missing.length > 0; ) {
    await sleep(pause)
    if (avatar.disposed) return
    if (!page.visible || document.hidden) continue
    pause = Math.min(2 * pause, PAUSE.longest)
    // In turn: what she wears may need a list that comes with another.
    for (const bring of [...missing]) await bringOne(page, avatar, bring)
  }
  served.delete(avatar)
}

async function bringOne(page: Page, avatar: Avatar3D, bring: () => Promise<void>): Promise<void> {
  try {
    await bring()
  } catch {
    return // It stays on the list.
  }
  avatar.missing.splice(avatar.missing.indexOf(bring), 1)
  if (avatar.disposed) return
  page.studios.tellMenus()
  page.loop.repaint()
}

/** Brings what her face can do beyond her first picture. A feeling that is still on when it is there shows then. */
export const bringShapes = (page: Page, avatar: Avatar3D): Promise<void> =>
  orWithTheRest(page, avatar, async () => {
    await avatar.lateShapes?.bring(avatar.model!, { unpacked: restAfter(AT_ONCE), worn: nextFrame })
    const now = performance.now()
    for (const face of [page.face, page.instinct?.face]) face?.beginAgain(now)
    page.loop.repaint()
  })

/** Brings the smiles that were sculpted for her. */
export const bringSculpts = (page: Page, avatar: Avatar3D): Promise<void> =>
  orWithTheRest(page, avatar, async () => avatar.appearance?.loadSculpts())

/** What can't be had is asked for again with the rest. */
async function orWithTheRest(page: Page, avatar: Avatar3D, bring: () => Promise<void>): Promise<void> {
  try {
    await bring()
  } catch (error) {
    console.warn('3D face:', messageOf(error))
    if (!(error instanceof Unanswered)) page.studios.tellMenus() // They offer it.
    bringLater(page, avatar, bring)
  }
}
