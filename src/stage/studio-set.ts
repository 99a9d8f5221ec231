import { type Footprint, footprint } from './footprint'
import { paintCove, paintLens } from './studio-light'

export type Canvas2D = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D

/** A character's picture where it goes in the frame, in its pixels. */
export interface Placed {
  /** Whose picture it is. One that moves from frame to frame needs it, so that her feet aren't measured every time. */
  readonly slug?: string
  readonly image: CanvasImageSource
  readonly x: number
  readonly y: number
  readonly w: number
  readonly h: number
  /** Where she stands in it, when that is known; null for a picture without feet. */
  readonly print?: Footprint | null
}

/** The same with her feet on the floor; `footY` is null where the frame has none of them. */
export interface PlacedFigure extends Placed {
  readonly print: Footprint | null
  readonly footY: number | null
}

/** Cove and lens change slowly over the frame: a quarter of its size is plenty. */
const COARSE = 4
/** Feet are measured on a picture this wide. */
const PROBE = Object.freeze({ width: 160, least: 32, most: 512 })
/** The row where floor and wall meet, in parts of the frame's height: so far above the highest feet. */
const BEND = Object.freeze({ above: 0.2, usual: 0.7, least: 0.28, most: 0.74 })
/** How far the bend comes to its place in one frame. */
const EASE = 0.06
/** Her picture changes with every frame, her feet hardly, and reading them costs: every so many frames is enough. */
const MEASURED_FOR = 4

const SHADE = Object.freeze({ width: 24, height: 40, rim: 2, colour: '92 80 68' })
/** The cast shadow, in parts of her height, and how far it leans to the right. */
const CAST = Object.freeze({ height: 0.15, lean: 0.5, alpha: 0.13 })
/**
 * The light is soft: what is higher than this part of her throws no shadow. The big head of a small animal would lay a
 * second one on the floor behind him, apart from the one at his feet.
 */
const CASTS_UP_TO = 0.6
/** The cast shadow is laid down in so many thin layers, each moved a little, in its coarse pixels. */
const SOFT = [
  [-0.9, 0],
  [-0.45, -1],
  [0, 0],
  [0.45, -1],
  [0.9, 0],
] as const
/** The middle of her feet is so far above their tips, in parts of her height. */
const SOLE = 0.012
const FLOOR_SHADE = '96 84 72'

/**
 * A light studio whose floor bends into the wall without a line, with the shadows that people cast in it.
 * Draws on the frame it is given and measures nothing of the live stage.
 */
export class StudioSet {
  /** The row of the frame where the floor meets the wall; null before the first frame. */
  bend: number | null = null
  private readonly cove: OffscreenCanvas
  private readonly lens: OffscreenCanvas
  private readonly shade = new OffscreenCanvas(SHADE.width, SHADE.height).getContext('2d')!
  private readonly feet = new Map<string, { readonly at: number; readonly print: Footprint | null }>()
  private frames = 0

  constructor(
    private readonly width: number,
    private readonly height: number,
  ) {
    const coarse = (side: number): number => Math.max(8, Math.ceil(side / COARSE))
    this.cove = painted(coarse(width), 2 * height, (pixels, w) => paintCove(pixels, w, height))
    this.lens = painted(coarse(width), coarse(height), paintLens)
  }

  /** Paints the room over all of the frame, and tells where everyone stands in it. */
  backdrop(context: Canvas2D, placed: readonly Placed[]): PlacedFigure[] {
    const { width, height, cove } = this
    this.frames++
    const standing = placed.map((actor) => {
      const print = actor.print === undefined ? this.measure(actor) : actor.print
      return { ...actor, print, footY: print && !print.cut ? actor.y + print.bottom * actor.h : null }
    })
    const feet = standing.flatMap(({ footY }) => (footY === null ? [] : [footY]))
    const wanted = feet.length > 0 ? Math.min(...feet) - BEND.above * height : BEND.usual * height
    const place = Math.min(BEND.most * height, Math.max(BEND.least * height, wanted))
    this.bend = this.bend === null ? place : this.bend + (place - this.bend) * EASE
    context.drawImage(cove, 0, Math.round(height - this.bend), cove.width, height, 0, 0, width, height)
    return standing
  }

  /** All shadows lie on the floor, under everyone. The light comes from the front left. */
  shadows(context: Canvas2D, standing: readonly PlacedFigure[]): void {
    for (const actor of standing) {
      const { print, footY } = actor
      if (!print || footY === null) continue
      const figure = (print.bottom - print.top) * actor.h
      const [from, to] = [actor.x + print.left * actor.w, actor.x + print.right * actor.w]
      const middle = (from + to) / 2
      const span = Math.max(to - from, 0.12 * figure)
      context.save()
      context.globalCompositeOperation = 'multiply'
      castShadow(context, this.shade, actor, print, footY, figure)
      // She stands on her soles, not on the tips of her toes, which are the lowest on the picture.
      const ground = footY - SOLE * figure
      const wide = Math.min(1.25 * span + 0.06 * figure, 0.55 * span + 0.2 * figure)
      pool(context, middle, ground, wide, 0.045 * figure, 0.24)
      pool(context, middle, ground, 0.62 * span, 0.014 * figure, 0.46)
      context.restore()
    }
  }

  /** Darkens the finished picture a little towards its rim. */
  lensPass(context: Canvas2D): void {
    context.save()
    context.globalCompositeOperation = 'multiply'
    context.imageSmoothingQuality = 'high'
    context.drawImage(this.lens, 0, 0, this.width, this.height)
    context.restore()
  }

  private measure({ slug, image, w, h }: Placed): Footprint | null {
    if (slug === undefined) return measure(image, w, h)
    const known = this.feet.get(slug)
    if (known && this.frames - known.at < MEASURED_FOR) return known.print
    const print = measure(image, w, h)
    this.feet.set(slug, { at: this.frames, print })
    return print
  }
}

function painted(
  width: number,
  height: number,
  paint: (pixels: Uint8ClampedArray, width: number, height: number) => void,
): OffscreenCanvas {
  const canvas = new OffscreenCanvas(width, height)
  const image = new ImageData(width, height)
  paint(image.data, width, height)
  canvas.getContext('2d')!.putImageData(image, 0, 0)
  return canvas
}

/** Null for a picture that is empty or can't be read. */
function measure(image: CanvasImageSource, w: number, h: number): Footprint | null {
  const { width, least, most } = PROBE
  const height = Math.min(most, Math.max(least, Math.round((width * h) / Math.max(1, w))))
  const probe = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!
  try {
    probe.drawImage(image, 0, 0, width, height)
    return footprint(probe.getImageData(0, 0, width, height).data, width, height)
  } catch {
    return null
  }
}

/** Her silhouette laid back on the floor. Drawn tiny and scaled up, it is soft without a blur. */
function castShadow(
  context: Canvas2D,
  shade: OffscreenCanvasRenderingContext2D,
  { image, x, w }: Placed,
  print: Footprint,
  footY: number,
  figure: number,
): void {
  const { width, height, rim, colour } = SHADE
  const [wide, high] = [width - 2 * rim, height - 2 * rim]
  const size = sizeOf(image)
  const [left, top] = [print.figureLeft * size.width, print.top * size.height]
  const [sw, sh] = [print.figureRight * size.width - left, print.bottom * size.height - top]
  shade.globalCompositeOperation = 'copy'
  shade.drawImage(image, left, top, sw, sh, rim, rim, wide, high)
  shade.globalCompositeOperation = 'source-in'
  const fading = shade.createLinearGradient(0, rim + (1 - CASTS_UP_TO) * high, 0, rim + high)
  fading.addColorStop(0, `rgb(${colour} / 0)`)
  fading.addColorStop(1, `rgb(${colour})`)
  shade.fillStyle = fading
  shade.fillRect(0, 0, width, height)

  const long = CAST.height * figure
  const broad = (print.figureRight - print.figureLeft) * w
  const [padX, padY] = [(rim * broad) / wide, (rim * long) / high]
  context.save()
  context.globalAlpha = CAST.alpha / SOFT.length
  context.imageSmoothingQuality = 'high'
  // A point leans to the right by how far it is above her feet.
  context.transform(1, 0, -CAST.lean, 1, CAST.lean * footY, 0)
  const [dx, dy] = [broad / wide, long / high]
  for (const [right, down] of SOFT) {
    context.drawImage(
      shade.canvas,
      x + print.figureLeft * w - padX + right * dx,
      footY - long - padY + down * dy,
      broad + 2 * padX,
      long + 2 * padY,
    )
  }
  context.restore()
}

/** A soft dark ellipse about her feet. */
function pool(context: Canvas2D, x: number, y: number, rx: number, ry: number, alpha: number): void {
  const shade = context.createRadialGradient(0, 0, 0, 0, 0, rx)
  shade.addColorStop(0, `rgb(${FLOOR_SHADE} / ${alpha})`)
  shade.addColorStop(0.55, `rgb(${FLOOR_SHADE} / ${0.45 * alpha})`)
  shade.addColorStop(1, `rgb(${FLOOR_SHADE} / 0)`)
  context.save()
  context.translate(x, y)
  context.scale(1, ry / rx)
  context.fillStyle = shade
  context.fillRect(-rx, -rx, 2 * rx, 2 * rx)
  context.restore()
}

/** The picture's own size, which its parts are cut out by. */
function sizeOf(image: CanvasImageSource): { width: number; height: number } {
  if (image instanceof HTMLImageElement) return { width: image.naturalWidth, height: image.naturalHeight }
  return image as HTMLCanvasElement | ImageBitmap | OffscreenCanvas
}
