/** Samples a second that the speech processor works with. */
export const HEARD_RATE = 16_000

/** Two samples for every three, which is what makes them of a reply's. */
const STEP = 1.5
const TAPS = 32
const CUTOFF = 0.3 // cycles a sample: 7.2 kHz

/** For samples on the grid, and for those halfway between two. */
const FILTERS = [0, 0.5].map((shift) => {
  const taps = Float32Array.from({ length: TAPS }, (_, i) => {
    const x = i - TAPS / 2 + shift
    const sinc = x === 0 ? 2 * CUTOFF : Math.sin(2 * Math.PI * CUTOFF * x) / (Math.PI * x)
    return sinc * (0.5 + 0.5 * Math.cos((2 * Math.PI * x) / (TAPS + 1)))
  })
  const sum = taps.reduce((total, tap) => total + tap, 0)
  return taps.map((tap) => tap / sum)
})

/**
 * Brings the slices of a reply to `HEARD_RATE`. The speech processor can do it itself, but folds all hisses into the
 * middle of the spectrum, where an "f" sounds like an "s" and noise covers every vowel.
 */
export class Downsampler {
  private samples = new Float32Array(TAPS)
  /** Where the next sample is made, among `samples`. */
  private at = TAPS

  process(slice: Float32Array): Float32Array<ArrayBuffer> {
    const samples = new Float32Array(this.samples.length + slice.length)
    samples.set(this.samples)
    samples.set(slice, this.samples.length)
    const made = new Float32Array(Math.max(0, Math.ceil((samples.length - this.at) / STEP)))
    for (let i = 0; i < made.length; i++, this.at += STEP) {
      const last = Math.floor(this.at)
      const filter = FILTERS[last === this.at ? 0 : 1]
      let sum = 0
      for (let tap = 0; tap < TAPS; tap++) sum += filter[tap] * samples[last - tap]
      made[i] = sum
    }
    this.at -= samples.length - TAPS
    this.samples = samples.slice(-TAPS)
    return made
  }
}
