import { type Object3D, Vector3 } from 'three'
import type { PoseSpan, ScreenPoints } from '../../options/screen-points'
import { clamp } from '../../skeleton/easing'
import type { Avatar3D } from '../avatar3d'
import { fullLens, toImage } from './camera'

/** How the logical image lies on a surface: a point p shows at (x + p.x scale, y + p.y scale). */
export interface SurfaceFit {
  readonly scale: number
  readonly x: number
  readonly y: number
}

/** The part of the surface that she must stay in. */
export interface SurfaceRect {
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
}

/** The damped follow of a moving character. Offsets in surface units, velocities per second. */
export interface ViewportFollow extends SurfaceFit {
  readonly vx: number
  readonly vy: number
  /** Names the surface, the scale and the orbit it was made for. */
  readonly key: string
  /** Page time in milliseconds. */
  readonly at: number
  /** The offsets that the caller gave then. */
  readonly input: { readonly x: number; readonly y: number }
}

/** What she will fill of the image, in logical pixels, so many seconds from now. */
export interface Coming extends PoseSpan {
  readonly seconds: number
}

export interface FollowOptions {
  /** The user placed her: only a prop that would leave the surface still moves her. */
  manual?: boolean
  /** The user never pans this fit, it glides by itself: the follow goes along with it. */
  gliding?: boolean
  /** Her visible points, where the caller has them already. */
  visiblePoints?: ScreenPoints
  /** What the clip will take, the soonest first: the follow makes room before she needs it. */
  ahead?: readonly Coming[]
}

const FOLLOW = Object.freeze({
  omega: 12, // per second
  speed: 0.65, // image heights per second
  longestStep: 0.05, // seconds: a stall doesn't throw her across the screen
  firstStep: 1000 / 60, // milliseconds
  home: 1.5, // seconds in which she is back in her place, as far as the clip lets her
})
/** How far the spring stays behind what moves evenly, seconds. */
const LAG = 2 / FOLLOW.omega
/** Surface units that breathing and blinking may move her outline by without moving her. */
const STILL = 1

/** A stretch along one axis. */
interface Span {
  min: number
  max: number
}

interface Extent {
  x: Span
  y: Span
}

/** All that must stay on the surface if it can, and the part of it that must in any case. */
interface Subject {
  all: Extent
  focus: Extent
}

const point = new Vector3()

/**
 * The fit to show this frame with: a moving figure is followed smoothly, her size never
 * changes, and her head and torso stay on the surface even when a limb can't. Only a prop
 * too large for the surface is shrunk.
 */
export function keepMotionInViewport(
  avatar: Avatar3D,
  fit: SurfaceFit,
  surface: SurfaceRect,
  { manual = false, gliding = false, visiblePoints, ahead = [] }: FollowOptions = {},
): SurfaceFit {
  const { options, motion } = avatar
  const prop = options?.propPoints() ?? []
  if (!prop.length && (manual || motion?.active?.gesture)) {
    avatar.viewportFollow = null
    return fit
  }
  const visible = visiblePoints ?? (ahead.length ? [] : options?.visiblePoints(true, true)) ?? []
  const moving = !!motion?.active || !!options?.transition
  if (!options || (!moving && !visible.length)) return fit

  const subject = measure(avatar, visible, prop, ahead.length > 0)
  if (!subject) return fit
  const fitted = prop.length ? fitProp(avatar, fit, surface, extentOf(prop)) : fit
  if (!moving && !avatar.viewportFollow) return placed(avatar, fitted, surface, subject)
  const now = avatar.preparedMotionFrame?.now ?? performance.now()
  const last = followState(avatar, fit, fitted, surface, now, gliding)
  const target = ahead.length
    ? onTheWay(avatar, last, fitted, surface, ahead)
    : placed(avatar, fitted, surface, subject)
  return follow(avatar, fit, last, target, surface, subject, now)
}

/**
 * In logical pixels. Measured by joints, outline and crown as her world matrices have them, never by her skinned vertices.
 * Where all of her is `foreseen` only the focus is, unless she has no joints that tell it.
 */
function measure(
  avatar: Avatar3D,
  visible: ScreenPoints,
  prop: ScreenPoints,
  foreseen: boolean,
): Subject | null {
  const { head, chest, hips } = avatar.bones
  const joints = [head, chest, hips].filter((bone) => bone !== null)
  const lens = fullLens(avatar)
  const add = (extent: Extent, bone: Object3D): void => {
    include(extent, toImage(point.setFromMatrixPosition(bone.matrixWorld), lens, avatar))
  }
  const all = nothing()
  if (foreseen && joints.length) for (const bone of joints) add(all, bone)
  else for (const { node } of avatar.options!.bones) add(all, node)
  const { tight } = visible
  if (tight) {
    include(all, { x: tight.left, y: tight.top })
    include(all, { x: tight.right, y: tight.bottom })
  } else for (const seen of visible) include(all, seen)
  if (!isMeasured(all)) return null

  const crown = avatar.crownProjection()
  if (crown) include(all, crown)
  if (prop.length) {
    const whole = extentOf(prop)
    return isMeasured(whole) ? { all, focus: whole } : null
  }
  const torso = nothing()
  for (const bone of joints) add(torso, bone)
  const top = crown?.y ?? (joints[0] ? projectedHeight(avatar, joints[0]) : all.y.min)
  return { all, focus: { x: joints.length ? torso.x : all.x, y: { min: top, max: top } } }
}

const projectedHeight = (avatar: Avatar3D, bone: Object3D): number =>
  avatar.project(point.setFromMatrixPosition(bone.matrixWorld)).y

/** Shrinks the fit about the surface's bottom middle until the prop fits. Never enlarges. */
function fitProp(avatar: Avatar3D, fit: SurfaceFit, surface: SurfaceRect, prop: Extent): SurfaceFit {
  const air = 2 * padding(avatar, fit.scale)
  const wide = Math.max(1, surface.width - air) / Math.max(1, prop.x.max - prop.x.min)
  const high = Math.max(1, surface.height - air) / Math.max(1, prop.y.max - prop.y.min)
  const scale = Math.min(fit.scale, wide, high)
  const ratio = scale / fit.scale
  const middle = surface.x + surface.width / 2
  const bottom = surface.y + surface.height
  return { scale, x: middle + (fit.x - middle) * ratio, y: bottom + (fit.y - bottom) * ratio }
}

const padding = (avatar: Avatar3D, scale: number): number => Math.max(8, avatar.height * scale * 0.025)

function placed(
  avatar: Avatar3D,
  { scale, x, y }: SurfaceFit,
  surface: SurfaceRect,
  { all, focus }: Subject,
): SurfaceFit {
  const pad = padding(avatar, scale)
  return {
    scale,
    x: place(x, scale, all.x, focus.x, surface.x + pad, surface.x + surface.width - pad),
    y: place(y, scale, all.y, focus.y, surface.y + pad, surface.y + surface.height - pad),
  }
}

/**
 * One axis. The range widens gradually from what keeps everything inside to what keeps
 * the focus inside, with no jump where everything stops fitting.
 */
function place(origin: number, scale: number, all: Span, focus: Span, start: number, end: number): number {
  const low = start - all.min * scale
  const high = end - all.max * scale
  const focusLow = start - focus.min * scale
  const focusHigh = end - focus.max * scale
  const from = low <= high ? low : Math.max(high, focusLow)
  const to = low <= high ? high : Math.min(low, focusHigh)
  const offset = from <= to ? Math.min(to, Math.max(from, origin)) : (focusLow + focusHigh) / 2
  return Math.abs(offset - origin) < STILL ? origin : offset
}

/** Where the spring must aim to go as calmly as what is coming allows. */
function onTheWay(
  avatar: Avatar3D,
  last: ViewportFollow,
  { scale, x, y }: SurfaceFit,
  surface: SurfaceRect,
  ahead: readonly Coming[],
): SurfaceFit {
  const pad = padding(avatar, scale)
  const across = ahead.map(({ seconds, left, right }) =>
    gate(seconds, surface.x + pad - left * scale, surface.x + surface.width - pad - right * scale),
  )
  // A view that goes up with her takes her jump away: one place for all of it that keeps her feet, or little less of
  // them for her head. Only where that isn't enough the view goes along, since then she would sink out of it as she lands.
  const feet = surface.y + surface.height - Math.max(...ahead.map(({ bottom }) => bottom)) * scale
  const heads = ahead.map(({ crown }) => surface.y + pad - crown * scale)
  const held = Math.min(Math.max(feet, ...heads), feet + pad)
  const down = ahead.map(({ seconds, top, bottom }, i) => {
    const min = Math.max(heads[i], Math.min(held, surface.y + pad - top * scale))
    return { seconds, min, max: Math.max(min, held, surface.y + surface.height - pad - bottom * scale) }
  })
  return {
    scale,
    x: last.x + LAG * straightOn(last.x, x, across),
    y: last.y + LAG * straightOn(last.y, y, down),
  }
}

/** The offsets of one axis that show all of her, so many seconds from now. */
interface Gate extends Span {
  readonly seconds: number
}

/** Where she is too large, it is as narrow as can be: both of her ends are cut alike. */
function gate(seconds: number, low: number, high: number): Gate {
  const middle = (low + high) / 2
  return { seconds, min: Math.min(low, middle), max: Math.max(high, middle) }
}

/**
 * How fast to go from an offset, a second, so that the way leads through all gates with as few bends as a taut string,
 * and home where they leave the choice.
 */
function straightOn(from: number, home: number, gates: readonly Gate[]): number {
  let slowest = Number.NEGATIVE_INFINITY
  let fastest = Number.POSITIVE_INFINITY
  for (const { seconds, min, max } of gates) {
    // What is missed already can only be made good: the spring takes its time.
    const least = (min - from) / (min > from ? Math.max(LAG, seconds) : seconds)
    const most = (max - from) / (max < from ? Math.max(LAG, seconds) : seconds)
    if (least > fastest) return fastest
    if (most < slowest) return slowest
    slowest = Math.max(slowest, least)
    fastest = Math.min(fastest, most)
  }
  return clamp((home - from) / FOLLOW.home, slowest, fastest)
}

/** A critically damped spring, exact for any step, with a speed limit. */
function follow(
  avatar: Avatar3D,
  input: SurfaceFit,
  last: ViewportFollow,
  target: SurfaceFit,
  surface: SurfaceRect,
  { focus }: Subject,
  now: number,
): SurfaceFit {
  const dt = Math.min(FOLLOW.longestStep, Math.max(0, (now - last.at) / 1000))
  const limit = FOLLOW.speed * avatar.height * target.scale
  const pad = padding(avatar, target.scale)
  const x = reach(
    spring(last.x, last.vx, target.x, dt, limit),
    surface.x + pad - focus.x.min * target.scale,
    surface.x + surface.width - pad - focus.x.max * target.scale,
  )
  const y = reach(
    spring(last.y, last.vy, target.y, dt, limit),
    surface.y + pad - focus.y.min * target.scale,
    surface.y + surface.height - pad - focus.y.max * target.scale,
  )
  avatar.viewportFollow = {
    scale: target.scale,
    x: x.offset,
    y: y.offset,
    vx: x.velocity,
    vy: y.velocity,
    key: last.key,
    at: now,
    input: { x: input.x, y: input.y },
  }
  return { scale: target.scale, x: x.offset, y: y.offset }
}

/**
 * The state to go on from: a new one for another surface, scale or orbit, or when the user panned. A fit that
 * glides, or a finger that turns her, would begin it anew in every frame, and it would never get anywhere.
 */
function followState(
  { viewportFollow: last, orbit }: Avatar3D,
  input: SurfaceFit,
  { scale }: SurfaceFit,
  surface: SurfaceRect,
  now: number,
  gliding: boolean,
): ViewportFollow {
  const key = [surface.x, surface.y, surface.width, surface.height, scale, orbit.yaw, orbit.pitch].join()
  const { x, y } = input
  if (last && gliding) return { ...last, key, x: last.x + x - last.input.x, y: last.y + y - last.input.y }
  if (last?.key === key && !hasMoved(last, input, 'x') && !hasMoved(last, input, 'y')) return last
  return { scale, x, y, vx: 0, vy: 0, key, at: now - FOLLOW.firstStep, input: { x, y } }
}

/** A caller that hands back what it was given, or what it gave before, has not moved her. */
const hasMoved = (last: ViewportFollow, input: SurfaceFit, axis: 'x' | 'y'): boolean =>
  Math.abs(input[axis] - last[axis]) > STILL && Math.abs(input[axis] - last.input[axis]) > STILL

interface Moving {
  offset: number
  velocity: number
}

function spring(from: number, velocity: number, target: number, dt: number, limit: number): Moving {
  const decay = Math.exp(-FOLLOW.omega * dt)
  const away = from - target
  const step = (velocity + FOLLOW.omega * away) * dt
  const within = (value: number, most: number): number => Math.min(most, Math.max(-most, value))
  return {
    velocity: within((velocity - FOLLOW.omega * step) * decay, limit),
    offset: from + within(target + (away + step) * decay - from, limit * dt),
  }
}

/** Keeps the focus on the surface whatever the spring says; an axis held back loses its speed. */
function reach({ offset, velocity }: Moving, low: number, high: number): Moving {
  const held = low > high ? (low + high) / 2 : Math.min(high, Math.max(low, offset))
  return held === offset ? { offset, velocity } : { offset: held, velocity: 0 }
}

const nothing = (): Extent => ({
  x: { min: Number.POSITIVE_INFINITY, max: Number.NEGATIVE_INFINITY },
  y: { min: Number.POSITIVE_INFINITY, max: Number.NEGATIVE_INFINITY },
})

function include({ x: wide, y: high }: Extent, { x, y }: { readonly x: number; readonly y: number }): void {
  wide.min = Math.min(wide.min, x)
  wide.max = Math.max(wide.max, x)
  high.min = Math.min(high.min, y)
  high.max = Math.max(high.max, y)
}

function extentOf(points: ScreenPoints): Extent {
  const extent = nothing()
  for (const seen of points) include(extent, seen)
  return extent
}

/** False for an empty extent too, and for one that took in a value that is no number. */
const isMeasured = ({ x, y }: Extent): boolean => [x.min, x.max, y.min, y.max].every(Number.isFinite)
