import { outlineOf, spanOf } from '../options/screen-points'
import type { Avatar3D } from '../renderer/avatar3d'
import { fitAbout } from '../renderer/view/content-fit'
import { asideIn } from '../renderer/view/framing'
import { approach, clamp, smoothstep, unit } from '../skeleton/easing'
import type { Frames } from '../skeleton/frames'
import type { ScreenRect } from '../skeleton/picture-span'
import { decay } from '../skeleton/talk-smooth'
import { WHOLE } from './crop'
import { around, easeOut, fractionsOf, inside, isRect, type Rect, rectBetween } from './glide'
import { areaView, readArea, sameArea } from './stage-area'
import { pictureAt, planPicture, type WayPicture } from './way-picture'

export const AREA_MS = 360 // ms
const MEASURE_AGAIN = 1000 // ms
/** The picture has followed another fit within about 0.4 s. Radians a second. */
const FOLLOW = 12
/** Logical pixels and pixels a second that nobody sees. */
const SETTLED = Object.freeze({ distance: 0.25, speed: 4 })

/** The picture begins to go along with her when she is so near its side on a way, in parts of its width. */
const SOFT = 0.04
/** She is seen a frame later, and her hands further: so much air they have left, in parts of its width. */
const FURTHER = 0.025
/** The picture makes room that wasn't planned as fast as she needs it, and takes it back slowly; ms. */
const ROOM = Object.freeze({ opens: 50, closes: 1500 })
/** What a clip left outside of the picture, or at its side, comes in within this time, ms. */
const COMES_IN = 400
/**
 * A way that changes her size by more than this leads elsewhere, though she is to come back: up from the floor for a
 * dance. What a clip begins with changes it by less.
 */
const ELSEWHERE = 0.15

/** Until she has been looked at. */
const UNSEEN: Overhang = Object.freeze({ left: Number.POSITIVE_INFINITY, right: Number.POSITIVE_INFINITY })

const SIDES = ['x', 'y', 'w', 'h'] as const

/** The view that fits all of her, and the box she fills in it. Logical pixels. */
interface Placing {
  readonly fit: Rect
  readonly box: Rect
}

/** A way to another pose: where she will be placed there, and how what shows in her part of the stage goes there. */
interface PlacedWay {
  readonly key: readonly unknown[]
  readonly to: Placing
  readonly picture: WayPicture
  readonly start: number
  /**
   * How much wider the picture is than planned, in parts of its width: her steps, and a skirt that swings, take room
   * that her way doesn't tell of.
   */
  room: number
  /** How far she has been past the picture's sides, or too near them, ever since it began. Logical pixels. */
  out: Overhang
}

interface Overhang {
  readonly left: number
  readonly right: number
}

/** What she is placed by. */
interface Anchor extends Placing {
  readonly width: number
  readonly height: number
  /** The way that the picture is still on. */
  readonly way: PlacedWay | null
  /** She stands in a part of the stage: with some air about her, which all of the stage doesn't ask for. */
  readonly inArea: boolean
}

/** A change of pose that takes its time. Page times in ms. */
export interface PoseChange {
  readonly from: Frames
  readonly target: Frames
  /** What she passes, evenly in time, as far as that is known yet. */
  readonly passes?: () => readonly Frames[]
  readonly start: number
  readonly duration: number
}

interface StandingMeasure {
  /** What the box was measured for; null after a failure. */
  readonly key: readonly unknown[] | null
  /** In parts of her rest box: the picture may get another size before she can be measured again. */
  readonly box: Rect
  readonly retry: number
}

/** Where on the stage she shows whole. */
export class StandingPlace {
  /** Her part of the stage in fractions of it; null is all of it. */
  area: Rect | null = null
  /** The picture still follows another fit: frames must keep coming. */
  settling = false
  private areaGlide: { readonly from: Rect; readonly at: number } | null = null
  private standing: StandingMeasure | null = null
  private anchor: Anchor | null = null
  /** The view that fits all of her where she last stood still, or is going to. */
  private stood: { readonly fit: Rect; readonly pose: readonly unknown[] } | null = null
  private way: PlacedWay | null = null
  /** The last view. */
  private shown: Rect = WHOLE
  /** How far it had gone along with her on a way. */
  private aside = 0
  /** How far the picture still is from where she belongs, and how fast it comes, per side. */
  private readonly lag = SIDES.map((side) => ({ side, offset: 0, speed: 0 }))
  private lagAt = 0

  get gliding(): boolean {
    return this.areaGlide !== null
  }

  /** False when she stands there already. */
  moveTo(asked: Rect, now: number, glides: boolean): boolean {
    const area = readArea(asked)
    if (sameArea(area, this.area)) return false
    this.areaGlide = glides ? { from: this.areaNow(now), at: now } : null
    this.area = area
    return true
  }

  /** Her part of the stage at this moment, in fractions of it. */
  areaNow(now: number): Rect {
    const to = this.area ?? WHOLE
    if (!this.areaGlide) return to
    const share = easeOut(now - this.areaGlide.at, AREA_MS)
    const area = rectBetween(this.areaGlide.from, to, share)
    if (share === 1) this.areaGlide = null
    return area
  }

  stopGlide(): void {
    this.areaGlide = null
  }

  /** Measures the box she stands, sits or lies in, unless that is known. Not while she moves. */
  measure(avatar: Avatar3D, now: number): void {
    const { width, height, orbit, options, poseDirector } = avatar
    if (!this.inArea || options?.footingFor()?.busy()) return
    const key = [width, height, orbit, options?.selection, poseDirector?.held]
    const { standing } = this
    if (standing && now < standing.retry) return
    if (standing?.key?.every((value, index) => value === key[index])) return
    const rest = restBox(avatar, options ? asideIn(avatar, options.drawn) : 0)
    const reach = figureBox(avatar)
    const box = fractionsOf(restBox(avatar), reach ? union(rest, reach) : rest)
    this.standing = reach ? { key, box, retry: 0 } : { key: null, box, retry: now + MEASURE_AGAIN }
  }

  /** The view that shows her whole in her place. `fit` is the one that shows her whole on all of the stage. */
  place(avatar: Avatar3D, fit: Rect, now: number, reduce: boolean): Rect {
    this.followImage(avatar)
    // Until her last step has brought her there, the picture would go after her, and back.
    const isComing = this.way && avatar.options?.footing?.busy()
    return this.stand(avatar, isComing ? this.way!.to.fit : fit, now, reduce)
  }

  /** The same for a moving figure: she keeps the size she stood in. */
  keep(avatar: Avatar3D, now: number, reduce: boolean): Rect {
    this.followImage(avatar)
    const fit = this.stood?.fit ?? { x: 0, y: 0, w: avatar.width, h: avatar.height }
    return this.stand(avatar, fit, now, reduce)
  }

  /** The view on her way to another pose. */
  along(avatar: Avatar3D, change: PoseChange, now: number, reduce: boolean): Rect {
    this.followImage(avatar)
    const { width, height, orbit, resources } = avatar
    // What she takes up, or puts on, may come while she is on her way.
    const key = [change.target, change.passes?.(), width, height, orbit, this.area, resources?.ready]
    if (!this.way?.key.every((value, index) => value === key[index])) {
      this.way = { key, start: change.start, ...this.plan(avatar, change, now) }
    }
    const { way } = this
    const { to } = way
    const pose = poseOf(avatar)
    // A clip may begin before she has been there.
    const { stood } = this
    const isHere =
      stood?.pose.every((value, index) => value === pose[index]) &&
      Math.abs(to.fit.w / stood.fit.w - 1) < ELSEWHERE
    if (!isHere) this.stood = { fit: to.fit, pose }
    // Until she stands still there, and can be measured.
    this.standing = { key: null, box: fractionsOf(restBox(avatar), to.box), retry: 0 }
    const passed = now - this.lagAt
    const view = this.placeBy(avatar, to, now, reduce)
    const { x, w } = inside(view, this.areaNow(now))
    const seen = reduce ? null : spanOf(avatar)
    if (!seen) return view
    const air = FURTHER * w
    const near = air + SOFT * w
    way.out = {
      left: clamp(x + near - seen.left, 0, way.out.left),
      right: clamp(seen.right + near - x - w, 0, way.out.right),
    }
    const stays = 1 - smoothstep((now - way.start) / COMES_IN)
    const left = seen.left - air + stays * way.out.left
    const wide = seen.right + air - stays * way.out.right - left
    const needs = unit((wide / w) * (1 + way.room) - 1)
    way.room = approach(way.room, needs, passed, needs > way.room ? ROOM.opens : ROOM.closes)
    this.aside = goAlong(x, w, left, wide)
    this.shown = { ...view, x: view.x + this.aside }
    return this.shown
  }

  /** The picture comes to her place from this view, where it had followed her. */
  comeFrom(avatar: Avatar3D, shown: Rect, now: number, reduce: boolean): void {
    const kept = this.keep(avatar, now, reduce)
    if (reduce) return
    for (const lag of this.lag) lag.offset += shown[lag.side] - kept[lag.side]
    this.shown = shown
  }

  /** Where she was in the pixels of an image of another size, and was going to be, is no use in this one. */
  private followImage({ width, height }: Avatar3D): void {
    const { anchor } = this
    if (!anchor || (anchor.width === width && anchor.height === height)) return
    this.anchor = null
    this.stood = null
    this.way = null
    this.aside = 0
    for (const lag of this.lag) {
      lag.offset = 0
      lag.speed = 0
    }
  }

  private stand(avatar: Avatar3D, fit: Rect, now: number, reduce: boolean): Rect {
    this.stood = { fit, pose: poseOf(avatar) }
    // The way may end before she is back in the middle.
    const [across] = this.lag
    if (!reduce) across.offset += this.aside
    this.aside = 0
    if (this.way && now >= this.way.start + this.way.picture.ends) this.way = null
    const box = inside(restBox(avatar), this.standing?.box ?? WHOLE)
    return this.placeBy(avatar, { fit, box }, now, reduce)
  }

  private plan(avatar: Avatar3D, change: PoseChange, now: number): Omit<PlacedWay, 'key' | 'start'> {
    const { start, duration, target, passes } = change
    const outline = outlineOf(avatar)
    const boxIn = (frames: Frames): Rect => {
      const rect = outline.boxIn(frames)
      return rect ? rectOf(rect) : restBox(avatar)
    }
    const to = placingIn(avatar, target, boxIn(target))
    const area = this.areaNow(now)
    const there = inside(this.placed(this.anchorFor(avatar, to, null), now), area)
    const here = this.anchor ? inside(this.shown, area) : there
    const before = this.way?.start === start ? this.way : null
    const boxes = (passes?.() ?? []).map(boxIn)
    const picture = planPicture(before?.picture.from ?? here, there, boxes, duration)
    return { to, picture, room: before?.room ?? 0, out: before?.out ?? UNSEEN }
  }

  private placeBy(avatar: Avatar3D, placing: Placing, now: number, reduce: boolean): Rect {
    const before = this.anchor
    this.anchor = this.anchorFor(avatar, placing, reduce ? null : this.way)
    const target = this.placed(this.anchor, now)
    if (before && !reduce) {
      const last = this.placed(before, now)
      for (const lag of this.lag) lag.offset += last[lag.side] - target[lag.side]
    }
    this.shown = this.lagged(target, now)
    return this.shown
  }

  private anchorFor(avatar: Avatar3D, { fit, box }: Placing, way: PlacedWay | null): Anchor {
    const { width, height } = avatar
    const { inArea } = this
    return { fit, box: inArea ? box : restBox(avatar), width, height, way, inArea }
  }

  private get inArea(): boolean {
    return this.area !== null || this.areaGlide !== null
  }

  private placed(anchor: Anchor, now: number): Rect {
    const { fit, box, inArea, way } = anchor
    const area = this.areaNow(now)
    const whole = inArea ? areaView(fit, area, box, anchor) : fit
    if (!way) return whole
    return around(pictureAt(way.picture, inside(whole, area), now - way.start, way.room), area)
  }

  private lagged(target: Rect, now: number): Rect {
    const seconds = Math.max(0, (now - this.lagAt) / 1000)
    this.lagAt = now
    this.settling = this.way !== null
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

/** Names the pose that she is in or on her way to. */
const poseOf = ({ poseDirector, options }: Avatar3D): readonly unknown[] => [
  poseDirector?.held,
  options?.standing?.body,
]

/** What she will be placed by in a pose that she isn't in yet, and in which she will fill this box. */
function placingIn(avatar: Avatar3D, frames: Frames, reach: Rect): Placing {
  const aside = asideIn(avatar, frames)
  const ends = [reach, { x: reach.x + reach.w, y: reach.y + reach.h }]
  return { fit: fitAbout(avatar, ends, aside), box: union(restBox(avatar, aside), reach) }
}

/**
 * How far a stretch moves along, softly, to hold another one; or to have its middle in its own when that is too long.
 */
function goAlong(start: number, size: number, low: number, length: number): number {
  const [before, behind] = [start - low, low + length - start - size]
  if (length >= size) return (behind - before) / 2
  return softly(behind, SOFT * size) - softly(before, SOFT * size)
}

/** What is above zero, and a little of what is nearly so: no corner in between. */
const softly = (value: number, near: number): number =>
  Math.abs(value) < near ? (value + near) ** 2 / (4 * near) : Math.max(0, value)

/** The box that frames her while she stands, so far to the right of where she does at rest; in logical pixels. */
export function restBox(avatar: Avatar3D, aside = 0): Rect {
  const [x, y, w, h] = avatar.layout().bounds
  return { x: x + aside, y, w, h }
}

/** The box she fills as she is now; it may reach out of the picture. Null while that can't be measured. */
export function figureBox({ options }: Avatar3D): Rect | null {
  const tight = options?.visiblePoints(true, true).tight
  if (!tight) return null
  const box = rectOf(tight)
  return isRect(box) ? box : null
}

const rectOf = ({ left, top, right, bottom }: ScreenRect): Rect => ({
  x: left,
  y: top,
  w: right - left,
  h: bottom - top,
})

function union(a: Rect, b: Rect): Rect {
  const [x, y] = [Math.min(a.x, b.x), Math.min(a.y, b.y)]
  const right = Math.max(a.x + a.w, b.x + b.w)
  const bottom = Math.max(a.y + a.h, b.y + b.h)
  return { x, y, w: Math.max(1, right - x), h: Math.max(1, bottom - y) }
}
