import { smoothstep, unit } from '../options/easing'
import type { Avatar3D } from '../renderer/avatar3d'
import type { ImagePoint } from '../renderer/view/camera'
import { headIn } from '../renderer/view/framing'
import type { PoseChange } from './standing-place'

/** Where a change of pose takes her head: a view that only goes after it always comes late. */
export class WayAhead {
  /** Where her head comes by, evenly in time, in logical pixels, and what that was told for. */
  private way: { readonly key: readonly unknown[]; readonly heads: readonly ImagePoint[] } | null = null

  /** How far her head goes on the image between two page times (ms), in logical pixels. */
  between(avatar: Avatar3D, change: PoseChange, from: number, to: number): ImagePoint {
    const { width, height, orbit } = avatar
    const key = [change.target, width, height, orbit]
    if (!this.way?.key.every((value, index) => value === key[index])) {
      const poses = [change.from, ...(change.passes ?? []), change.target]
      this.way = { key, heads: poses.flatMap((frames) => headIn(avatar, frames) ?? []) }
    }
    if (!this.way.heads.length) return { x: 0, y: 0 }
    const [a, b] = [placeOn(this.way.heads, change, from), placeOn(this.way.heads, change, to)]
    return { x: b.x - a.x, y: b.y - a.y }
  }
}

function placeOn(places: readonly ImagePoint[], { start, duration }: PoseChange, now: number): ImagePoint {
  const share = unit((now - start) / duration)
  const last = places.length - 1
  // What she passes tells how fast she goes; between two poses alone she sets out and arrives softly.
  const at = last * (last > 1 ? share : smoothstep(share))
  const [from, to] = [places[Math.floor(at)], places[Math.ceil(at)]]
  const part = at % 1
  return { x: from.x + (to.x - from.x) * part, y: from.y + (to.y - from.y) * part }
}
