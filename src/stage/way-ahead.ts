import type { Avatar3D } from '../renderer/avatar3d'
import type { ImagePoint } from '../renderer/view/camera'
import { headIn } from '../renderer/view/framing'
import { smoothstep, unit } from '../skeleton/easing'
import type { PoseChange } from './standing-place'

/** Where a change of pose takes her head: a view that only goes after it always comes late. */
export class WayAhead {
  /** Where her head comes by, evenly in time, in logical pixels; and what that was told for. */
  private heads: readonly ImagePoint[] = []
  private target: PoseChange['target'] | null = null
  private width = 0
  private height = 0
  private orbit: Avatar3D['orbit'] | null = null

  /** How far her head goes on the image between two page times (ms), in logical pixels. */
  between(avatar: Avatar3D, change: PoseChange, from: number, to: number): ImagePoint {
    if (!this.isToldFor(avatar, change)) this.tell(avatar, change)
    const { heads } = this
    if (!heads.length) return { x: 0, y: 0 }
    const a = placeOn(heads, change, from)
    const b = placeOn(heads, change, to)
    return { x: along(heads, b, 'x') - along(heads, a, 'x'), y: along(heads, b, 'y') - along(heads, a, 'y') }
  }

  private isToldFor({ width, height, orbit }: Avatar3D, { target }: PoseChange): boolean {
    return this.target === target && this.width === width && this.height === height && this.orbit === orbit
  }

  private tell(avatar: Avatar3D, { from, passes, target }: PoseChange): void {
    const { width, height, orbit } = avatar
    Object.assign(this, { target, width, height, orbit })
    this.heads = [from, ...(passes?.() ?? []), target].flatMap((frames) => headIn(avatar, frames) ?? [])
  }
}

/** How far she is on her way at a page time (ms): a whole number where she comes by. */
function placeOn({ length }: readonly ImagePoint[], { start, duration }: PoseChange, now: number): number {
  const share = unit((now - start) / duration)
  const last = length - 1
  // What she passes tells how fast she goes; between two poses alone she sets out and arrives softly.
  return last * (last > 1 ? share : smoothstep(share))
}

function along(heads: readonly ImagePoint[], place: number, axis: keyof ImagePoint): number {
  const from = heads[Math.floor(place)][axis]
  return from + (heads[Math.ceil(place)][axis] - from) * (place % 1)
}
