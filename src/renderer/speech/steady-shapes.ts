/**
 * The likeliest run of shapes when each change costs `change` (a logarithm): what the sound says, without
 * flickering. `scores` holds for every frame how likely each shape is, `before` is the shape they follow.
 */
export function steadyShapes(scores: readonly Float32Array[], before: number, change: number): number[] {
  /** For each frame, the shape that each shape had best followed. */
  const from: Uint8Array[] = []
  let sums = new Float32Array(scores[0]?.length ?? 0).fill(-change)
  sums[before] = 0
  for (const score of scores) {
    const best = sums.indexOf(Math.max(...sums))
    const left = sums[best] - change
    from.push(Uint8Array.from(sums, (sum, shape) => (sum >= left ? shape : best)))
    sums = sums.map((sum, shape) => Math.max(sum, left) + score[shape])
  }
  const shapes: number[] = []
  let shape = sums.indexOf(Math.max(...sums))
  for (let i = scores.length - 1; i >= 0; i--) {
    shapes[i] = shape
    shape = from[i][shape]
  }
  return shapes
}
