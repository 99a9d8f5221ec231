import { BENDS, type Bends, BentWay, PLACES } from './bent-way'
import { blankKinematics } from './body-kinematics'
import type { JointAngles } from './joint-angles'
import type { BodyVolumes } from './pose-collide'

/** Metres, summed over all that lies in each other; over the whole way from `clear` on. */
const DEPTH = Object.freeze({
  /** Parts of her give each other this much room, but for near the ends, where they may have to touch. */
  room: 0.006,
  /** Less at one place is left alone. */
  slight: 0.001,
  /** A way is clear, and a way is blocked. */
  clear: 0.004,
  blocked: 0.02,
})

/** How many places it takes from either end until her parts have their whole room. */
const LEAVING = 3

/** How often a way is gone along at most. */
const ROUNDS = 12

/** Degrees. */
const STEP = Object.freeze({ probe: 2, most: 12 })

/** Both arms opened before her: so they change places, when each is to end where the other is (degrees). */
const OPEN: Bends = Float64Array.of(20, 25, 0, -20, 0, 0, 0, 0, 20, 25, 0, -20, 0, 0, 0, 0)

/**
 * The places of a way, from both ends inwards. Near a pose it shows which way out of it leads: of two
 * crossed arms the upper one has to go first. From the middle on they were pulled through each other.
 */
const INWARDS = Array.from({ length: PLACES - 1 }, (_, i) => (i % 2 ? PLACES - (i + 1) / 2 : 1 + i / 2))

/**
 * The way from one pose to another on which no part of her goes through another. It leaves the straight one no
 * further than it must. What lies in each other at either end may do so all along.
 */
export function clearWay(volumes: BodyVolumes, from: JointAngles, to: JointAngles): BentWay {
  const depthOf = collider(volumes, from, to)
  const way = new BentWay(from, to)
  const depth = clear(way, depthOf)
  if (depth < DEPTH.blocked) return way
  const open = new BentWay(from, to)
  open.bend(PLACES / 2, OPEN)
  return clear(open, depthOf) < depth ? open : way
}

/** Tells how deep her parts lie in each other in a pose, with so much room wanted between them (metres). */
type DepthOf = (angles: JointAngles, room: number) => number

/** Bends a way where parts of her meet. Gives how deep they still lie in each other, all along it. */
function clear(way: BentWay, depthOf: DepthOf): number {
  let sum = Number.POSITIVE_INFINITY
  for (let round = 0; round < ROUNDS && sum > DEPTH.clear; round++) {
    sum = 0
    way.tighten()
    for (const place of INWARDS) {
      const e = place / PLACES
      const room = DEPTH.room * Math.min(1, Math.min(place, PLACES - place) / LEAVING)
      const depthWith = (further?: Bends) => depthOf(way.at(e, further), room)
      const depth = depthWith()
      if (depth < DEPTH.slight) continue
      sum += depth
      way.bend(place, apart(depth, depthWith))
    }
  }
  return sum
}

/** The least bend that takes her parts out of each other, as far as the slope tells. */
function apart(depth: number, depthWith: (further: Bends) => number): Bends {
  const probe = new Float64Array(BENDS)
  const slope = probe.map((_, k) => {
    probe.fill(0)
    probe[k] = STEP.probe
    return (depthWith(probe) - depth) / STEP.probe
  })
  const steep = Math.hypot(...slope) || 1
  const step = Math.min(depth / steep, STEP.most)
  return slope.map((part) => (-part / steep) * step)
}

function collider(volumes: BodyVolumes, from: JointAngles, to: JointAngles): DepthOf {
  const { body, pairs } = volumes
  const ends = [from, to].map((angles) => volumes.pose(body.fk(angles)))
  const usual = pairs.map((pair) =>
    Math.max(volumes.softness(pair), ...ends.map((posed) => volumes.overlap(posed, pair))),
  )
  const pose = blankKinematics(body.segments)
  const posed = volumes.pose(pose)
  return (angles, room) => {
    volumes.pose(body.fk(angles, pose), posed)
    let depth = 0
    for (let k = 0; k < pairs.length; k++) {
      depth += Math.max(0, volumes.overlap(posed, pairs[k]) - usual[k] + room)
    }
    return depth
  }
}
