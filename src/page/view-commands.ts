import { renderingQuality } from '../stage/quality'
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
    const close = page.view.closeup()
    if (close) page.lastChange = 'move'
    return close
  },

  bust(on: unknown, chin: unknown): void {
    page.view.bust(Boolean(on), Number(chin) || 0)
  },

  /** The part of the stage she stands in; anything but four numbers is all of it. */
  area(x: unknown, y: unknown, w: unknown, h: unknown): void {
    const area = { x, y, w, h }
    page.view.area(isArea(area) ? area : null)
  },

  /** The id the photo is kept under, or the empty text. */
  photo: (): Promise<string> => page.pictures.photo(),

  /** A square face card as a data URL; null before she is here. */
  snapshot: (size?: unknown): string | null => page.pictures.faceCard(Number(size)),

  quality(value: unknown): void {
    const quality = renderingQuality(value)
    if (quality === page.quality) return
    page.quality = quality
    const { avatar } = page
    if (!avatar) return
    page.qualify(avatar)
    avatar.options?.select({ ...avatar.options.selection, performance: quality })
    const { width, height } = page.pixelSize
    avatar.resize(width, height)
    page.loop.repaint()
    page.refine(height)
  },
})

type Area = Record<'x' | 'y' | 'w' | 'h', number>

const isArea = (area: Record<keyof Area, unknown>): area is Area => Object.values(area).every(Number.isFinite)
