import type { GLTF } from '@gltf-transform/core'
import { MeshoptEncoder } from 'meshoptimizer'

const EXTENSION = 'EXT_meshopt_compression'
/** Only vectors of three floats are this long: what is shorter is filled up to a multiple of four. */
const VECTOR = 12 // bytes
/** The filter keeps a number as a whole one of 24 bits, times a power of two. */
const LARGEST = 2 ** 23
const FINEST = -30

/**
 * Packs vectors as whole multiples of the step that they were rounded to: none of them changes, and the file gets
 * a sixth smaller. The model is written with this encoder and then marked by `markVectors`.
 */
export const vectorEncoder: typeof MeshoptEncoder = {
  ...MeshoptEncoder,
  encodeGltfBuffer: (source, count, stride, mode) =>
    MeshoptEncoder.encodeGltfBuffer(stride === VECTOR ? inSteps(source) : source, count, stride, mode),
}

/** Tells whoever unpacks the model which of its views hold such multiples. */
export function markVectors({ bufferViews = [] }: GLTF.IGLTF): void {
  for (const { extensions } of bufferViews) {
    const packed = extensions?.[EXTENSION] as { byteStride: number; filter?: string } | undefined
    if (packed?.byteStride === VECTOR) packed.filter = 'EXPONENTIAL'
  }
}

function inSteps(bytes: Uint8Array): Uint8Array {
  const numbers = new Float32Array(bytes.slice().buffer)
  let power = 0
  while (!numbers.every((v) => Number.isInteger(v / 2 ** power))) power--
  if (power < FINEST || numbers.some((v) => Math.abs(v / 2 ** power) >= LARGEST))
    throw new Error('Vectors are to be rounded before they are packed')
  return new Uint8Array(Int32Array.from(numbers, (v) => (power << 24) | ((v / 2 ** power) & 0xffffff)).buffer)
}
