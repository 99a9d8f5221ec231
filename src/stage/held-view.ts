import type { Avatar3D } from '../renderer/avatar3d'
import type { ImagePoint, Orbit } from '../renderer/view/camera'
import { wrapAngle } from '../skeleton/angles'
import { findFigure, goAfter, keepCrop, MAX_ZOOM, panned, WHOLE, zoomedIn } from './crop'
import { easeOut, fractionsOf, inside, isRect, type Rect, rectBetween } from './glide'

const GLIDE_MS = 320 // ms
const MAX_PITCH = 1.3 // radians
/** Radians that are worth turning back, and worth telling the app of. */
const TURNED = Object.freeze({ reset: 1e-4, told: 1e-3 })
/** How far her body reaches around her joints, in parts of her head's radius. */
const FLESH = 0.8
const FRONT: Orbit = Object.freeze({ yaw: 0, pitch: 0 })

/** What the user's fingers hold: a part of a frame that stands still meanwhile, and her turn. */
export class HeldView {
  /** In fractions of `cropBase`. Both are null while she shows whole. */
  private crop: Rect | null = null
  /** The frame that was on screen when the zoom began, in logical pixels. */
  private cropBase: Rect | null = null
  /** The width of the logical image that `cropBase` lies on. */
  private imageWidth = 0
  private orbit = FRONT
  private glide: { readonly from: Rect; readonly to: Rect; readonly at: number } | null = null
  /** A glide to where she shows whole, which is known only frame by frame, and perhaps to her front. */
  private wayBack: { from: Rect | null; turn: Orbit | null; readonly at: number } | null = null
  /** When the view last went after what it shows, ms. */
  private followedAt = 0

  constructor(
    private readonly avatar: Avatar3D,
    private readonly reduce: () => boolean,
  ) {}

  get gliding(): boolean {
    return this.glide !== null || this.wayBack !== null
  }

  /** Zoomed, and not on its way back. */
  get zoomed(): boolean {
    return this.crop !== null && !this.wayBack
  }

  /** Turned, and not on its way back. */
  get turned(): boolean {
    return !this.wayBack?.turn && isTurned(this.orbit, TURNED.told)
  }

  /** The held part in logical pixels, or null where she shows whole. */
  framed(now: number): Rect | null {
    this.followImage()
    const { glide, wayBack } = this
    if (wayBack) {
      if (wayBack.turn) this.turnBack(wayBack.turn, easeOut(now - wayBack.at, GLIDE_MS))
      return null
    }
    if (glide) {
      const share = easeOut(now - glide.at, GLIDE_MS)
      this.crop = rectBetween(glide.from, glide.to, share)
      if (share === 1) this.glide = null
    }
    return this.shown()
  }

  /** What shows on the way back to `whole`, the place where she shows whole in this frame. */
  land(whole: Rect, now: number): Rect {
    if (!this.wayBack) return whole
    const { from, at } = this.wayBack
    const share = easeOut(now - at, GLIDE_MS)
    if (share === 1) this.release()
    if (share === 1 || !from) return whole
    // Fingers that catch her on the way go on from here.
    const shown = rectBetween(from, whole, share)
    this.cropBase = whole
    this.crop = fractionsOf(whole, shown)
    return shown
  }

  zoom(factor: number, x: number, y: number, now: number): boolean {
    if (!Number.isFinite(factor) || factor <= 0 || !this.holdFrame()) return false
    this.keep(zoomedIn(this.crop!, factor, onScreen(x), onScreen(y)), now)
    return true
  }

  /** False while she shows whole: there is nothing to pan. */
  pan(dx: number, dy: number, now: number): boolean {
    if (!this.crop) return false
    this.keep(panned(this.crop, finite(dx), finite(dy)), now)
    return true
  }

  turn(yaw: number, pitch: number): void {
    if (this.wayBack) this.wayBack.turn = null
    const before = this.zoomed ? this.avatar.bodyPoints() : []
    this.setOrbit({ yaw: this.orbit.yaw + finite(yaw), pitch: this.orbit.pitch + finite(pitch) })
    if (before.length > 0) this.stayAt(before, this.avatar.bodyPoints())
  }

  /** Goes back to where she shows whole, and with `turn` to her front. */
  reset(turn: boolean, now: number): void {
    const turns = turn && isTurned(this.orbit, TURNED.reset)
    if (this.reduce() || (!this.crop && !turns)) {
      this.release()
      if (turns) this.setOrbit(FRONT)
      return
    }
    this.holdFrame()
    this.glide = null
    this.wayBack = { from: this.shown(), turn: turns ? this.orbit : null, at: now }
  }

  /** She shows whole in another way from now on, and glides there. */
  leave(now: number): void {
    if (this.crop || this.reduce() || !this.holdFrame()) return
    this.wayBack = { from: this.shown(), turn: null, at: now }
  }

  /** The stage has another shape: nothing held of the old one fits it. */
  drop(): void {
    if (this.wayBack?.turn) this.setOrbit(FRONT)
    this.release()
  }

  /**
   * Shows a part of the picture, in logical pixels, in this area of the screen, or the middle of it where it is
   * wider than `widest`, a fraction of what is on screen. False when that can't be shown.
   */
  approach(part: Rect, area: Rect, widest: number, now: number): boolean {
    if (!isRect(part) || !this.holdFrame()) return false
    const wanted = fractionsOf(this.cropBase!, part)
    const w = Math.min(widest, Math.max(1 / MAX_ZOOM, wanted.w / area.w))
    const h = ((wanted.h / area.h) * w * area.w) / wanted.w
    this.glideTo(centreOn(wanted, area, w, h), now)
    this.followedAt = now
    return true
  }

  /** Stays with a part that was approached and now moves. Once a frame. */
  follow(part: Rect, area: Rect, now: number): void {
    this.followImage()
    if (!this.zoomed || !isRect(part)) return
    const crop = this.glide?.to ?? this.crop!
    const wanted = centreOn(fractionsOf(this.cropBase!, part), area, crop.w, crop.h)
    const next = goAfter(crop, wanted, Math.max(0, now - this.followedAt) / 1000)
    this.followedAt = now
    if (this.glide) this.glide = { ...this.glide, to: next }
    else this.crop = next
  }

  /** Another area of the screen is free for her: what was in the middle of the old one goes along. */
  moveWith(from: Rect, to: Rect, now: number): void {
    if (!this.zoomed) return
    const crop = this.glide?.to ?? this.crop!
    const x = crop.x + crop.w * (from.x + from.w / 2 - to.x - to.w / 2)
    const y = crop.y + crop.h * (from.y + from.h / 2 - to.y - to.h / 2)
    this.glideTo({ ...crop, x, y }, now)
  }

  /** Brings her back into the picture when nothing of her is left in it. True when it has to. */
  find(now: number): boolean {
    const { crop, cropBase, avatar } = this
    if (!crop || !cropBase || this.gliding) return false
    const flesh = FLESH * (avatar.headProjection()?.radius ?? 0)
    const points = avatar
      .bodyPoints()
      .map(({ x, y }) => ({ x: (x - cropBase.x) / cropBase.w, y: (y - cropBase.y) / cropBase.h }))
    const found = findFigure(crop, points, { x: flesh / cropBase.w, y: flesh / cropBase.h })
    if (found === crop) return false
    this.glideTo(found, now)
    return true
  }

  /** Close by, she turns about what is looked at: the camera goes around her middle, which may be far from it. */
  private stayAt(before: readonly ImagePoint[], after: readonly ImagePoint[]): void {
    const { cropBase } = this
    const shown = this.shown()
    if (!cropBase || !shown) return
    const middle = { x: shown.x + shown.w / 2, y: shown.y + shown.h / 2 }
    const away = ({ x, y }: ImagePoint): number => Math.hypot(x - middle.x, y - middle.y)
    const nearest = before.reduce(
      (best, point, index) => (away(point) < away(before[best]) ? index : best),
      0,
    )
    const [from, to] = [before[nearest], after[nearest]]
    this.cropBase = { ...cropBase, x: cropBase.x + to.x - from.x, y: cropBase.y + to.y - from.y }
  }

  private glideTo(to: Rect, now: number): void {
    this.wayBack = null
    this.glide = this.reduce() ? null : { from: this.crop!, to, at: now }
    if (!this.glide) this.crop = to
  }

  /** Holds the frame that is on screen. False before there is one. */
  private holdFrame(): boolean {
    if (this.crop) return true
    const { currentView, width } = this.avatar
    if (!currentView || !isRect(currentView)) return false
    const { x, y, w, h } = currentView
    this.cropBase = { x, y, w, h }
    this.imageWidth = width
    this.crop = WHOLE
    return true
  }

  private shown(): Rect | null {
    return this.crop && this.cropBase && inside(this.cropBase, this.crop)
  }

  private keep(crop: Rect, now: number): void {
    this.glide = null
    this.wayBack = null
    const kept = keepCrop(crop)
    // Zoomed out. She may have moved since the frame was held, so the last bit is a glide too.
    if (kept) this.crop = kept
    else if (this.reduce()) this.release()
    else this.wayBack = { from: this.shown(), turn: null, at: now }
  }

  private release(): void {
    this.crop = null
    this.cropBase = null
    this.glide = null
    this.wayBack = null
  }

  private turnBack(from: Orbit, share: number): void {
    this.setOrbit({ yaw: from.yaw * (1 - share), pitch: from.pitch * (1 - share) })
  }

  private setOrbit(orbit: Orbit): void {
    this.orbit = orbitView(orbit)
    this.avatar.setOrbit(this.orbit)
  }

  /** Another quality draws the same picture with more or fewer pixels. */
  private followImage(): void {
    const { cropBase, imageWidth } = this
    const { width } = this.avatar
    if (!cropBase || imageWidth === width) return
    const scale = width / imageWidth
    this.imageWidth = width
    this.cropBase = {
      x: cropBase.x * scale,
      y: cropBase.y * scale,
      w: cropBase.w * scale,
      h: cropBase.h * scale,
    }
    if (this.wayBack) this.wayBack.from = this.shown()
  }
}

/** The crop of this size that has the middle of a part in the middle of this area of the screen. */
const centreOn = (part: Rect, area: Rect, w: number, h: number): Rect => ({
  x: part.x + part.w / 2 - w * (area.x + area.w / 2),
  y: part.y + part.h / 2 - h * (area.y + area.h / 2),
  w,
  h,
})

/** Yaw within a half turn either way, and never quite over her head. */
const orbitView = ({ yaw, pitch }: Orbit): Orbit => ({
  yaw: wrapAngle(yaw),
  pitch: Math.min(MAX_PITCH, Math.max(-MAX_PITCH, pitch)),
})

const isTurned = ({ yaw, pitch }: Orbit, least: number): boolean =>
  Math.max(Math.abs(yaw), Math.abs(pitch)) > least

const finite = (value: number): number => (Number.isFinite(value) ? value : 0)

/** A fraction of the screen; what is no number is its middle. */
const onScreen = (value: number): number => (Number.isNaN(value) ? 0.5 : Math.min(1, Math.max(0, value)))
