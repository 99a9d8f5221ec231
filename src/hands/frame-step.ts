/** The first step of a layer's clock, and the shortest and longest that count, seconds. */
export const STEP = Object.freeze({ first: 1 / 60, least: 0.001, most: 0.1 })

/** Seconds since a layer's last frame, from page times in ms; 0 stands for no frame before. */
export const stepSince = (at: number, now: number): number =>
  at ? Math.min(STEP.most, Math.max(STEP.least, (now - at) / 1000)) : STEP.first
