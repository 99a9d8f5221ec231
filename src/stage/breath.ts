const PERIOD = 1600 // ms
const DEPTH = 0.0012

/** Her chest's scale for breathing at rest; `now` in ms. */
export const breathing = (now: number): number => 1 + DEPTH * Math.sin((2 * Math.PI * now) / PERIOD)
