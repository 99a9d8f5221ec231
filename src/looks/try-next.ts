import type { ReadyLook } from './look-ahead'
import { lookSelection } from './look-keys'
import type { LookPreview, Valid } from './look-preview'
import type { LookRecord } from './look-record'
import type { LookRanking, TryOn } from './try-on'

/** Looks to try one after another. */
export interface Presentation extends Partial<LookRanking> {
  readonly ranked: readonly LookRecord[]
  readonly prompt?: string
  readonly meant?: string
  /** The place of the look to show now. */
  readonly index?: number
  /** That look, made over what she wears now. */
  readonly ready?: ReadyLook | null
}

const KEPT_KEYS = 80 // two for each look
const FAILED = 'That look could not load. Your previous look is still here.'
const LAST = 'That was the last one of this batch. Another composes a fresh batch.'

/** Tries on a look of a given list, whatever pose she has taken; true when that very look is on show. */
export async function tryList(preview: LookPreview, list: Presentation): Promise<boolean> {
  const { ranked, prompt = '', meant = prompt, provider = null, notes = [], index = 0, ready } = list
  const avatar = preview.dressable
  if (!avatar || ranked.length === 0) {
    ready?.prepared.dispose()
    return false
  }
  const rules = list.rules ?? preview.rules(avatar)
  Object.assign(preview.openFor(avatar), {
    ranked,
    prompt,
    meant,
    provider,
    notes,
    rules,
    index: index - 1,
  })
  return tryNext(preview, ready)
}

/** Tries on the next look of the ranking; true when it is on show. */
export async function tryNext(preview: LookPreview, ready?: ReadyLook | null): Promise<boolean> {
  const { session, host } = preview
  const look = session?.ranked[session.index + 1]
  if (!session || !look || !preview.isHere(session.avatar)) {
    ready?.prepared.dispose()
    return false
  }
  const { avatar, rules } = session
  session.index++
  const tryOn = async (valid: Valid) => {
    preview.emit({ open: true, busy: true, message: 'Trying it on…' })
    const selection =
      ready?.selection ?? lookSelection(look, avatar.options?.selection, rules, { generated: true })
    if (!(await preview.put(avatar, selection, valid, { ready: ready?.prepared, isNew: true }))) return false
    takeOver(preview, session, look)
    await host.reveal?.(avatar, session.recipe!, valid)
    return valid()
  }
  return preview.act(avatar, FAILED, tryOn, 'Try another look.')
}

/** She has the look on: from now on it is the one that can be kept. */
function takeOver(preview: LookPreview, session: TryOn, look: LookRecord): void {
  const { avatar, ranked, provider, notes, index } = session
  session.recipe = { ...look, selection: preview.worn(session) }
  const keys = [...(preview.shown.get(avatar) ?? []), look.signature, look.visual]
  preview.shown.set(avatar, keys.slice(-KEPT_KEYS))
  preview.emit({
    busy: false,
    preview: true,
    provider,
    notes,
    title: look.title,
    position: index + 1,
    total: ranked.length,
    // A single look is no batch.
    message: ranked.length > 1 && index + 1 === ranked.length ? LAST : '',
  })
}
