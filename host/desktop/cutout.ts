import type { Avatar3D } from '../../src/renderer/avatar3d'
import type { Actor } from '../../src/stage/compositor'
import { reachPoints, reachWeight, type Surface, surfaceSize } from '../../src/stage/render-surface'
import { figureBox } from '../../src/stage/standing-place'

const MOST_PIXELS = 1_200_000
/** About her, in parts of her height. */
const AIR = 0.04

/** Her picture cut out of the stage, so that a film's camera finds her: with room for her arms while she speaks. */
export class Cutout {
  private readonly canvas = document.createElement('canvas')
  private surface: Surface | null = null
  private reach = 0
  private at = 0

  /** `stage` is the size of her canvas on the screen, in points. */
  take(
    slug: string,
    avatar: Avatar3D,
    stage: { readonly width: number; readonly height: number },
    { now, speaking }: { readonly now: number; readonly speaking: boolean },
  ): Actor {
    this.reach = reachWeight(this.reach, speaking ? 1 : 0, (now - this.at) / 1000)
    this.at = now
    const { x, y, w, h } = this.place(avatar, stage)
    const { canvas: image } = avatar
    const [across, down] = [image.width / stage.width, image.height / stage.height]
    this.surface = surfaceSize(w * across, h * down, MOST_PIXELS, this.surface, now)
    const { width, height } = this.surface
    // Setting a size clears, also when it is the same one.
    Object.assign(this.canvas, { width, height })
    const context = this.canvas.getContext('2d')!
    context.drawImage(image, x * across, y * down, w * across, h * down, 0, 0, width, height)
    return { slug, image: this.canvas, x, y, w, h }
  }

  /** The part of the stage that she fills, in points. */
  private place(avatar: Avatar3D, { width, height }: { readonly width: number; readonly height: number }) {
    const { currentView: view } = avatar
    const figure = figureBox(avatar)
    if (!view || !figure) return { x: 0, y: 0, w: width, h: height }
    const air = AIR * figure.h
    const points = [
      { x: figure.x - air, y: figure.y - air },
      { x: figure.x + figure.w + air, y: figure.y + figure.h + air },
      ...reachPoints(avatar.armReach(), this.reach),
    ]
    const side = (value: number, from: number, size: number, end: number) =>
      Math.min(end, Math.max(0, ((value - from) / size) * end))
    const across = points.map(({ x }) => side(x, view.x, view.w, width))
    const down = points.map(({ y }) => side(y, view.y, view.h, height))
    const [left, top] = [Math.min(...across), Math.min(...down)]
    return {
      x: left,
      y: top,
      w: Math.max(1, Math.max(...across) - left),
      h: Math.max(1, Math.max(...down) - top),
    }
  }
}
