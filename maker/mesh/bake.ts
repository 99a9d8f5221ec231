import type { FlatMesh } from './atlas'

/**
 * Paints one pixel: writes red, green, blue and alpha (bytes) into `out`.
 * It lies between three vertices; the shares say how near it is to each, and sum to 1.
 */
export type PaintPixel = (vertices: ArrayLike<number>, shares: ArrayLike<number>, out: Uint8Array) => void

/** Pixels painted beyond a triangle's edge, so that neighbouring charts meet without a line. */
const OVERLAP = 0.75

/** Paints a mesh into the picture it lies on, pixel by pixel; `painted` remembers which pixels are taken. */
export function paintMesh(
  flat: Pick<FlatMesh, 'mesh' | 'uvs'>,
  size: number,
  pixels: Uint8Array,
  painted: Uint8Array,
  paint: PaintPixel,
): void {
  const colour = new Uint8Array(4)
  const shares = new Float64Array(3)
  const { triangles } = flat.mesh
  for (let t = 0; t < triangles.length; t += 3) {
    const corner = [triangles[t], triangles[t + 1], triangles[t + 2]] as const
    const [a, b, c] = corner.map((v) => [flat.uvs[v * 2] * size - 0.5, flat.uvs[v * 2 + 1] * size - 0.5]) as [
      number[],
      number[],
      number[],
    ]
    const [ax, ay, bx, by, cx, cy] = [a[0], a[1], b[0], b[1], c[0], c[1]]
    const area = (bx - ax) * (cy - ay) - (cx - ax) * (by - ay)
    if (Math.abs(area) < 1e-9) continue
    // How far (in shares) a pixel may lie outside each edge.
    const slack = [
      Math.hypot(cx - bx, cy - by),
      Math.hypot(ax - cx, ay - cy),
      Math.hypot(bx - ax, by - ay),
    ].map((edge) => (-OVERLAP * edge) / Math.abs(area))
    const clip = (v: number) => Math.min(size - 1, Math.max(0, v))
    for (let y = clip(Math.floor(Math.min(ay, by, cy))); y <= clip(Math.ceil(Math.max(ay, by, cy))); y++)
      for (let x = clip(Math.floor(Math.min(ax, bx, cx))); x <= clip(Math.ceil(Math.max(ax, bx, cx))); x++) {
        const second = ((x - ax) * (cy - ay) - (cx - ax) * (y - ay)) / area
        const third = ((bx - ax) * (y - ay) - (x - ax) * (by - ay)) / area
        const first = 1 - second - third
        if (first < slack[0] || second < slack[1] || third < slack[2]) continue
        const inside = first >= 0 && second >= 0 && third >= 0
        const at = y * size + x
        if (painted[at] === 2 || (painted[at] && !inside)) continue
        shares[0] = first
        shares[1] = second
        shares[2] = third
        paint(corner, shares, colour)
        for (let k = 0; k < 4; k++) pixels[at * 4 + k] = colour[k]
        painted[at] = inside ? 2 : 1
      }
  }
}

/** Spreads paint into the empty pixels around it, `rounds` pixels far. */
export function spreadPaint(size: number, pixels: Uint8Array, painted: Uint8Array, rounds: number): void {
  for (let round = 0; round < rounds; round++) {
    const before = Uint8Array.from(painted)
    for (let at = 0; at < before.length; at++) {
      if (before[at]) continue
      const x = at % size
      const from = [at - size, at + size, x ? at - 1 : -1, x < size - 1 ? at + 1 : -1].find((n) => before[n])
      if (from === undefined) continue
      pixels.copyWithin(at * 4, from * 4, from * 4 + 4)
      painted[at] = 1
    }
  }
}
