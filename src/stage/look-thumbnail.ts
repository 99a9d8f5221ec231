import type { Avatar3D } from '../renderer/avatar3d'
import { holdFace } from '../renderer/face/hold-face'
import type { FrameState } from '../renderer/frame-state'
import { faceCrop } from '../renderer/view/face-card'
import type { Rect } from './glide'
import { figureBox, restBox } from './standing-place'

export interface ThumbnailOptions {
  /** The state of the last frame: another one could ask her pose for what it refuses. */
  readonly state: FrameState
  readonly now: number
  /** Pixels. */
  readonly width?: number
  readonly height?: number
  readonly type?: string
  readonly quality?: number
  /** With the face that she makes; at rest without it. */
  readonly hasFace?: boolean
  /** Shows her head and shoulders instead of all of her. */
  readonly ofFace?: boolean
  /** A CSS colour; transparent without one. */
  readonly background?: string
}

/** Her height and width with a little air, in parts of them. */
const AIR = Object.freeze({ height: 1.12, width: 1.12 })
/** Of every fourth pixel, how many must show her and how many may. */
const COVER = Object.freeze({ least: 0.02, most: 0.95 })
const SEEN = Object.freeze({ alpha: 24, light: 30 })

/**
 * A picture of her as she stands, sits or lies, full length or of her face, which is calm or the one that she
 * makes, as a data URL. Null while she can't be drawn whole: the caller tries again on a later frame. The stage's
 * canvas is drawn over by it and must be painted again in the same task.
 */
export function lookThumbnail(
  avatar: Avatar3D,
  {
    state,
    now,
    width = 96,
    height = 144,
    type = 'image/webp',
    quality = 0.82,
    hasFace = false,
    ofFace = false,
    background,
  }: ThumbnailOptions,
): string | null {
  const { currentView: stage } = avatar
  if (avatar.disposed || !isReady(avatar)) return null
  // Measured in the pose that the picture shows.
  avatar.prepareMotionFrame(now, state.reduce)
  const part = (ofFace ? headAndShoulders : wholeFigure)(avatar, width / height)
  const view = { ...part, pixelWidth: width, pixelHeight: height, projectedHeight: avatar.projectedHeight }
  const face = holdFace(avatar)
  try {
    avatar.render(
      now,
      { ...calm(state), ...(hasFace && { expression: state.expression }) },
      { ...view, snapshot: true },
    )
    if (!isReady(avatar)) return null
    return copyOf(avatar.canvas, width, height, background)?.toDataURL(type, quality) ?? null
  } catch {
    return null // Her pose is changing and refused the frame.
  } finally {
    face.resume()
    if (stage) avatar.applyView(stage)
  }
}

/** False while something that she wears still streams in. */
const isReady = ({ resources }: Avatar3D): boolean => resources?.ready !== false

/** Eyes open, mouth closed and nothing felt; a resting smile stays. */
const calm = (state: FrameState): FrameState => ({
  ...state,
  blink: { l: 0, r: 0 },
  viseme: 'sil',
  visemeWeights: undefined,
  intensity: 0,
  speaking: false,
  expression: state.expression && { ...state.expression, sad: 0, surprise: 0, anger: 0, channels: {} },
})

/** The part of the picture of this shape, in logical pixels, that holds all of her in the pose she is in. */
function wholeFigure(avatar: Avatar3D, shape: number): Rect {
  const figure = figureBox(avatar) ?? restBox(avatar)
  let h = AIR.height * figure.h
  let w = h * shape
  if (w < AIR.width * figure.w) {
    w = AIR.width * figure.w
    h = w / shape
  }
  return { x: figure.x + (figure.w - w) / 2, y: figure.y + (figure.h - h) / 2, w, h }
}

/** The same for her face, with more below it than above. */
function headAndShoulders(avatar: Avatar3D, shape: number): Rect {
  const { x, y, w } = faceCrop(avatar)
  return { x, y, w, h: w / shape }
}

/** Null for a drawing without her, and for one that the graphics process has not written yet. */
function copyOf(
  picture: HTMLCanvasElement,
  width: number,
  height: number,
  background?: string,
): HTMLCanvasElement | null {
  const copy = document.createElement('canvas')
  copy.width = width
  copy.height = height
  const context = copy.getContext('2d', { willReadFrequently: true })!
  context.drawImage(picture, 0, 0, width, height)
  const cover = coverage(context.getImageData(0, 0, width, height).data)
  if (cover < COVER.least || cover > COVER.most) return null
  if (background) {
    context.globalCompositeOperation = 'destination-over'
    context.fillStyle = background
    context.fillRect(0, 0, width, height)
  }
  return copy
}

function coverage(pixels: Uint8ClampedArray): number {
  let seen = 0
  const step = 4 * 4
  for (let at = 0; at < pixels.length; at += step) {
    const light = pixels[at] + pixels[at + 1] + pixels[at + 2]
    if (pixels[at + 3] > SEEN.alpha && light > SEEN.light) seen++
  }
  return (seen * step) / pixels.length
}
