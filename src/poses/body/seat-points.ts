import { Vector3 } from 'three'
import { SIDES, type Sides } from '../../skeleton/sides'
import { type BodyKinematics, carried } from './body-kinematics'
import { zeroAngles } from './joint-angles'
import type { PoseBody } from './pose-body'

/** A point of the skin and clothes about her hips, at rest in the model's space (metres). */
export interface SeatPoint {
  readonly at: Vector3
  /** How much of it each thigh carries (0 to 1). Her hips carry the rest. */
  readonly thighs: Readonly<Sides<number>>
}

/** How far her thighs are bent where the points that may touch the floor are looked for (degrees). */
const BENT = [0, 60, 110]

/** Round her, and so far from straight below her to level (degrees). */
const ROUND = [0, 45, 90, 135, 180, 225, 270, 315]
const FROM_BELOW = [0, 30, 60, 90]

/** Points between two pauses. */
const BATCH = 500

/**
 * The few points that can be her lowest ones about the hips, however she sits or lies. A rod across her hips won't do:
 * her thighs draw the skin below her flat as they come up, and by the rod alone she hovers 3 cm over the floor.
 * Pauses now and then.
 */
export function* seatPoints(body: PoseBody, points: readonly SeatPoint[]): Generator<void, SeatPoint[]> {
  const found = new Set<SeatPoint>()
  const ways = FROM_BELOW.flatMap((up) => ROUND.map((round) => wayDown(body, up, round)))
  const angles = zeroAngles()
  for (const bent of BENT) {
    for (const side of SIDES) angles[side].hip.flex = bent
    const pose = body.fk(angles)
    const places: Vector3[] = []
    for (const point of points) if (places.push(carriedPoint(body, pose, point)) % BATCH === 0) yield
    for (const way of places.length ? ways : []) {
      found.add(points[farthest(places, way)])
      yield
    }
  }
  return [...found]
}

function wayDown({ U, F, L }: PoseBody, up: number, round: number): Vector3 {
  const [rise, turn] = [up, round].map((degrees) => (degrees * Math.PI) / 180)
  return new Vector3()
    .addScaledVector(U, -Math.cos(rise))
    .addScaledVector(F, Math.sin(rise) * Math.cos(turn))
    .addScaledVector(L, Math.sin(rise) * Math.sin(turn))
}

function carriedPoint({ byName }: PoseBody, pose: BodyKinematics, { at, thighs }: SeatPoint): Vector3 {
  const place = carried(pose, byName.get('pelvis')!, at).multiplyScalar(1 - thighs.l - thighs.r)
  for (const side of SIDES)
    place.addScaledVector(carried(pose, byName.get(`thigh.${side}`)!, at, moved), thighs[side])
  return place
}

function farthest(places: readonly Vector3[], way: Vector3): number {
  let best = 0
  for (let i = 1; i < places.length; i++) if (places[i].dot(way) > places[best].dot(way)) best = i
  return best
}

const moved = new Vector3()
