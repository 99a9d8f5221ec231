export const sleep = (ms: number): Promise<void> => new Promise((done) => setTimeout(done, ms))

/** Waits for the next frame of the display. */
export const nextFrame = (): Promise<void> => new Promise((done) => requestAnimationFrame(() => done()))

/**
 * Gives a pause that lets the page do something else only when it has been held up for so many ms: the shortest that a
 * browser makes takes 4 ms, and her first picture would wait for dozens of them.
 */
export function restAfter(ms: number): () => Promise<void> {
  let rested = performance.now()
  return async () => {
    if (performance.now() - rested < ms) return
    await sleep(0)
    rested = performance.now()
  }
}
