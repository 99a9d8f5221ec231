/** Hz that a speaking voice stays within. */
const LOWEST = 70
const HIGHEST = 400
/** Samples a second that are enough to tell a voice's pitch. */
const ENOUGH = 8000
const FEWEST = 64 // samples
/** A weaker likeness between two periods is no voice. */
const VOICED = 0.5

/** The thinned window around zero, and the running sum of its squares. */
let window = new Float64Array(512)
let energy = new Float64Array(513)

/** The pitch of a stretch of mono samples, Hz; 0 when no voice sounds in it. Samples past the end are silent. */
export function pitchOf(samples: Float32Array, rate: number, start: number, length: number): number {
  const step = Math.max(1, Math.floor(rate / ENOUGH))
  const count = Math.floor(length / step)
  if (count < FEWEST) return 0
  thin(samples, start, step, count)
  const thinned = rate / step
  const longest = Math.min(count - 16, Math.ceil(thinned / LOWEST))
  let best = 0
  let period = 0
  for (let lag = Math.floor(thinned / HIGHEST); lag <= longest; lag++) {
    const likeness = likenessAt(window, lag, count)
    if (likeness <= best) continue
    best = likeness
    period = lag
  }
  return best > VOICED ? thinned / period : 0
}

function thin(samples: Float32Array, start: number, step: number, count: number): void {
  if (window.length < count) {
    window = new Float64Array(count)
    energy = new Float64Array(count + 1)
  }
  let sum = 0
  for (let i = 0; i < count; i++) {
    window[i] = samples[start + i * step] ?? 0
    sum += window[i]
  }
  const mean = sum / count
  for (let i = 0; i < count; i++) {
    window[i] -= mean
    energy[i + 1] = energy[i] + window[i] * window[i]
  }
}

/** How much the window looks like itself `lag` samples later, -1 to 1. */
function likenessAt(heard: Float64Array, lag: number, count: number): number {
  let product = 0
  for (let i = lag; i < count; i++) product += heard[i - lag] * heard[i]
  return product / Math.sqrt(energy[count - lag] * (energy[count] - energy[lag]) + 1e-12)
}
