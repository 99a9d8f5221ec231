import { Vector3 } from 'three'
import { foldedSpan } from './move-wrist'

/** A limb this near to the vertical has no side of its own, as the cosine. */
const STEEP = 0.9

const along = new Vector3()
const bend = new Vector3()

/**
 * Where the middle joint and the end of a limb come to lie when it reaches for a target. It bends towards `pole` and
 * never changes to the other side; out of reach it ends short of the target on the line to it. Writes into `joint`
 * and `end`, which may be the target.
 */
export function solveLimb(
  start: Vector3,
  target: Vector3,
  pole: Vector3,
  lengths: readonly [first: number, second: number],
  joint: Vector3,
  end: Vector3,
): void {
  const [l1, l2] = lengths
  along.subVectors(target, start)
  if (along.lengthSq() < 1e-8) along.set(0, -1, 0)
  const span = Math.min(l1 + l2, Math.max(foldedSpan(l1, l2), along.length()))
  along.normalize()
  bend.subVectors(pole, start)
  bend.addScaledVector(along, -bend.dot(along))
  if (bend.lengthSq() < 1e-7) {
    // A pole on the limb's own line says nothing: it bends aside.
    const steep = Math.abs(along.y) >= STEEP
    bend.set(steep ? 1 : 0, steep ? 0 : 1, 0).cross(along)
  }
  bend.normalize()
  const forth = (l1 * l1 - l2 * l2 + span * span) / (2 * span)
  joint.copy(start).addScaledVector(along, forth)
  joint.addScaledVector(bend, Math.sqrt(Math.max(0, l1 * l1 - forth * forth)))
  end.copy(start).addScaledVector(along, span)
}
