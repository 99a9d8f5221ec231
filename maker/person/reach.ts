import { type Quaternion, Vector3 } from 'three'
import type { PoseSkeleton, Rotation } from '../../src/skeleton/pose-skeleton'
import type { Vec3 } from '../forms/vec3'
import { turnBetween } from '../motion/limb'

/** Where a hand or a foot is to be. Model space; the limb folds so that it gets there, as near as it can. */
export interface Reach {
  /** The wrist's or the ankle's place, metres. */
  readonly at: Vec3
  /** Where the elbow or the knee points. */
  readonly bend: Vec3
  /** Where the fingers or the toes point, and where the palm or the sole faces. Else it goes on from its limb. */
  readonly facing?: readonly [ahead: Vec3, under: Vec3]
}

interface LimbParts {
  readonly upper: string
  readonly lower: string
  /** Where the middle joint points when the limb folds at rest. */
  readonly bend: Vec3
}

const LIMBS: Readonly<Record<string, LimbParts>> = {
  hand: { upper: 'upperArm', lower: 'forearm', bend: [0, 0, -1] },
  foot: { upper: 'thigh', lower: 'shin', bend: [0, 0, 1] },
}

/** A hand's or a foot's own directions at rest. */
export type Facing = readonly [ahead: Vec3, under: Vec3]

/** The turns that bring one end to its place, by segment, given the turns of everything it hangs from. */
export function reached(
  skeleton: PoseSkeleton,
  rotations: Readonly<Record<string, Rotation>>,
  root: Vec3,
  end: string,
  reach: Reach,
  restFacing: Facing,
): Record<string, Rotation> {
  const [kind, side] = end.split('.') as [string, string]
  const { upper, lower, bend } = LIMBS[kind]!
  const [upperName, lowerName] = [`${upper}.${side}`, `${lower}.${side}`]
  const rest = (name: string) => skeleton.byName.get(name)!.pivot
  const { pivot, parentQ } = skeleton.solve({ root, rotations }).get(upperName)!

  const [first, second] = [
    rest(lowerName).clone().sub(rest(upperName)),
    rest(end).clone().sub(rest(lowerName)),
  ]
  const [a, b] = [first.length(), second.length()]
  const line = new Vector3(...reach.at).sub(pivot)
  const distance = Math.min(line.length(), (a + b) * 0.9995)
  line.normalize()
  const out = new Vector3(...reach.bend)
  out.addScaledVector(line, -out.dot(line)).normalize()
  const along = (a * a - b * b + distance * distance) / (2 * distance)
  const middle = line.clone().multiplyScalar(along)
  middle.addScaledVector(out, Math.sqrt(Math.max(0, a * a - along * along)))
  const last = line.clone().multiplyScalar(distance).sub(middle)

  // The hinge stays the hinge, so that the limb doesn't wring.
  const hinge = out.clone().cross(line)
  const restHinge = new Vector3(...bend).cross(first.clone().add(second))
  const upperTurn = turnBetween(first, restHinge, middle, hinge)
  const lowerTurn = turnBetween(second, restHinge, last, hinge)
  const local = (turn: Quaternion, parent: Quaternion) => parent.clone().invert().multiply(turn).toArray()
  const turns: Record<string, Rotation> = {
    [upperName]: local(upperTurn, parentQ),
    [lowerName]: local(lowerTurn, upperTurn),
  }
  if (reach.facing) {
    const [from, to] = [restFacing, reach.facing].map((pair) => pair.map((v) => new Vector3(...v)))
    turns[end] = local(turnBetween(from![0]!, from![1]!, to![0]!, to![1]!), lowerTurn)
  }
  return turns
}
