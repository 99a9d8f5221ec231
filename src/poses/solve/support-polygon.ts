/** A point on the ground: to her left, and forwards (metres). */
export type GroundPoint = readonly [left: number, forward: number]

/** The convex hull of points, counter-clockwise, without points on its edges. */
export function hull(points: readonly GroundPoint[]): GroundPoint[] {
  const sorted = [...points].sort((a, b) => a[0] - b[0] || a[1] - b[1])
  if (sorted.length < 3) return sorted
  return [...chain(sorted), ...chain(sorted.reverse())]
}

/** One half of the hull, without its last point, with which the other half begins. */
function chain(sorted: readonly GroundPoint[]): GroundPoint[] {
  const kept: GroundPoint[] = []
  for (const point of sorted) {
    while (kept.length > 1 && cross(kept[kept.length - 2], kept[kept.length - 1], point) <= 0) kept.pop()
    kept.push(point)
  }
  kept.pop()
  return kept
}

/** How far a point lies outside a convex polygon; inside, how far from its edge, negative. */
export function outside(polygon: readonly GroundPoint[], point: GroundPoint): number {
  let nearest = Number.POSITIVE_INFINITY
  let inside = polygon.length > 2
  for (let i = 0; i < polygon.length; i++) {
    const from = polygon[i]
    const to = polygon[(i + 1) % polygon.length]
    if (cross(from, to, point) < 0) inside = false
    nearest = Math.min(nearest, distanceToEdge(from, to, point))
  }
  return inside ? -nearest : nearest
}

/** Positive when `c` lies to the left of the way from `a` to `b`. */
const cross = (a: GroundPoint, b: GroundPoint, c: GroundPoint): number =>
  (b[0] - a[0]) * (c[1] - a[1]) - (b[1] - a[1]) * (c[0] - a[0])

function distanceToEdge(from: GroundPoint, to: GroundPoint, point: GroundPoint): number {
  const x = to[0] - from[0]
  const y = to[1] - from[1]
  const along = ((point[0] - from[0]) * x + (point[1] - from[1]) * y) / (x * x + y * y || 1)
  const t = Math.min(1, Math.max(0, along))
  return Math.hypot(point[0] - from[0] - t * x, point[1] - from[1] - t * y)
}
