import { matMul, ready, type Tensor, tensor2d, tidy, transpose } from '@energetic-ai/core'

await ready()

/**
 * The product of two matrices that are given row by row, each with its width. One that is turned counts by its columns. The
 * engine of the meanings does it ten times as fast as a loop.
 */
export function product(
  a: Float32Array,
  widthA: number,
  b: Float32Array,
  widthB: number,
  turned?: 'a' | 'b',
): Float32Array {
  const matrix = (which: 'a' | 'b', rows: Float32Array, width: number): Tensor => {
    const asGiven = tensor2d(rows, [rows.length / width, width])
    return which === turned ? transpose(asGiven) : asGiven
  }
  const found = tidy(() => matMul(matrix('a', a, widthA), matrix('b', b, widthB)))
  const numbers = found.dataSync()
  found.dispose()
  return numbers
}
