import { asksForFace } from './acted-feelings'
import type { Stylist } from './stylist'

/** So long after a face "undo that" means it, though it may have faded by itself. */
const MEANT_FOR = 60_000 // ms

/** Notes a face that the user asked for. What she feels at the user's words is nothing to take back. */
export function noteFace({ host, deeds }: Stylist, name: string): void {
  const at = host.now()
  deeds.note({
    kind: 'face',
    name,
    shows: () => host.now() - at < MEANT_FOR,
    undo() {
      host.relax()
      return true
    },
  })
}

const MADE =
  /\b(?:smile|grin|laugh|frown|pout|wink|scowl|sulk|blush|cry|tongue|eyebrows?|kiss|expression)\b|[笑哭]一|眨眼|瞪/i

/** Whether a line asks her for a face, in whatever words. */
export const wantsFace = (line: string): boolean => asksForFace(line) || MADE.test(line)
