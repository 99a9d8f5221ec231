/*
 * Builds the stage's view from callbacks that read the page when called, not when the view is
 * made.
 */
import { FloorFade } from '../renderer/view/floor-fade'
import { StageView } from '../stage/view'
import type { Page } from './page'

/** The page's view of her, driven by the app's gestures. */
export function createView(page: Page): StageView {
  let fade: FloorFade | null = null
  return new StageView({
    now: () => performance.now(),
    reduce: () => page.reduce,
    windowHeight: () => innerHeight,
    touched() {
      page.moods.touch()
      page.loop.repaint()
    },
    repaint: () => page.loop.repaint(),
    fadeFloor({ renderer }, share) {
      // Made at the first fade, as the renderer comes with the call, then reused.
      fade ??= new FloorFade(renderer)
      fade.draw(share)
    },
  })
}
