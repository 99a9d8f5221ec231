export const sleep = (ms: number): Promise<void> => new Promise((done) => setTimeout(done, ms))

/** Waits for the next frame of the display. */
export const nextFrame = (): Promise<void> => new Promise((done) => requestAnimationFrame(() => done()))
