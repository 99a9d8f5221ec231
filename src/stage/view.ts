import type { Avatar3D } from '../renderer/avatar3d'
import type { ViewRect } from '../renderer/camera'

/** A rectangle in fractions of the stage, from its top left. */
export interface StageArea {
  readonly x: number
  readonly y: number
  readonly w: number
  readonly h: number
}

/** Which part of her the stage shows, and where on it. Points and distances are fractions of the stage. */
export interface StageView {
  /** She has loaded; nothing was drawn yet. */
  attach(avatar: Avatar3D): void
  /** A finger is on the view, or it glides. Times in ms. */
  interacting(now: number): boolean
  /** The view follows her, so frames must keep coming. */
  following(now: number): boolean
  /** The part to draw this frame; null fits all of her. */
  choose(now: number, moving: boolean): ViewRect | null
  /** The frame is over, whether or not drawing failed; `drawn` tells whether the canvas has changed. */
  finish(now: number, drawn: boolean): void
  /** The canvas has another size: what was held of the old one is gone. */
  resized(): void

  zoom(factor: number, x: number, y: number): void
  pan(dx: number, dy: number): void
  /** Radians. */
  turn(yaw: number, pitch: number): void
  reset(turn: boolean): void
  /** Zoomed, and not on its way back. */
  zoomed(): boolean
  /** Zoomed or turned, and not on its way back. */
  changed(): boolean
  /** True when the view is now close. */
  closeup(): boolean
  /** Waist-up, with her chin on that line of the card. */
  bust(on: boolean, chin: number): void
  /** Null is all of the stage. */
  area(area: StageArea | null): void
}

/** Shows all of her on all of the stage, and nothing else. */
export const WHOLE_VIEW: StageView = Object.freeze({
  attach() {},
  interacting: () => false,
  following: () => false,
  choose: () => null,
  finish() {},
  resized() {},
  zoom() {},
  pan() {},
  turn() {},
  reset() {},
  zoomed: () => false,
  changed: () => false,
  closeup: () => false,
  bust() {},
  area() {},
})
