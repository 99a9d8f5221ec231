import type { Avatar3D } from '../renderer/avatar3d'
import { generateLooks } from './generate-looks'
import type { LookPreview } from './look-preview'
import { rulesFor } from './look-rules'
import { rankTryOn } from './rank-try-on'
import { tryNext } from './try-next'
import type { LookContext, LookRanking, RankRequest } from './try-on'

const PROMPT_LENGTH = 140 // characters
export const NOT_COMPOSED = 'Could not compose a look. Your look is unchanged.'

/** The next look of the ranking, else the first of a fresh one. */
export async function another(preview: LookPreview, { prompt }: { readonly prompt?: string }): Promise<void> {
  const avatar = preview.dressable
  const session = preview.session?.avatar === avatar ? preview.session : null
  if (prompt === undefined && session?.ranked[session.index + 1]) await preview.showNext()
  else if (prompt === undefined && session)
    await generate(preview, { prompt: session.prompt, meant: session.meant })
  else await generate(preview, { prompt: prompt?.trim().slice(0, PROMPT_LENGTH) })
}

/** Composes and ranks looks, and tries on the first. */
export async function generate(preview: LookPreview, request: RankRequest): Promise<void> {
  const avatar = preview.dressable
  if (!avatar) return
  const { prompt = '', meant = prompt } = request
  await preview.act(avatar, NOT_COMPOSED, async (valid) => {
    const session = preview.openFor(avatar)
    preview.host.release?.(avatar)
    preview.emit({
      open: true,
      busy: true,
      preview: session.recipe !== null,
      prompt,
      provider: null,
      notes: [],
      message: prompt ? `Composing looks for “${prompt}”…` : 'Composing a surprise from her wardrobe…',
    })
    const ranking = await rank(preview, avatar, request)
    if (!valid()) return false
    if (ranking.ranked.length === 0) return tellNothing(preview, ranking)
    Object.assign(session, ranking, { prompt, meant, index: -1 })
    return tryNext(preview)
  })
}

/** Looks in the order in which to try them: those given, else new ones. */
export async function rank(
  preview: LookPreview,
  avatar: Avatar3D,
  { prompt = '', meant = prompt, looks, notes = [], extra = {} }: RankRequest,
): Promise<LookRanking> {
  const { host, shown } = preview
  const catalogue = preview.catalogue(avatar)
  const rules = rulesFor(catalogue.characterId)
  const current = avatar.options?.selection
  const batch = looks
    ? { looks, notes }
    : generateLooks(catalogue, { prompt: meant, current, recent: shown.get(avatar), seed: host.seed?.() })
  if (batch.looks.length === 0) return { ranked: [], notes: batch.notes, rules, provider: null }
  const question = { prompt: meant, character: rules?.name ?? '', ...contextOf(preview, avatar), ...extra }
  return { ...(await rankTryOn(batch.looks, host.decide, question)), notes: batch.notes, rules }
}

/** Says why there is no new look. Always false: nothing new is on show. */
export function tellNothing(preview: LookPreview, { notes }: LookRanking): boolean {
  const message = notes[0] ?? 'No new looks can be made from this wardrobe.'
  preview.emit({ open: true, busy: false, notes, message })
  return false
}

/** What goes with the question is a help, not a need. */
function contextOf({ host }: LookPreview, avatar: Avatar3D): LookContext {
  try {
    return host.extra?.(avatar) ?? {}
  } catch {
    return {}
  }
}
