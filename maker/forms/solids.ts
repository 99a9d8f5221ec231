/*
 * Distances to single solids, for bodies that are written as a function of their own instead of as groups of
 * forms. Any unit will do, as long as it is the same throughout. About exact near the surface.
 */

export function ellipsoid(x: number, y: number, z: number, rx: number, ry: number, rz: number): number {
  const [a, b, c] = [x / rx, y / ry, z / rz]
  const reach = Math.sqrt(a * a + b * b + c * c)
  const slope = Math.sqrt((a / rx) ** 2 + (b / ry) ** 2 + (c / rz) ** 2)
  return slope < 1e-9 ? -Math.min(rx, ry, rz) : (reach * (reach - 1)) / slope
}

/** A rounded limb whose radius goes evenly from the first to the second. */
export function capsule(
  x: number,
  y: number,
  z: number,
  from: readonly [number, number, number],
  to: readonly [number, number, number],
  startRadius: number,
  endRadius: number,
): number {
  const [px, py, pz] = [x - from[0], y - from[1], z - from[2]]
  const [dx, dy, dz] = [to[0] - from[0], to[1] - from[1], to[2] - from[2]]
  const t = Math.min(1, Math.max(0, (px * dx + py * dy + pz * dz) / (dx * dx + dy * dy + dz * dz)))
  const [qx, qy, qz] = [px - dx * t, py - dy * t, pz - dz * t]
  return Math.sqrt(qx * qx + qy * qy + qz * qz) - (startRadius + (endRadius - startRadius) * t)
}

/** One slice of a loft: a rounded rectangle `w` to each side and `d` deep; an `exponent` of 2 is an ellipse. */
export function slice(x: number, z: number, w: number, d: number, exponent: number): number {
  const [a, b] = [Math.abs(x) / w, Math.abs(z) / d]
  const reach = exponent === 2 ? Math.sqrt(a * a + b * b) : (a ** exponent + b ** exponent) ** (1 / exponent)
  return reach < 1e-6 ? -Math.min(w, d) : Math.sqrt(x * x + z * z) * (1 - 1 / reach)
}
