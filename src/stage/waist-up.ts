import type { LayoutBoxes } from '../renderer/view/framing'
import { isRect, type Rect } from './glide'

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
