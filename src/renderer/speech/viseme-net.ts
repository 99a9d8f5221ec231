import { VISEMES } from '../face/face-channels'
import { BANDS, type VoiceFrame } from './voice-bands'

/** How many frames before and after a sound help to tell it. */
export const CONTEXT = 3
export const INPUTS = (2 * CONTEXT + 1) * BANDS
export const HIDDEN = 64
export const OUTPUTS = VISEMES.length

/** The net's numbers in the order of its file: 32-bit floats, each layer's weights by input, then its biases. */
export interface NetWeights {
  readonly hidden: Float32Array
  readonly hiddenBias: Float32Array
  readonly output: Float32Array
  readonly outputBias: Float32Array
}

/** Lays the net's layers over its file. Throws when the file isn't one. */
export function readNet(file: ArrayBuffer): NetWeights {
  const sizes = [INPUTS * HIDDEN, HIDDEN, HIDDEN * OUTPUTS, OUTPUTS]
  const length = sizes.reduce((sum, size) => sum + size) * Float32Array.BYTES_PER_ELEMENT
  if (file.byteLength !== length) throw new Error('Lip-sync model is damaged')
  let offset = 0
  const [hidden, hiddenBias, output, outputBias] = sizes.map((size) => {
    const layer = new Float32Array(file, offset, size)
    offset += layer.byteLength
    return layer
  })
  return { hidden, hiddenBias, output, outputBias }
}

/** The net's input for one frame among its neighbours; beyond the ends the last one counts again. */
export function inputAt(frames: readonly VoiceFrame[], middle: number, into: Float32Array): Float32Array {
  for (let i = -CONTEXT; i <= CONTEXT; i++) {
    const frame = frames[Math.min(frames.length - 1, Math.max(0, middle + i))]
    into.set(frame.bands, (i + CONTEXT) * BANDS)
  }
  return into
}

/** One layer: `inputs` times `weights` plus `bias`. */
export function layer(
  inputs: Float32Array,
  weights: Float32Array,
  bias: Float32Array,
  into: Float32Array,
): void {
  into.set(bias)
  const width = bias.length
  for (let i = 0; i < inputs.length; i++) {
    const value = inputs[i]
    if (value === 0) continue
    for (let j = 0, at = i * width; j < width; j++, at++) into[j] += value * weights[at]
  }
}

export function rectify(values: Float32Array): void {
  for (let i = 0; i < values.length; i++) values[i] = Math.max(0, values[i])
}
