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

/**
 * Whether four joints lie on one side of the line between a capsule's ends: it passes through no triangle of them then. That
 * is so for nearly all, and takes a fraction of the time.
 * @param i The first number of a joint, like `j`, `k` and `l`.
 */
export function liesBeside(
  capsules: Float32Array,
  c: number,
  joints: Float32Array,
  i: number,
  j: number,
  k: number,
  l: number,
): boolean {
  const ax = capsules[c]
  const ay = capsules[c + 1]
  const az = capsules[c + 2]
  const dx = capsules[c + 4] - ax
  const dy = capsules[c + 5] - ay
  const dz = capsules[c + 6] - az
  let x = joints[i] - ax
  let y = joints[i + 1] - ay
  let z = joints[i + 2] - az
  const along = (x * dx + y * dy + z * dz) / (dx * dx + dy * dy + dz * dz)
  x -= along * dx
  y -= along * dy
  z -= along * dz
  const line = x * ax + y * ay + z * az
  return (
    x * joints[j] + y * joints[j + 1] + z * joints[j + 2] > line &&
    x * joints[k] + y * joints[k + 1] + z * joints[k + 2] > line &&
    x * joints[l] + y * joints[l + 1] + z * joints[l + 2] > line
  )
}
