import { LAST, type LastChange } from '../companion/step-back'
import { post } from './bridge'
import type { Page } from './page'

/** What happened to her last; a bare "go back" means that. Null when nothing has. */
export function lastChange({ studios }: Page): LastChange | null {
  const deed = studios.stylist?.deeds.latest('walk', 'look', 'pose')
  if (!deed) return null
  return deed.kind === 'walk' ? LAST.move : LAST.look
}

/** Notes that she is about to come closer, or to step back. Asked to come where she is already, she is still close. */
export function noteWalk({ studios, view }: Page, closer: boolean): void {
  const wasClose = view.zoomed()
  studios.stylist?.deeds.note({
    kind: 'walk',
    shows: () => (closer ? view.zoomed() : wasClose && !view.zoomed()),
    undo() {
      if (closer) view.reset(false)
      else view.closeup()
      post('view', { changed: view.changed() })
      return true
    },
  })
}
