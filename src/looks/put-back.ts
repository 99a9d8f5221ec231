import { lookSelection } from './look-keys'
import type { LookPreview } from './look-preview'

/** Back to the look before, or from the first to what she wore. */
export async function back(preview: LookPreview): Promise<boolean> {
  const { session, host } = preview
  const recipe = session?.recipe
  if (!session || !recipe || preview.state.saving) return false
  const { avatar, rules, trail } = session
  const earlier = trail.pop()
  if (!earlier) {
    host.remember?.('passed', recipe)
    await undo(preview)
    return preview.session === null
  }
  return preview.act(avatar, 'Could not go back. This look is still on.', async (valid) => {
    host.release?.(avatar)
    preview.emit({ busy: true, message: 'Putting the last one back on…' })
    const selection = lookSelection(earlier, avatar.options?.selection, rules, { generated: true })
    if (!(await preview.put(avatar, selection, valid))) return false
    host.remember?.('passed', recipe)
    session.recipe = earlier
    preview.emit({ busy: false, preview: true, title: earlier.title, message: '' })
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
