import type { ScreenPoints } from '../options/screen-points'
import type { Avatar3D } from '../renderer/avatar3d'
import type { ViewRect } from '../renderer/view/camera'
import { ClipAhead } from './clip-ahead'
import { closeupView } from './closeup-view'
import { WHOLE } from './crop'
import type { Rect } from './glide'
import { AT_HOME, type HeadBox, HeadFollow, LAG, type Shift } from './head-follow'
import { HeldView } from './held-view'
import { poseChange } from './her-moves'
import { AREA_MS, StandingPlace } from './standing-place'
import { ArmRoom, bustInArea, bustView } from './waist-up'
import { WayAhead } from './way-ahead'

/** After a touch the view counts as handled for this long, ms. */
const HANDLED = 400
/** At the foot of the waist-up card she fades out over this height, in points of the window. */
const FLOOR_FADE = 28
/** While she talks her outline is measured so often, ms: the view goes after her no faster than that tells it. */
const OUTLINE = 100
/** Her height on screen in pixels that a whole view asks its textures for, and the most that a crop does. */
const TEXTURE_HEIGHT = Object.freeze({ whole: 1200, most: 2048 })
/** A close-up shows at most this part of what was on screen: a puppy's head with its ears up is wider than all of her. */
const CLOSE = 0.86
/** From her head to her chest, in parts of the way from her crown to her head. */
const CHEST = 1.6
/**
 * The waist-up card stays for a pose so near to where she stands, and for smaller moves from where she is, in parts of
 * her head's radius. As she talks she sways by 0.4 of it.
 */
const STAYS = Object.freeze({ pose: 0.25, moves: 0.5 })

export interface ViewHost {
  now(): number
  /** The user wants less motion. */
  reduce(): boolean
  /** The window's height in points. */
  windowHeight(): number
  /** The user handles her: a frame is due, and she is not left alone. */
  touched(): void
  repaint(): void
  /** Fades the picture out towards its lower edge, over this part of its height. */
  fadeFloor(avatar: Avatar3D, share: number): void
}

/**
 * Which part of her the stage shows, and where on it. Points, distances and areas that it is given are
 * fractions of the stage from its top left, turns are radians, times ms. Until she is here, only the
 * waist-up card and the area are remembered.
 */
export class StageView {
  private avatar: Avatar3D | null = null
  private held: HeldView | null = null
  private readonly place = new StandingPlace()
  private readonly headFollow = new HeadFollow()
  private readonly ahead = new WayAhead()
  private readonly clipAhead = new ClipAhead()
  private readonly armRoom = new ArmRoom()
  private bustOn = false
  private bustChin = 0
  private touchedUntil = 0
  /** The time of the frame under way while the renderer fits all of her. */
  private placeAt: number | null = null
  /** What a moving figure was last followed with. */
  private followed: Rect | null = null
  /** Her outline as she talks, and when it was measured. */
  private outline: { readonly points: ScreenPoints; readonly at: number } | null = null
  /** The picture was last searched for her after this touch, in this pose. */
  private searched: readonly unknown[] = []
  /** Where the waist-up card went after her. */
  private away = AT_HOME
  /** The view shows her face, and no finger has moved it since. */
  private onFace = false

  constructor(private readonly host: ViewHost) {}

  /** She has loaded; nothing was drawn yet. */
  attach(avatar: Avatar3D): void {
    this.avatar = avatar
    this.held = new HeldView(avatar, this.host.reduce)
    const applyView = avatar.applyView.bind(avatar)
    avatar.applyView = (view) => applyView(this.placeAt === null ? view : this.placedView(view, this.placeAt))
  }

  /** A finger is on the view, or it glides. */
  interacting(now: number): boolean {
    return now < this.touchedUntil || this.held?.gliding === true || this.place.gliding
  }

  /** The view follows her, so frames must keep coming. */
  following(): boolean {
    return (
      this.headFollow.easing ||
      this.armRoom.easing ||
      this.place.settling ||
      this.avatar?.viewportFollow != null
    )
  }

  /** The part to draw this frame; null fits all of her. `moving` tells whether her body moves. */
  choose(now: number, moving: boolean): ViewRect | null {
    const { avatar, held } = this
    if (!avatar || !held) return null
    if (!moving && now >= this.touchedUntil) this.search(avatar, held, now)
    if (this.onFace && held.zoomed) {
      const [face, area] = this.closeUp(avatar)
      held.follow(face, area, now)
    }
    const part = held.framed(now)
    const bust = part ? null : this.bustFramed(avatar, now)
    if (part || bust) this.unfollow(avatar)
    if (part) return { ...this.pixels(avatar, part), projectedHeight: textureHeight(avatar, part) }
    const whole = bust ?? this.follow(avatar, now)
    if (whole) return this.pixels(avatar, held.land(whole, now))
    if (!moving) this.place.measure(avatar, now)
    this.placeAt = now
    return null
  }

  /** The frame is over, whether or not drawing failed; `drawn` tells whether the canvas has changed. */
  finish(drawn: boolean): void {
    this.placeAt = null
    if (!this.bustOn || !drawn || !this.avatar) return
    this.host.fadeFloor(this.avatar, this.fadeShare)
  }

  /** The stage has another shape. */
  resized(): void {
    this.held?.drop()
    this.headFollow.reset()
    if (this.avatar) this.unfollow(this.avatar)
  }

  /** Closer by `factor`, about the point between the fingers. */
  zoom(factor: number, x: number, y: number): void {
    this.onFace = false
    if (this.held?.zoom(factor, x, y, this.host.now())) this.touched()
  }

  pan(dx: number, dy: number): void {
    this.onFace = false
    if (this.held?.pan(dx, dy, this.host.now())) this.touched()
  }

  turn(yaw: number, pitch: number): void {
    if (!this.held) return
    this.held.turn(yaw, pitch)
    this.touched()
  }

  /** Back to all of her, and with `turn` to her front. */
  reset(turn: boolean): void {
    if (!this.avatar || !this.held) return
    this.held.reset(turn, this.host.now())
    this.avatar.stableContentView = null
    this.touched()
  }

  /** Zoomed, and not on its way back. */
  zoomed(): boolean {
    return this.held?.zoomed === true
  }

  /** She isn't cut off at her waist, nor close up. */
  showsLegs(): boolean {
    return !this.bustOn && !this.zoomed()
  }

  /** Zoomed or turned, and not on its way back. */
  changed(): boolean {
    return this.zoomed() || this.held?.turned === true
  }

  /** Her face, or back from wherever the view is close. True when it is now going close. */
  closeup(): boolean {
    const { avatar, held } = this
    if (!avatar || !held) return false
    if (held.zoomed) {
      this.reset(false)
      return false
    }
    if (!held.approach(...this.closeUp(avatar), this.host.now())) return false
    this.onFace = true
    this.touched()
    return true
  }

  /** Waist-up, with her chin on that line of the card, a fraction of its height; 0 is no particular line. */
  bust(on: boolean, chin: number): void {
    if (on === this.bustOn && chin === this.bustChin) return
    this.bustOn = on
    this.bustChin = chin
    this.headFollow.reset()
    this.held?.leave(this.host.now())
    this.host.repaint()
  }

  /** The part of the stage she stands in; what is no rectangle is all of it. */
  area(area: Rect): void {
    const now = this.host.now()
    const before = this.place.area ?? WHOLE
    if (!this.place.moveTo(area, now, this.avatar !== null && !this.host.reduce())) return
    this.held?.moveWith(before, this.place.area ?? WHOLE, now)
    this.headFollow.reset()
    this.touchedUntil = now + AREA_MS + 50
    this.host.repaint()
  }

  /** Her face with room for her hair, where on the screen it belongs, and how much of that it may show. */
  private closeUp(avatar: Avatar3D): [part: Rect, area: Rect, widest: number] {
    const face = avatar.faceBox()
    const area = this.place.area ?? WHOLE
    const room = { width: area.w * avatar.width, height: area.h * avatar.height }
    const part = closeupView(face ?? avatar.layout().bounds, avatar.crownProjection(), room)
    return [part, area, face ? CLOSE : 1]
  }

  private touched(): void {
    this.touchedUntil = this.host.now() + HANDLED
    this.host.touched()
  }

  /** Where the view that fits all of her comes to lie. */
  private placedView(fitView: ViewRect | null, now: number): ViewRect {
    const avatar = this.avatar!
    const { width, height } = avatar
    const fit = fitView && fitView.w > 0 && fitView.h > 0 ? fitView : { x: 0, y: 0, w: width, h: height }
    const placed = this.place.place(avatar, fit, now, this.host.reduce())
    return this.pixels(avatar, this.held!.land(placed, now))
  }

  /**
   * A clip keeps the size she has at rest: the view only follows her, so that head and body stay on screen while a
   * hand or a foot may leave it. A way to another pose has room for all of her. Null when she is at rest.
   */
  private follow(avatar: Avatar3D, now: number): Rect | null {
    const { width, height, motion } = avatar
    const reduce = this.host.reduce()
    const change = poseChange(avatar)
    if (change || !motion?.active) {
      if (this.followed) this.place.comeFrom(avatar, this.followed, now, reduce)
      this.unfollow(avatar)
      return change && this.place.along(avatar, change, now, reduce)
    }
    const base = this.place.keep(avatar, now, reduce)
    const scale = width / base.w
    const fit = { scale, x: -base.x * scale, y: -base.y * scale }
    const area = this.place.areaNow(now)
    // She jumps into what lies above her part of the stage.
    const surface = { x: area.x * width, y: 0, width: area.w * width, height: (area.y + area.h) * height }
    const ahead = this.clipAhead.of(avatar, now)
    const {
      scale: k,
      x,
      y,
    } = avatar.keepMotionInViewport(fit, surface, {
      gliding: true,
      ahead,
      visiblePoints: ahead.length > 0 ? [] : this.outlineNow(avatar, now),
    })
    this.followed = { x: -x / k, y: -y / k, w: width / k, h: height / k }
    return this.followed
  }

  private outlineNow({ options }: Avatar3D, now: number): ScreenPoints {
    if (!this.outline || now - this.outline.at >= OUTLINE)
      this.outline = { points: options?.visiblePoints(true, true) ?? [], at: now }
    return this.outline.points
  }

  /** What she is followed with next owes nothing to the last view. */
  private unfollow(avatar: Avatar3D): void {
    this.followed = null
    this.outline = null
    avatar.viewportFollow = null
  }

  /** Null unless she shows waist-up: a figure on four legs has no waist. */
  private bustFramed(avatar: Avatar3D, now: number): Rect | null {
    if (!this.bustOn) return null
    // Her box moves with the app's panel, which has a glide of its own.
    this.place.stopGlide()
    const { width, height } = avatar
    const { area } = this.place
    const box = area ? { width: area.w * width, height: area.h * height } : { width, height }
    const bust = bustView(avatar.layout(), box, this.bustChin)
    if (!bust) return null
    const view = this.armRoom.widen(bust, this.clipAhead.of(avatar, now), this.bustChin, now)
    if (!area) return view
    const top = area.y * height
    const bottom = Math.min(top + box.height, height * (1 - this.fadeShare))
    const free = { x: area.x * width, y: top, w: box.width, h: bottom - top }
    return this.headFollow.keepHeadIn(
      bustInArea(view, area),
      headBox(avatar),
      width,
      free,
      now,
      this.wayHome(avatar, now),
    )
  }

  /**
   * How far she is from where she stands: a card for somebody upright goes after whoever sits or lies. It stays for
   * small moves, and in a clip, which soon brings her back. On her way to another pose it goes where she will be once
   * it has caught up, or she would sink behind what lies below the card.
   */
  private wayHome(avatar: Avatar3D, now: number): Shift {
    const { motion } = avatar
    const head = avatar.headProjection()
    const crown = avatar.crownProjection()
    const { faceBounds } = avatar.layout()
    if (!head || !crown || !faceBounds || motion?.active) return AT_HOME
    const [left, top, w, h] = faceBounds
    // Her chest is the middle of the card. It is below her head, or lies on from her crown through it.
    const reach = Math.hypot(head.x - crown.x, head.y - crown.y)
    const lies = CHEST * (1 - (head.y - crown.y) / reach)
    const x = left + w / 2 - head.x - lies * (head.x - crown.x)
    const y = top + h / 2 - head.y + lies * reach
    const change = poseChange(avatar)
    const wayAt = (time: number): Shift => {
      const gone = change ? this.ahead.between(avatar, change, now, time) : AT_HOME
      return { x: x - gone.x, y: y - gone.y }
    }
    const near = (a: Shift, b: Shift, most: number) => Math.hypot(a.x - b.x, a.y - b.y) < most * head.radius
    const [soon, atLast] = [wayAt(now + LAG), wayAt(Number.POSITIVE_INFINITY)]
    if (!change && near(soon, this.away, STAYS.moves)) return this.away
    this.away = [soon, atLast].every((way) => near(way, AT_HOME, STAYS.pose)) ? AT_HOME : soon
    return this.away
  }

  private get fadeShare(): number {
    return Math.min(1, FLOOR_FADE / Math.max(1, this.host.windowHeight()))
  }

  /** She is never lost: a pan beside her, or a pose that takes her out of a held view, brings it after her. */
  private search(avatar: Avatar3D, held: HeldView, now: number): void {
    if (!held.zoomed) return
    const where = [this.touchedUntil, avatar.options?.selection, avatar.poseDirector?.held]
    if (where.every((value, index) => value === this.searched[index])) return
    this.searched = where
    if (held.find(now)) this.host.repaint()
  }

  /** Drawn at the canvas's full size, however small the part. */
  private pixels({ width, height }: Avatar3D, part: Rect): ViewRect {
    return { x: part.x, y: part.y, w: part.w, h: part.h, pixelWidth: width, pixelHeight: height }
  }
}

/** The smaller the part, the larger she is on screen, and the finer her textures. */
const textureHeight = ({ height }: Avatar3D, part: Rect): number =>
  Math.min(TEXTURE_HEIGHT.most, (TEXTURE_HEIGHT.whole * height) / part.h)

/** A square about her head with all her hair in it. */
export function headBox(avatar: Avatar3D): HeadBox | null {
  const head = avatar.headProjection()
  const crown = head && avatar.crownProjection()
  const reach = crown ? Math.hypot(crown.x - head.x, crown.y - head.y) : 0
  if (!head || !(reach > 0)) return null
  return { left: head.x - reach, top: head.y - reach, right: head.x + reach, bottom: head.y + reach }
}
