/*
 * Turns a caller's clip list into rows fit to offer: an id is taken as it stands or its row is
 * dropped, while the other texts are cut to short clean lines.
 */
import { list, text } from './clean-input'

/** An installed clip as the decision service hears of it. */
export interface ClipRow {
  readonly id: string
  readonly label: string
  readonly category: string
  readonly aliases: readonly string[]
}

export const MAX_CLIPS = 200

const CLIP_ID = /^[a-z0-9][a-z0-9_-]{0,63}$/
const LABEL_LENGTH = 80
const NAME_LENGTH = 40
const MOST_ALIASES = 6

/** The clips worth offering, each once. */
export function cleanClips(clips: readonly ClipRow[] | undefined): readonly ClipRow[] {
  const kept = new Map<string, ClipRow>()
  for (const { id, label, category, aliases } of list(clips)) {
    if (kept.size === MAX_CLIPS) break
    // The first row with an id wins, and dropped rows take no place under the limit.
    if (typeof id !== 'string' || !CLIP_ID.test(id) || kept.has(id)) continue
    const names = list(aliases).map((alias) => text(alias, NAME_LENGTH))
    // A blank label falls back on the id, so "hello-run" reads "hello run".
    kept.set(id, {
      id,
      label: text(label, LABEL_LENGTH) || id.replaceAll('-', ' '),
      category: text(category, NAME_LENGTH),
      aliases: names.filter(Boolean).slice(0, MOST_ALIASES),
    })
  }
  return [...kept.values()]
}
