import type { ImageRect } from './camera'

/** The widest rectangle fitted so far, and what it was fitted for. */
export interface StableContentView {
  readonly key: string
  readonly view: ImageRect
}
