import { Springs } from '../options/talk-smooth'
import type { Avatar3D } from './avatar3d'
import type { ViewRect } from './camera'

/** How soon the picture has followed a new fit: within about 0.4 s. Radians a second. */
const FOLLOW = 12
/** Without a frame for this long she is simply shown where she belongs, ms. */
const FORGET = 500

/** The fit that is drawn while it follows the one that she needs. */
export interface EasedView {
  readonly springs: Springs
  readonly width: number
  readonly height: number
  /** Page time of the last frame, ms. */
  at: number
}

/**
 * The fit to draw this frame with. A clip that sweeps more room than she stands in widens the
 * picture, and she would jump in size when it begins and when it ends.
 */
export function easeView(avatar: Avatar3D, view: ViewRect | null, now: number): ViewRect | null {
  if (!view) {
    avatar.easedView = null
    return null
  }
  const { width, height } = avatar
  const last = avatar.easedView
  const follows = last?.width === width && last.height === height && now - last.at < FORGET
  const eased = follows ? last : { springs: new Springs(FOLLOW), width, height, at: now }
  const seconds = (now - eased.at) / 1000
  eased.at = now
  avatar.easedView = eased
  const follow = (side: 'x' | 'y' | 'w' | 'h') => eased.springs.step(side, view[side], seconds)
  return { ...view, x: follow('x'), y: follow('y'), w: follow('w'), h: follow('h') }
}
