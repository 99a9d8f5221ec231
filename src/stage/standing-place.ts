import { smoothstep } from '../options/easing'
import type { Frames } from '../options/frames'
import { decay } from '../options/talk-smooth'
import type { Avatar3D } from '../renderer/avatar3d'
import { fitAbout } from '../renderer/view/content-fit'
import { boxIn, forearms } from '../renderer/view/framing'
import { WHOLE } from './crop'
import { between, easeOut, isRect, type Rect } from './glide'
import { areaView, readArea, sameArea } from './stage-area'

export const AREA_GLIDE = 360 // ms
const MEASURE_AGAIN = 1000 // ms
/** The picture has followed another fit within about 0.4 s. Radians a second. */
const FOLLOW = 12
/** Logical pixels and pixels a second that nobody sees. */
const SETTLED = Object.freeze({ distance: 0.25, speed: 4 })

/** So long before she needs more room on a way the picture begins to make it, and so long it keeps some, ms. */
const ROOM = 1500

/** Room that she no longer needs is there until this part of a way, and what she will need so long before its end. */
const LATE = 0.25

const SIDES = ['x', 'y', 'w', 'h'] as const

/** What she is placed by: the view that fits all of her, and the box she fills in it. Logical pixels. */
interface Anchor {
  readonly fit: Rect
  readonly box: Rect
  readonly width: number
  readonly height: number
  /** She stands in a part of the stage: with some air about her, which all of the stage doesn't ask for. */
  readonly inArea: boolean
}

/** A change of pose that takes its time. Page times in ms. */
export interface PoseChange {
  readonly from: Frames
  readonly target: Frames
  /** What she passes, evenly in time. */
  readonly passes?: readonly Frames[]
  readonly start: number
  readonly duration: number
}

interface StandingMeasure {
  /** What the box was measured for; null after a failure. */
  readonly key: readonly unknown[] | null
  readonly box: Rect
  readonly retry: number
}

/** Where on the stage she shows whole. */
export class StandingPlace {
  /** Her part of the stage in fractions of it; null is all of it. */
  area: Rect | null = null
  /** The picture still follows another fit: frames must keep coming. */
  settling = false
  private glide: { readonly from: Rect; readonly at: number } | null = null
  private standing: StandingMeasure | null = null
  private anchor: Anchor | null = null
  /** The view that fitted all of her when she last stood still: on her way to a pose there is room for more. */
  private stood: Pick<Anchor, 'fit' | 'width' | 'height'> | null = null
  /** The boxes she fills on her way to a pose, evenly in time, and what they were measured for. */
  private way: { readonly key: readonly unknown[]; readonly boxes: readonly Rect[] } | null = null
  /** How far the picture still is from where she belongs, and how fast it comes, per side. */
  private readonly lag = SIDES.map((side) => ({ side, offset: 0, speed: 0 }))
  private lagAt = 0

  get gliding(): boolean {
    return this.glide !== null
  }

  /** False when she stands there already. */
  moveTo(asked: Rect, now: number, glides: boolean): boolean {
    const area = readArea(asked)
    if (sameArea(area, this.area)) return false
    this.glide = glides ? { from: this.areaNow(now), at: now } : null
    this.area = area
    return true
  }

  /** Her part of the stage at this moment, in fractions of it. */
  areaNow(now: number): Rect {
    const to = this.area ?? WHOLE
    if (!this.glide) return to
    const share = easeOut(now - this.glide.at, AREA_GLIDE)
    const area = between(this.glide.from, to, share)
    if (share === 1) this.glide = null
    return area
  }

  stopGlide(): void {
    this.glide = null
  }

  /** Measures the box she stands, sits or lies in, unless that is known. Not while she moves. */
  measure(avatar: Avatar3D, now: number): void {
    if (!this.inArea) return
    const { width, height, orbit, options, poseDirector } = avatar
    const key = [width, height, orbit, options?.selection, poseDirector?.held]
    const { standing } = this
    if (standing && now < standing.retry) return
    if (standing?.key?.every((value, index) => value === key[index])) return
    const rest = restBox(avatar)
    const reach = figureBox(avatar)
    this.standing = reach
      ? { key, box: union(rest, reach), retry: 0 }
      : { key: null, box: rest, retry: now + MEASURE_AGAIN }
  }

  /** The view that shows her whole in her place. `fit` is the one that shows her whole on all of the stage. */
  place(avatar: Avatar3D, fit: Rect, now: number, reduce: boolean): Rect {
    this.stood = { fit, width: avatar.width, height: avatar.height }
    return this.placeBy(avatar, fit, this.standing?.box ?? restBox(avatar), now, reduce)
  }

  /** The same for a moving figure: she keeps the size she stood in. */
  keep(avatar: Avatar3D, now: number, reduce: boolean): Rect {
    const { width, height } = avatar
    const { stood } = this
    const known = stood?.width === width && stood.height === height
    return this.place(avatar, known ? stood.fit : { x: 0, y: 0, w: width, h: height }, now, reduce)
  }

  /** The view on her way to another pose. It makes room for what she passes, and for her there, in good time. */
  along(avatar: Avatar3D, change: PoseChange, now: number, reduce: boolean): Rect {
    const { width, height, orbit } = avatar
    const key = [change.target, width, height, orbit]
    if (!this.way?.key.every((value, index) => value === key[index])) {
      // They swing out and back: the picture would go away from her for them, and come again.
      const arms = forearms(avatar)
      const passes = (change.passes ?? []).map((frames) => boxIn(avatar, frames, arms))
      this.way = { key, boxes: [boxIn(avatar, change.from), ...passes, boxIn(avatar, change.target)] }
    }
    const reach = reachOn(this.way.boxes, change, now)
    const box = union(restBox(avatar), reach)
    // Until she stands still there, and can be measured.
    this.standing = { key: null, box, retry: 0 }
    const ends = [reach, { x: reach.x + reach.w, y: reach.y + reach.h }]
    return this.placeBy(avatar, fitAbout(avatar, ends), box, now, reduce)
  }

  /** The picture comes to her place from this view, where it had followed her. */
  comeFrom(avatar: Avatar3D, shown: Rect, now: number, reduce: boolean): void {
    const kept = this.keep(avatar, now, reduce)
    if (reduce) return
    for (const lag of this.lag) lag.offset += shown[lag.side] - kept[lag.side]
  }

  private placeBy(avatar: Avatar3D, fit: Rect, box: Rect, now: number, reduce: boolean): Rect {
    const { width, height } = avatar
    const { inArea, anchor: before } = this
    this.anchor = { fit, box: inArea ? box : restBox(avatar), width, height, inArea }
    const target = this.placed(this.anchor, now)
    if (before && !reduce && before.width === width && before.height === height) {
      const last = this.placed(before, now)
      for (const lag of this.lag) lag.offset += last[lag.side] - target[lag.side]
    }
    return this.lagged(target, now)
  }

  private get inArea(): boolean {
    return this.area !== null || this.glide !== null
  }

  private placed(anchor: Anchor, now: number): Rect {
    return anchor.inArea ? areaView(anchor.fit, this.areaNow(now), anchor.box, anchor) : anchor.fit
  }

  private lagged(target: Rect, now: number): Rect {
    const seconds = Math.max(0, (now - this.lagAt) / 1000)
    this.lagAt = now
    this.settling = false
    const shown = { ...target }
    for (const lag of this.lag) {
      const [offset, speed] = decay(lag.offset, lag.speed, seconds, FOLLOW)
      const settled = Math.abs(offset) < SETTLED.distance && Math.abs(speed) < SETTLED.speed
      lag.offset = settled ? 0 : offset
      lag.speed = settled ? 0 : speed
      shown[lag.side] += lag.offset
      this.settling ||= !settled
    }
    return shown
  }
}

/** The box to make room for at this moment of a way: where she has come to, and what she reaches for around it. */
function reachOn(boxes: readonly Rect[], { start, duration }: PoseChange, now: number): Rect {
  const last = boxes.length - 1
  const time = (now - start) / duration
  const at = (begins: number) => between(boxes[0], boxes[last], smoothstep((time - begins) / (1 - LATE)))
  const usual = union(at(0), at(LATE))
  return boxes.reduce((reach, box, index) => {
    const away = Math.abs(now - start - (index / last) * duration)
    return union(reach, between(usual, box, smoothstep(1 - away / ROOM)))
  }, usual)
}

/** The box that frames her while she stands, in logical pixels. */
export function restBox(avatar: Avatar3D): Rect {
  const [x, y, w, h] = avatar.layout().bounds
  return { x, y, w, h }
}

/** The box she fills as she is now; it may reach out of the picture. Null while that can't be measured. */
export function figureBox({ options }: Avatar3D): Rect | null {
  const tight = options?.visiblePoints(true, true).tight
  if (!tight) return null
  const { left, top, right, bottom } = tight
  const box = { x: left, y: top, w: right - left, h: bottom - top }
  return isRect(box) ? box : null
}

function union(a: Rect, b: Rect): Rect {
  const [x, y] = [Math.min(a.x, b.x), Math.min(a.y, b.y)]
  const right = Math.max(a.x + a.w, b.x + b.w)
  const bottom = Math.max(a.y + a.h, b.y + b.h)
  return { x, y, w: Math.max(1, right - x), h: Math.max(1, bottom - y) }
}
