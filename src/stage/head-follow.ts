import { decay } from '../skeleton/talk-smooth'
import type { Rect } from './glide'

/** Radians a second: the view has caught up with her head in about half a second. */
const FOLLOW = 9
/** So far the view lags behind a head that moves evenly, ms. */
export const LAG = 2000 / FOLLOW
export const LONGEST_STEP = 0.05 // seconds
/** Nearer and slower than this, the view is there. Screen pixels, and the same a second. */
const THERE = Object.freeze({ distance: 0.5, speed: 5 })
/** The air kept about her head: the least in pixels, and in parts of the height that is free for her. */
const AIR = Object.freeze({ least: 6, share: 0.02 })

/** Where the outline of her head is, in logical pixels. */
export interface HeadBox {
  readonly left: number
  readonly top: number
  readonly right: number
  readonly bottom: number
}

/** A way on the image, in logical pixels. */
export interface Shift {
  readonly x: number
  readonly y: number
}

/** How far a view has gone along one axis, and how fast it goes on a second. */
interface Axis {
  readonly at: number
  readonly speed: number
}

/** She is where she stands. */
export const AT_HOME: Shift = Object.freeze({ x: 0, y: 0 })
export const REST: Axis = Object.freeze({ at: 0, speed: 0 })

/**
 * Brings a view after her where she isn't in it any more: she sits or lies, or jumps past the top.
 * Once she is up again the view goes back.
 */
export class HeadFollow {
  /** It has not caught up yet: frames must keep coming. */
  easing = false
  private x = REST
  private y = REST
  private since: number | null = null
  /** Another view begins: it is where she is from the start. */
  private fresh = true

  /** The next view owes nothing to the one before. */
  reset(): void {
    this.handOver()
    this.fresh = true
  }

  /** Whether the view is elsewhere than it was given. */
  get isAway(): boolean {
    return this.since !== null
  }

  /** From now on the view is given where this has brought it. */
  handOver(): void {
    this.easing = false
    this.x = REST
    this.y = REST
    this.since = null
  }

  /**
   * `view` is the part of the picture that a screen of this width shows, `free` the part of the screen
   * in pixels that nothing else covers, `home` the way back to where the view expects her. Time in ms.
   */
  keepHeadIn(
    view: Rect,
    head: HeadBox | null,
    width: number,
    free: Rect,
    now: number,
    home: Shift = AT_HOME,
  ): Rect {
    const k = width / view.w
    const air = Math.max(AIR.least, AIR.share * free.h)
    /** How far the screen goes after her along one side: home, and then as far as her head needs it. */
    const keep = (way: number, from: number, to: number, low: number, high: number) =>
      way * k + pushIn((from + way) * k, (to + way) * k, low + air, high - air)
    const across = head ? keep(home.x, head.left - view.x, head.right - view.x, free.x, free.x + free.w) : 0
    const down = head ? keep(home.y, head.top - view.y, head.bottom - view.y, free.y, free.y + free.h) : 0
    if (this.fresh) {
      this.x = { at: across, speed: 0 }
      this.y = { at: down, speed: 0 }
      this.fresh = false
    }
    if (this.since === null && across === 0 && down === 0) return view
    const seconds = Math.min(LONGEST_STEP, Math.max(0, (now - (this.since ?? now)) / 1000))
    this.x = towards(this.x, across, seconds)
    this.y = towards(this.y, down, seconds)
    this.easing = this.x.at !== across || this.y.at !== down
    this.since = this.easing || this.x.at !== 0 || this.y.at !== 0 ? now : null
    return { ...view, x: view.x - this.x.at / k, y: view.y - this.y.at / k }
  }
}

/** How far a stretch must move to lie between two edges; one that is too long keeps its start in. */
function pushIn(from: number, to: number, low: number, high: number): number {
  if (from < low) return low - from
  return to > high ? Math.max(low - from, high - to) : 0
}

/** Eases an axis on for so many seconds, without overshooting. */
export function towards({ at, speed }: Axis, target: number, seconds: number): Axis {
  const [offset, next] = decay(at - target, speed, seconds, FOLLOW)
  const there = Math.abs(offset) < THERE.distance && Math.abs(next) < THERE.speed
  return there ? { at: target, speed: 0 } : { at: target + offset, speed: next }
}
