import { isRect, type Rect } from './glide'
import { type Canvas2D, type Placed, StudioSet } from './studio-set'

/** A character's picture and where it stands, in stage pixels. */
export type Actor = Placed

interface Size {
  readonly width: number
  readonly height: number
}

/** The air about the cast, in parts of its box. */
const AIR = Object.freeze({ width: 1.18, height: 1.12 })

/** Composes characters' pictures into one frame in a studio. The live stage is not touched. */
export class Compositor {
  private readonly studio: StudioSet

  constructor(
    private readonly context: Canvas2D,
    private readonly frame: Size,
  ) {
    this.studio = new StudioSet(frame.width, frame.height)
  }

  /** `viewport` is the stage that the actors stand on. */
  draw(actors: readonly Actor[], viewport: Size): void {
    const { context, frame, studio } = this
    const camera = frameCast(actors, viewport, frame)
    const scale = frame.width / camera.w
    const placed = actors.map(({ image, x, y, w, h }) => ({
      image,
      x: (x - camera.x) * scale,
      y: (y - camera.y) * scale,
      w: w * scale,
      h: h * scale,
    }))
    studio.shadows(context, studio.backdrop(context, placed))
    context.imageSmoothingQuality = 'high'
    for (const { image, x, y, w, h } of placed) context.drawImage(image, x, y, w, h)
    studio.lensPass(context)
  }
}

/** The part of the viewport, in the frame's shape, that shows the cast with some air. Never past the viewport. */
export function frameCast(actors: readonly Rect[], { width, height }: Size, frame: Size): Rect {
  const shape = frame.width / frame.height
  const box = actors.some(isRect) ? boxOf(actors) : { x: 0, y: 0, w: width, h: height }
  let w = AIR.width * box.w
  let h = AIR.height * box.h
  if (w < h * shape) w = h * shape
  else h = w / shape
  w = Math.min(w, width)
  h = Math.min(h, height)
  if (w < h * shape) h = w / shape
  else w = h * shape
  const within = (middle: number, size: number, end: number): number =>
    Math.min(end - size, Math.max(0, middle - size / 2))
  return { x: within(box.x + box.w / 2, w, width), y: within(box.y + box.h / 2, h, height), w, h }
}

function boxOf(actors: readonly Rect[]): Rect {
  const x = Math.min(...actors.map((actor) => actor.x))
  const y = Math.min(...actors.map((actor) => actor.y))
  const right = Math.max(...actors.map((actor) => actor.x + actor.w))
  const bottom = Math.max(...actors.map((actor) => actor.y + actor.h))
  return { x, y, w: right - x, h: bottom - y }
}
