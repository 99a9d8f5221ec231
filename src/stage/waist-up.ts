import type { LayoutBoxes } from '../renderer/view/framing'
import type { Coming } from '../renderer/view/viewport-follow'
import { isRect, type Rect } from './glide'
import { LONGEST_STEP, REST, towards } from './head-follow'

/** From this many times as high as wide on, a figure stands upright and has a waist to be cut at. */
const UPRIGHT = 1.6
/** Parts of her height: the usual view, its air above her, and the least and most with a chin line. */
const VIEW = Object.freeze({ height: 0.44, air: 0.04, least: 0.34, most: 0.6 })
/** The air above her crown, in parts of crown to chin. */
const OVER_CROWN = 0.12
/** Where a chin is on a figure without a face, in parts of her height. */
const CHIN = 0.15
/** The narrowest view, in parts of her width: her shoulders and arms stay in. */
const NARROWEST = 1.08
/** For arms that are spread or raised: the air beside a hand, and the most that the view widens, in parts of its width. */
const ROOM = Object.freeze({ air: 0.04, most: 0.45 })

/**
 * The part of the picture from her crown to her waist, for a box of this size, in logical pixels.
 * `chin` is the line of the box that her chin comes to, in parts of its height; 0 is no particular one.
 * Null for a figure that doesn't stand tall: all of it shows.
 */
export function bustView(
  { bounds: [x, y, w, h], faceBounds }: LayoutBoxes,
  box: { readonly width: number; readonly height: number },
  chin: number,
): Rect | null {
  if (!isRect({ x, y, w, h }) || !isRect({ x: 0, y: 0, w: box.width, h: box.height })) return null
  if (h < UPRIGHT * w) return null
  const face = faceBounds && faceBounds[2] > 0 && faceBounds[3] > 0 ? faceBounds : null
  const middle = face ? face[0] + face[2] / 2 : x + w / 2
  let top = y - VIEW.air * h
  let high = VIEW.height * h
  if (chin > 0 && chin < 1) {
    const crown = face ? Math.min(y, face[1]) : y
    const chinLine = face ? face[1] + face[3] : y + CHIN * h
    top = crown - OVER_CROWN * (chinLine - crown)
    // However her face was measured, the view ends between her shoulders and her hips.
    high = Math.min(VIEW.most * h, Math.max(VIEW.least * h, (chinLine - top) / chin))
  }
  let wide = (high * box.width) / box.height
  if (wide < NARROWEST * w) {
    wide = NARROWEST * w
    high = (wide * box.height) / box.width
  }
  return { x: middle - wide / 2, y: top, w: wide, h: high }
}

/**
 * The whole stage's view that shows `view` in this part of it: her hair and her hands can reach
 * past her box over what is around it.
 */
export function bustInArea(view: Rect, area: Rect): Rect {
  const w = view.w / area.w
  const h = view.h / area.h
  return { x: view.x - area.x * w, y: view.y - area.y * h, w, h }
}

/**
 * Steps back a little while a clip takes her hands out of the view, and comes closer again after it: a view with room for
 * a wave at all times would show her at two thirds of her size.
 */
export class ArmRoom {
  /** It is on its way: frames must keep coming. */
  easing = false
  private left = REST
  private right = REST
  private since: number | null = null

  /** The view with room for what she will fill next. Her chin keeps its line of the view, a part of its height. */
  widen(view: Rect, ahead: readonly Coming[], chin: number, now: number): Rect {
    const air = ROOM.air * view.w
    const left = Math.max(0, ...ahead.map((her) => view.x + air - her.left))
    const right = Math.max(0, ...ahead.map((her) => her.right + air - view.x - view.w))
    const part = Math.min(1, (ROOM.most * view.w) / Math.max(1, left + right))
    const seconds = Math.min(LONGEST_STEP, Math.max(0, (now - (this.since ?? now)) / 1000))
    this.left = towards(this.left, part * left, seconds)
    this.right = towards(this.right, part * right, seconds)
    this.easing = this.left.at !== part * left || this.right.at !== part * right
    this.since = now
    const w = view.w + this.left.at + this.right.at
    const h = (view.h * w) / view.w
    return { x: view.x - this.left.at, y: view.y + chin * (view.h - h), w, h }
  }
}
