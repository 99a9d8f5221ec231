/*
 * Composes and loads a look before it is shown, so that putting it on needs little or no wait. The
 * work starts at once, and `drop` and `commit` both build on its one promise. The flag `over`
 * settles who must dispose of the loaded colours.
 */
import type { AheadJob } from '../body/ahead-job'
import type { PreparedLook } from '../options/avatar3d-appearance'
import { type LookSelection, sameSelection } from '../options/look-selection'
import { NOT_COMPOSED, tellNothing } from './compose-try-on'
import { lookSelection } from './look-keys'
import type { LookPreview } from './look-preview'
import { tryList } from './try-next'
import type { LookRanking, RankRequest } from './try-on'

/** A selection whose colours are loaded, so that it can go on at once. */
export interface ReadyLook {
  readonly selection: LookSelection
  readonly prepared: PreparedLook
}

interface MadeAhead extends LookRanking {
  /** Null when nothing could be composed. */
  readonly ready: ReadyLook | null
}

/** Composes a look unseen, over what she wears now, and loads it. Other actions don't stop it until it is to be shown. */
export function lookAhead(preview: LookPreview, request: RankRequest): AheadJob<MadeAhead> | null {
  const avatar = preview.dressable
  const options = avatar?.options
  if (!options) return null
  const base = options.selection
  let over = false
  const wanted = () => !over && preview.isHere(avatar)

  const make = async (): Promise<MadeAhead | null> => {
    const ranking = await preview.rank(avatar, request)
    const [first] = ranking.ranked
    if (!wanted()) return null
    if (!first) return { ...ranking, ready: null }
    const selection = lookSelection(first, base, ranking.rules, { generated: true })
    const prepared = await preview.host.prepare(avatar, selection, wanted)
    if (wanted()) return { ...ranking, ready: { selection, prepared } }
    // Dropped while loading: `drop` will find null, so the colours have to be released here.
    prepared.dispose()
    return null
  }
  // A failure counts as nothing made, so neither `drop` nor `commit` has to handle a rejection.
  const ready = make().catch(() => null)

  return {
    ready,
    drop() {
      if (over) return
      over = true
      void ready.then((made) => made?.ready?.prepared.dispose())
    },
    async commit() {
      if (over) return false
      return preview.act(avatar, NOT_COMPOSED, async (valid) => {
        preview.host.release?.(avatar)
        preview.emit({ busy: true })
        const made = await ready
        if (over || !made) {
          if (valid()) preview.emit({ busy: false })
          return false
        }
        // Set only after the wait: any earlier, `wanted` would turn false and `make` would discard
        // its own result. From here on `drop` does nothing.
        over = true
        // If her selection has changed since `base`, the loaded one would undo that change, so
        // only the ranking is passed on. Disposal comes before the next check, which may return.
        const fits = valid() && sameSelection(options.selection, base)
        if (!fits) made.ready?.prepared.dispose()
        if (!valid()) return false
        if (made.ranked.length === 0) return tellNothing(preview, made)
        const { prompt, meant } = request
        return tryList(preview, { ...made, prompt, meant, ready: fits ? made.ready : null })
      })
    },
  }
}
