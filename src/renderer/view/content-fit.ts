import { Vector3 } from 'three'
import type { LookSelection } from '../../options/look-selection'
import type { Frames } from '../../skeleton/frames'
import type { Avatar3D } from '../avatar3d'
import type { FrameState } from '../frame-state'
import { boxCorner, type ImagePoint, type ImageRect, type Orbit, type ViewRect } from './camera'
import { asideIn } from './framing'

/** The widest rectangle fitted so far, and what it was fitted for. */
export interface StableContentView {
  readonly key: string
  readonly view: ViewRect
  /** How far aside she was when it was first fitted: it stays where it is while she only shifts her weight. */
  readonly aside: number
  /** The pose and the side it was last measured in: while neither changes nothing is measured again. */
  readonly pose: Frames
  readonly orbit: Orbit
}

/** Air about her, in logical pixels or as a share of the image's height. */
const AIR = Object.freeze({ least: 12, share: 0.04 })

const corner = new Vector3()
const lookKeys = new WeakMap<LookSelection, string>()

/**
 * The rectangle that shows all of her, with her in the middle: as large as the image, or wider
 * when a limb or a prop reaches out of it. Null when nothing can be measured yet.
 */
export function contentView(avatar: Avatar3D, state: FrameState, now: number): ViewRect | null {
  const { options, stableContentView: last, width, height, orbit } = avatar
  if (!options || !state.fitContent) return null
  const key = state.stableFitContent ? contentKey(avatar) : null
  // Turned, an animal fills another part of the picture: what was fitted from one side is no use for another.
  // Nor is it before her feet have come to rest: till then they take her along.
  const isSame = last?.key === key && last.orbit === orbit && !options.footingFor()?.busy()
  const known = isSame ? last : null
  const still = known?.pose === options.drawn
  if (still && !avatar.talkLayer?.animating(now)) return known.view
  const points = contentPoints(avatar, key !== null)
  if (!points.length || !points.every(({ x, y }) => Number.isFinite(x) && Number.isFinite(y))) return null
  const aside = known?.aside ?? asideIn(avatar, options.drawn)
  const fitted = fitAbout(avatar, points, aside)
  // Grows and never shrinks while look and clip stay, so that she is not zoomed with every move.
  const rect = known ? union(avatar, known.view, fitted) : fitted
  const view = { ...rect, pixelWidth: width, pixelHeight: height }
  if (key !== null) avatar.stableContentView = { key, view, aside, pose: options.drawn, orbit }
  return view
}

function contentKey({ width, height, motion, options, poseDirector }: Avatar3D): string {
  const pose = poseDirector?.held?.description ?? ''
  return `${width}x${height} ${motion?.active?.id ?? 'rest'} ${pose} ${lookKey(options!.selection)}`
}

/** A clip is fitted from its whole envelope, so that one spin does not zoom out for good. */
function contentPoints(avatar: Avatar3D, stable: boolean): readonly ImagePoint[] {
  const options = avatar.options!
  const clip = avatar.motion?.active
  const bounds = clip && !clip.gesture ? clip.bounds : null
  // Her outline: the corners of a box about a sitting figure lie far outside of her.
  if (!bounds) return options.visiblePoints(stable, true)
  const corners = Array.from({ length: 8 }, (_, index) => avatar.project(boxCorner(bounds, index, corner)))
  return options.heldProp() ? [...corners, ...options.propPoints()] : corners
}

/**
 * A rectangle as large as the image, or a wider one of its shape that holds these points with some air.
 * @param aside How far to the right of the image it begins, in logical pixels.
 */
export function fitAbout(avatar: Avatar3D, points: readonly ImagePoint[], aside: number): ImageRect {
  const pad = Math.max(AIR.least, AIR.share * avatar.height)
  let left = aside
  let top = 0
  let right = aside + avatar.width
  let bottom = avatar.height
  for (const { x, y } of points) {
    left = Math.min(left, x - pad)
    right = Math.max(right, x + pad)
    top = Math.min(top, y - pad)
    bottom = Math.max(bottom, y + pad)
  }
  return sameShape(avatar, left, top, right, bottom)
}

/** The smallest rectangle of the image's shape about the middle of these edges that holds them. */
function sameShape(
  { width, height }: Avatar3D,
  left: number,
  top: number,
  right: number,
  bottom: number,
): ImageRect {
  const scale = Math.max((right - left) / width, (bottom - top) / height)
  const w = width * scale
  const h = height * scale
  return { x: (left + right - w) / 2, y: (top + bottom - h) / 2, w, h }
}

function union(avatar: Avatar3D, a: ImageRect, b: ImageRect): ImageRect {
  const right = Math.max(a.x + a.w, b.x + b.w)
  const bottom = Math.max(a.y + a.h, b.y + b.h)
  return sameShape(avatar, Math.min(a.x, b.x), Math.min(a.y, b.y), right, bottom)
}

/** A look is written out once, not on every frame: a selection is never changed in place. */
function lookKey(selection: LookSelection): string {
  let key = lookKeys.get(selection)
  if (key === undefined) {
    key = JSON.stringify(selection)
    lookKeys.set(selection, key)
  }
  return key
}
