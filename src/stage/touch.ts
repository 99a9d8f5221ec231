/** What a double tap on her does. */
export interface Touch {
  /** Where on the stage, in fractions. The empty text leaves the tap to the app. */
  tap(x: number, y: number): 'motion' | 'look' | 'opacity' | ''
  readonly opacity: number
  setOpacity(value: number): void
}

export const NO_TOUCH: Touch = Object.freeze({
  tap: () => '' as const,
  opacity: 1,
  setOpacity() {},
})
