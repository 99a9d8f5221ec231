/** Where a figure stands in its picture, in fractions of the picture. */
export interface Footprint {
  /** The first row with something of her, and the one past the last. */
  readonly top: number
  readonly bottom: number
  /** Her feet from side to side. */
  readonly left: number
  readonly right: number
  /** All of her from side to side. */
  readonly figureLeft: number
  readonly figureRight: number
  /** She runs off the lower edge: no feet to put a shadow under. */
  readonly cut: boolean
}

/** Fainter pixels belong to no figure. */
const OPAQUE = 48
/** Her feet are the lowest part of her, so high in parts of her height. */
const FEET = 0.045

/** Reads it from a picture's pixels, four bytes each. Null for an empty picture. */
export function footprint(pixels: Uint8ClampedArray, width: number, height: number): Footprint | null {
  const rows: { readonly y: number; readonly from: number; readonly to: number }[] = []
  for (let y = 0; y < height; y++) {
    const isOpaque = (x: number): boolean => pixels[(y * width + x) * 4 + 3] > OPAQUE
    let from = 0
    while (from < width && !isOpaque(from)) from++
    if (from === width) continue
    let to = width - 1
    while (!isOpaque(to)) to--
    rows.push({ y, from, to: to + 1 })
  }
  const [first] = rows
  const last = rows.at(-1)
  if (!first || !last) return null
  const band = Math.max(1, Math.round(FEET * (last.y - first.y)))
  const feet = rows.filter(({ y }) => y >= last.y - band)
  const left = (of: typeof rows): number => Math.min(...of.map(({ from }) => from)) / width
  const right = (of: typeof rows): number => Math.max(...of.map(({ to }) => to)) / width
  return {
    top: first.y / height,
    bottom: (last.y + 1) / height,
    left: left(feet),
    right: right(feet),
    figureLeft: left(rows),
    figureRight: right(rows),
    cut: last.y === height - 1,
  }
}
