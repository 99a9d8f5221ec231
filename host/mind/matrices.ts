import { concat, matMul, ready, slice, sub, type Tensor, tensor2d, tidy, transpose } from '@energetic-ai/core'

await ready()

/** Rows that are solved one by one: taking them apart further would cost more than it saves. */
const FEW = 32

/**
 * Solves `alike` · x = `wanted` for a symmetric, positive matrix; both are given row by row, and so is x. It goes by
 * halves: nearly all of it is multiplying matrices, which the engine of the meanings does ten times as fast as a loop.
 */
export function solve(alike: Float32Array, wanted: Float32Array): Float32Array {
  const size = Math.sqrt(alike.length)
  return numbersOf(() => solved(matrix(alike, size), matrix(wanted, wanted.length / size)))
}

/**
 * The product of two matrices that are given row by row, each with its width. One that is turned counts by its columns; the
 * engine's own way to turn them takes ten times as long.
 */
export function product(
  a: Float32Array,
  widthA: number,
  b: Float32Array,
  widthB: number,
  turned?: 'a' | 'b',
): Float32Array {
  const asGiven = (which: 'a' | 'b', rows: Tensor) => (turned === which ? transpose(rows) : rows)
  return numbersOf(() => matMul(asGiven('a', matrix(a, widthA)), asGiven('b', matrix(b, widthB))))
}

const matrix = (rows: Float32Array, width: number): Tensor => tensor2d(rows, [rows.length / width, width])

/** How far each of some vectors points the way of each of the others: row by row, their products. */
export const products = (some: readonly Float32Array[], others: readonly Float32Array[]): Float32Array =>
  numbersOf(() => matMul(stacked(some), transpose(stacked(others))))

/** What a calculation comes to. Nothing of it stays with the engine. */
function numbersOf(work: () => Tensor): Float32Array {
  const found = tidy(work)
  const numbers = found.dataSync()
  found.dispose()
  return numbers
}

function stacked(rows: readonly Float32Array[]): Tensor {
  const [{ length }] = rows
  const numbers = new Float32Array(rows.length * length)
  for (const [i, row] of rows.entries()) numbers.set(row, i * length)
  return tensor2d(numbers, [rows.length, length])
}

function solved(a: Tensor, b: Tensor): Tensor {
  const [size] = a.shape
  if (size <= FEW) return eliminated(a, b)
  const half = size >> 1
  return tidy(() => {
    const side = slice(a, [0, half], [half, size - half])
    const below = transpose(side)
    const first = solved(slice(a, [0, 0], [half, half]), concat([side, slice(b, [0, 0], [half, -1])], 1))
    const [across, upper] = [slice(first, [0, 0], [half, size - half]), slice(first, [0, size - half])]
    const lower = solved(
      sub(slice(a, [half, half]), matMul(below, across)),
      sub(slice(b, [half, 0]), matMul(below, upper)),
    )
    return concat([sub(upper, matMul(across, lower)), lower], 0)
  })
}

function eliminated(a: Tensor, b: Tensor): Tensor {
  const [size] = a.shape
  const both = concat([a, b], 1)
  const numbers = both.dataSync().slice()
  const width = numbers.length / size
  for (let i = 0; i < numbers.length; i += width) {
    const row = numbers.subarray(i, i + width)
    const pivot = row[i / width]
    for (let c = 0; c < width; c++) row[c] /= pivot
    for (let j = 0; j < numbers.length; j += width) {
      const share = j === i ? 0 : numbers[j + i / width]
      for (let c = 0; share !== 0 && c < width; c++) numbers[j + c] -= share * row[c]
    }
  }
  return slice(tensor2d(numbers, both.shape), [0, size])
}
