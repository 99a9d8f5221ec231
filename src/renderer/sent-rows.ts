/** A row of vectors or matrices in a compiled program, as the rendering library holds it. */
interface RowUniform {
  sent?: Float32Array
}

/**
 * Tells whether a program has these numbers already, and notes them if not. The library compares single vectors and
 * matrices with what was sent last, but sent rows in every draw.
 */
export function isSent(uniform: RowUniform, row: ArrayLike<number>): boolean {
  const { sent } = uniform
  if (sent?.length !== row.length) {
    uniform.sent = Float32Array.from(row)
    return false
  }
  let isSame = true
  for (let i = 0; i < row.length; i++) {
    const value = Math.fround(row[i])
    if (sent[i] === value) continue
    sent[i] = value
    isSame = false
  }
  return isSame
}
