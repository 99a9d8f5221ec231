/**
 * Tells whether a program has this row of vectors or matrices already, and notes it if not. The library compares single
 * ones with what was sent last, but sent rows in every draw.
 * @param sent The library's own list for it, which is empty at first.
 */
export function isSent(sent: number[], row: ArrayLike<number>): boolean {
  let isSame = sent.length === row.length
  for (let i = 0; i < row.length; i++) {
    if (sent[i] === row[i]) continue
    sent[i] = row[i]
    isSame = false
  }
  return isSame
}
