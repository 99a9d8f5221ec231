import { letIn } from '../skeleton/let-in'

export const sleep = (ms: number): Promise<void> => new Promise((done) => setTimeout(done, ms))

/** Waits for the next frame of the display. */
export const nextFrame = (): Promise<void> => new Promise((done) => requestAnimationFrame(() => done()))

/** Gives a pause that lets the page do something else, but only when it has been held up for so many ms. */
export function restAfter(ms: number): () => Promise<void> {
  let rested = performance.now()
  return async () => {
    if (performance.now() - rested < ms) return
    await letIn()
    rested = performance.now()
  }
}
