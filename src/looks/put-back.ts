import { type LookSelection, withoutPose } from '../options/look-selection'
import type { LookPreview } from './look-preview'
import type { TryOn } from './try-on'

/** What she wore at one time, to go back to. */
export interface LookPlace {
  readonly selection: LookSelection
  /** The try-on that it was in; null for what she wore for good. */
  readonly tryOn: TryOn | null
}

export function placeOf(preview: LookPreview): LookPlace {
  const { session } = preview
  const selection = preview.host.getAvatar()?.options?.selection ?? {}
  return { selection, tryOn: session?.recipe ? { ...session } : null }
}

/** Back to what she wore, in the try-on that it was in. What has replaced it for good is no longer hers then. */
export async function back(preview: LookPreview, { selection, tryOn }: LookPlace): Promise<boolean> {
  const { session, host, dressable: avatar } = preview
  if (!avatar) return false
  return preview.act(avatar, 'Could not go back. This look is still on.', async (valid) => {
    host.release?.(avatar)
    preview.emit({ busy: true, message: tryOn ? 'Putting the last one back on…' : 'Putting her look back…' })
    if (!(await preview.put(avatar, overStance(selection, avatar.options?.selection), valid))) return false
    if (session?.recipe) host.remember?.('passed', session.recipe)
    if (tryOn) preview.resume(goOn(tryOn, session))
    else preview.close()
    if (!session) await host.persist(avatar, tryOn?.original ?? { ...avatar.options?.selection })
    return true
  })
}

/** Puts back all that she wore before the try-on. The look that the app keeps never changed. */
export async function undo(preview: LookPreview): Promise<void> {
  const { session, host } = preview
  if (!session || preview.state.saving) return
  const { avatar, original } = session
  await preview.act(avatar, 'Could not restore yet. Please try Discard again.', async (valid) => {
    host.release?.(avatar)
    preview.emit({ busy: true, message: 'Putting her look back…' })
    if (!(await preview.put(avatar, original, valid))) return false
    preview.close()
    return true
  })
}

/** She stays as she stands now, unless she held something in her earlier stance. */
function overStance(earlier: LookSelection, now: LookSelection = {}): LookSelection {
  const { body, hands, leftHand, rightHand } = now
  return earlier.prop ? earlier : { ...withoutPose(earlier), body, hands, leftHand, rightHand }
}

/** "Another" shows none again that was just turned down. */
const goOn = (tryOn: TryOn, since: TryOn | null): TryOn =>
  since?.ranked === tryOn.ranked ? { ...tryOn, index: since.index } : tryOn
