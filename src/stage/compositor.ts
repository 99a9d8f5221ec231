import { type Backdrop, backdropOf } from './backdrops'
import { type Caption, drawCaption } from './caption'
import type { Footprint } from './footprint'
import { isRect, type Rect } from './glide'
import { type Canvas2D, type Placed, StudioSet } from './studio-set'

/** A character's picture and where it stands, in stage pixels. */
export type Actor = Placed

interface Size {
  readonly width: number
  readonly height: number
}

/** What a frame shows besides the cast. */
export interface Scene {
  /** The slug of who speaks: she stands before the others. */
  readonly speaker?: string
  readonly caption?: Caption | null
  /** Puts a black square into the corner, by which a film is matched with its sound. */
  readonly mark?: boolean
}

/** The air about the cast, in parts of its box. */
const AIR = Object.freeze({ width: 1.18, height: 1.12 })
/** How far the camera comes towards the cast in one frame. */
const EASE = 0.08
/** The sync mark's place and size, in parts of the frame's width. */
const MARK = Object.freeze({ at: 1 / 64, size: 1 / 16 })

/** Composes characters' pictures into the frames of a film, or into one photo. The live stage is not touched. */
export class Compositor {
  readonly backdrop: Backdrop
  /** Where everyone's feet are in the studio's last frame, in its pixels. */
  feet: readonly {
    readonly slug?: string
    readonly footY: number | null
    readonly footX: readonly [left: number, right: number] | null
    readonly print: Footprint | null
  }[] = []
  private readonly studio: StudioSet | null
  /** What the camera shows, in stage pixels. */
  private view: Rect | null = null

  constructor(
    private readonly context: Canvas2D,
    private readonly frame: Size & { readonly backdrop?: Backdrop },
  ) {
    this.backdrop = backdropOf(frame.backdrop)
    this.studio = this.backdrop === 'studio' ? new StudioSet(frame.width, frame.height) : null
  }

  /** The row where the studio's floor meets its wall; null before the first frame and without a studio. */
  get bend(): number | null {
    return this.studio?.bend ?? null
  }

  /** The next frame starts on the cast instead of easing in from elsewhere. */
  resetView(): void {
    this.view = null
  }

  /** `viewport` is the stage that the actors stand on. */
  draw(
    actors: readonly Actor[],
    viewport: Size,
    { speaker = '', caption = null, mark = false }: Scene = {},
  ): void {
    const { context, frame, studio } = this
    const camera = this.follow(frameCast(actors, viewport, frame))
    const scale = frame.width / camera.w
    const speaks = ({ slug }: Actor): number => (speaker && slug === speaker ? 1 : 0)
    const placed = [...actors]
      .sort((a, b) => speaks(a) - speaks(b) || a.y - b.y)
      .map((actor) => ({
        ...actor,
        x: (actor.x - camera.x) * scale,
        y: (actor.y - camera.y) * scale,
        w: actor.w * scale,
        h: actor.h * scale,
      }))
    if (studio) this.layStudio(studio, placed)
    else context.clearRect(0, 0, frame.width, frame.height)
    if (this.backdrop === 'current') paintDarkStage(context, frame)
    context.imageSmoothingQuality = 'high'
    for (const { image, x, y, w, h } of placed) context.drawImage(image, x, y, w, h)
    studio?.lensPass(context)
    if (caption?.text) drawCaption(context, caption, frame)
    if (mark) this.drawMark()
  }

  private layStudio(studio: StudioSet, placed: readonly Placed[]): void {
    const standing = studio.backdrop(this.context, placed)
    studio.shadows(this.context, standing)
    this.feet = standing.map(({ slug, footY, print, x, w }) => ({
      slug,
      footY,
      footX: print && [x + print.left * w, x + print.right * w],
      print,
    }))
  }

  private follow(wanted: Rect): Rect {
    const { view } = this
    const ease = (from: number, to: number): number => from + (to - from) * EASE
    this.view = view
      ? {
          x: ease(view.x, wanted.x),
          y: ease(view.y, wanted.y),
          w: ease(view.w, wanted.w),
          h: ease(view.h, wanted.h),
        }
      : wanted
    return this.view
  }

  private drawMark(): void {
    const at = Math.round(MARK.at * this.frame.width)
    const size = Math.round(MARK.size * this.frame.width)
    this.context.fillStyle = '#000'
    this.context.fillRect(at, at, size, size)
  }
}

/** A dark stage with a warm spot on the cast. */
function paintDarkStage(context: Canvas2D, { width, height }: Size): void {
  const dark = context.createLinearGradient(0, 0, 0, height)
  dark.addColorStop(0, '#232637')
  dark.addColorStop(1, '#12131c')
  const [x, y] = [width / 2, 0.35 * height]
  const spot = context.createRadialGradient(x, y, 0.1 * height, x, y, 0.9 * height)
  spot.addColorStop(0, 'rgba(255,244,214,.14)')
  spot.addColorStop(1, 'rgba(255,244,214,0)')
  for (const fill of [dark, spot]) {
    context.fillStyle = fill
    context.fillRect(0, 0, width, height)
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
