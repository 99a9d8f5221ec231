import { VISEMES, type Viseme } from '../face/face-channels'
import { BANDS, type VoiceFrame } from './voice-bands'

/**
 * What the net tells apart: a sound of each viseme, and "m" from "p" and "b". Those look alike, but one is a hum that
 * passes for an "n", the others next to silence.
 */
export const HEARD = Object.freeze([...VISEMES, 'mm'] as const)
export type Heard = (typeof HEARD)[number]
export const visemeOf = (heard: Heard): Viseme => (heard === 'mm' ? 'PP' : heard)

/** How many frames before and after a sound help to tell it. */
export const CONTEXT = 4
/** The width of each layer, from the input to the sounds. */
export const WIDTHS = Object.freeze([(2 * CONTEXT + 1) * BANDS, 512, 128, HEARD.length])

const FLOAT = 4 // bytes

interface Layer {
  /** By input. */
  readonly weights: Float32Array
  readonly bias: Float32Array
}

/**
 * Tells from a few frames of speech what the mouth does. Its file holds for each layer its biases and the size of a step
 * as 32-bit floats, then its weights as whole steps in single bytes: a quarter of the size, and no sound is told otherwise.
 */
export class VisemeNet {
  private readonly layers: readonly Layer[]
  private readonly values = WIDTHS.map((width) => new Float32Array(width))

  /** Reads the net from its file. Throws when the file isn't one. */
  constructor(file: ArrayBuffer) {
    const sizes = WIDTHS.slice(1).map((width, i) => ({ width, weights: WIDTHS[i] * width }))
    const length = sizes.reduce((sum, { width, weights }) => sum + FLOAT * (width + 1) + weights, 0)
    if (file.byteLength !== length) throw new Error('Lip-sync model is damaged')
    let offset = 0
    this.layers = sizes.map(({ width, weights }) => {
      const bias = new Float32Array(file, offset, width)
      const [step] = new Float32Array(file, offset + bias.byteLength, 1)
      const steps = new Int8Array(file, offset + bias.byteLength + FLOAT, weights)
      offset += bias.byteLength + FLOAT + steps.byteLength
      return { weights: Float32Array.from(steps, (count) => count * step), bias }
    })
  }

  /** How likely each sound is in the frame at `middle`, as logarithms. Beyond the ends the last frame counts again. */
  judge(frames: readonly VoiceFrame[], middle: number): Float32Array {
    const [input] = this.values
    for (let i = -CONTEXT; i <= CONTEXT; i++) {
      const frame = frames[Math.min(frames.length - 1, Math.max(0, middle + i))]
      input.set(frame.bands, (i + CONTEXT) * BANDS)
    }
    this.layers.forEach((layer, i) => {
      feed(this.values[i], layer, this.values[i + 1])
      if (i < this.layers.length - 1) rectify(this.values[i + 1])
    })
    return logarithms(this.values.at(-1)!)
  }
}

/** `values` times the layer's weights plus its biases. */
function feed(values: Float32Array, { weights, bias }: Layer, into: Float32Array): void {
  into.set(bias)
  const width = bias.length
  for (let i = 0; i < values.length; i++) {
    const value = values[i]
    if (value === 0) continue
    for (let j = 0, at = i * width; j < width; j++, at++) into[j] += value * weights[at]
  }
}

function rectify(values: Float32Array): void {
  for (let i = 0; i < values.length; i++) values[i] = Math.max(0, values[i])
}

/** Scores as logarithms of probabilities. */
function logarithms(scores: Float32Array): Float32Array {
  const highest = Math.max(...scores)
  let sum = 0
  for (const score of scores) sum += Math.exp(score - highest)
  const shift = highest + Math.log(sum)
  return scores.map((score) => score - shift)
}
