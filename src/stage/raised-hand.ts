import { clamp } from '../options/easing'
import type { Avatar3D } from '../renderer/avatar3d'
import type { Rect } from './glide'
import { AT_HOME, type Shift } from './head-follow'

/** A finger above her chin is raised: so far below the middle of her head, in parts of its radius. */
const CHIN = 1
/** So far a finger reaches beyond its last joint, with some air about it, in the same measure. */
const TIP = 0.4
/** The card goes at most so far after a hand, in parts of its width: she stays its middle. */
const MOST = 0.15

/**
 * Takes the waist-up card along with a hand that a clip raises beside it: she would wave out of the picture. It stays
 * there until the clip is over.
 */
export class RaisedHand {
  private clip: object | null = null
  /** How far her raised hands have been outside on either side, in logical pixels; less than 0 inside. */
  private left = Number.NEGATIVE_INFINITY
  private right = Number.NEGATIVE_INFINITY

  /** How far the card goes to its left. `card` is the part of the picture that shows; both in logical pixels. */
  follow(avatar: Avatar3D, card: Rect): Shift {
    const clip = avatar.motion?.active ?? null
    if (clip !== this.clip) Object.assign(this, new RaisedHand(), { clip })
    const head = avatar.headProjection()
    if (!clip || !head) return AT_HOME
    const air = TIP * head.radius
    for (const { x, y } of fingersOf(avatar)) {
      if (y > head.y + CHIN * head.radius) continue
      this.left = Math.max(this.left, card.x + air - x)
      this.right = Math.max(this.right, x + air - card.x - card.w)
    }
    const { left, right } = this
    // Two hands that are too far apart for the card share what is missing.
    const way = left + right > 0 ? (left - right) / 2 : Math.max(left, Math.min(0, -right))
    return { x: clamp(way, -MOST * card.w, MOST * card.w), y: 0 }
  }
}

/** The joints of her fingers on the picture. */
function fingersOf(avatar: Avatar3D) {
  const { l, r } = avatar.boneGroups.finger
  const points = avatar.bodyPoints()
  return (avatar.options?.bones ?? []).flatMap(({ node }, i) =>
    l.includes(node) || r.includes(node) ? [points[i]] : [],
  )
}
