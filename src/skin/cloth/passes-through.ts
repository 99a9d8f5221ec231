/**
 * Whether the line between a capsule's ends passes through the triangle of three joints: 1 where it leaves the side on
 * which they follow each other anticlockwise, -1 where it comes back, 0 where it misses.
 * @param capsules Start, radius, end, radius: the capsule's first number is at `c`.
 * @param i The first number of a joint, like `j` and `k`.
 */
export function passesThrough(
  capsules: Float32Array,
  c: number,
  joints: Float32Array,
  i: number,
  j: number,
  k: number,
): -1 | 0 | 1 {
  const dx = capsules[c + 4] - capsules[c]
  const dy = capsules[c + 5] - capsules[c + 1]
  const dz = capsules[c + 6] - capsules[c + 2]
  const ax = joints[j] - joints[i]
  const ay = joints[j + 1] - joints[i + 1]
  const az = joints[j + 2] - joints[i + 2]
  const bx = joints[k] - joints[i]
  const by = joints[k + 1] - joints[i + 1]
  const bz = joints[k + 2] - joints[i + 2]
  const px = dy * bz - dz * by
  const py = dz * bx - dx * bz
  const pz = dx * by - dy * bx
  const volume = ax * px + ay * py + az * pz
  const way = volume > 0 ? 1 : -1
  const size = way * volume
  if (size < 1e-12) return 0
  // Where it meets their plane, as shares of both edges and of the line, all times the size.
  const ox = way * (capsules[c] - joints[i])
  const oy = way * (capsules[c + 1] - joints[i + 1])
  const oz = way * (capsules[c + 2] - joints[i + 2])
  const onA = ox * px + oy * py + oz * pz
  if (onA < 0 || onA > size) return 0
  const qx = oy * az - oz * ay
  const qy = oz * ax - ox * az
  const qz = ox * ay - oy * ax
  const onB = dx * qx + dy * qy + dz * qz
  if (onB < 0 || onA + onB > size) return 0
  const along = bx * qx + by * qy + bz * qz
  return along >= 0 && along <= size ? way : 0
}
