import { renderingQuality } from '../stage/quality'
import { noteWalk } from './last-change'
import type { Page } from './page'

export const viewCommands = (page: Page) => ({
  /** What a double tap did; the empty text leaves it to the app. */
  tap: (x: unknown, y: unknown): string => page.touch.tap(Number(x), Number(y)),

  opacity(value: unknown): void {
    page.touch.setOpacity(Number(value))
    page.loop.repaint()
  },

  zoom(factor: unknown, x: unknown = 0.5, y: unknown = 0.5): void {
    page.view.zoom(Number(factor), Number(x), Number(y))
  },

  pan(dx: unknown, dy: unknown): void {
    page.view.pan(Number(dx), Number(dy))
  },

  /** Radians. */
  turn(yaw: unknown, pitch: unknown): void {
    page.view.turn(Number(yaw), Number(pitch))
  },

  resetView(turn: unknown = true): void {
    page.view.reset(Boolean(turn))
  },

  viewChanged: (): boolean => page.view.changed(),

  /** True when the view is now close. */
  closeup(): boolean {
    noteWalk(page, true)
    return page.view.closeup()
  },

  bust(on: unknown, chin: unknown): void {
    page.view.bust(Boolean(on), Number(chin) || 0)
  },

  /** The part of the stage she stands in; what is no rectangle is all of it. */
  area(x: unknown, y: unknown, w: unknown, h: unknown): void {
    page.view.area({ x: Number(x), y: Number(y), w: Number(w), h: Number(h) })
  },

  /** The id the photo is kept under, or the empty text. */
  photo: (): Promise<string> => page.pictures.photo(),

  /** A square face card as a data URL; null before she is here. */
  snapshot: (size?: unknown): string | null => page.pictures.faceCard(Number(size)),

  quality(value: unknown): void {
    const quality = renderingQuality(value)
    if (quality === page.quality) return
    page.quality = quality
    if (page.avatar) page.requalify(page.avatar)
  },
})
