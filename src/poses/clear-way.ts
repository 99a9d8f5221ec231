import { BENDS, type Bends, BentWay, PLACES } from './bent-way'
import { blankKinematics, fk } from './body-kinematics'
import type { JointAngles } from './joint-angles'
import { type BodyVolumes, lowest } from './pose-collide'
import type { Route } from './route'

/** Metres, summed over all that lies in each other; over the whole way from `clear` on. */
const DEPTH = Object.freeze({
  /** Parts of her give each other this much room, but for near the ends, where they may have to touch. */
  room: 0.006,
  /** Less at one place is left alone. */
  slight: 0.001,
  /** A way is clear, and a way is blocked. */
  clear: 0.004,
  blocked: 0.05,
})

/** What may bear her or swing. */
const LEGS = /^(shin|foot)/

const THIGHS = /^thigh/

const TRUNK = /^(pelvis|spine|head)/

/** A small bend brings no parts together that are farther apart (metres). */
const NEAR = 0.06

/** So far a leg that lies on the floor may sink in (metres). */
const SUNK = 0.005

/** How many places it takes from either end until her parts have their whole room. */
const LEAVING = 3

/** How often a way is gone along at most. */
const ROUNDS = 12

/** Degrees. */
const STEP = Object.freeze({ probe: 2, most: 12 })

/** Both arms opened before her: so they change places, when each is to end where the other is (degrees). */
const OPEN: Bends = Float64Array.of(20, 25, 0, -20, 0, 0, 0, 0, 20, 25, 0, -20, 0, 0, 0, 0)

/** Both legs unfolded before her: so crossed ones come apart (degrees). */
const UNFOLDED: Bends = Float64Array.of(0, 0, 0, 0, -20, 15, 0, -60, 0, 0, 0, 0, -20, 15, 0, -60)

/**
 * The places of a way, from both ends inwards. Near a pose it shows which way out of it leads: of two
 * crossed arms the upper one has to go first. From the middle on they were pulled through each other.
 */
const INWARDS = Array.from({ length: PLACES - 1 }, (_, i) => (i % 2 ? PLACES - (i + 1) / 2 : 1 + i / 2))

/** The same with the other end's place first: where one of two has to give way, it is the other one. */
const FROM_END = INWARDS.map((place) => PLACES - place)

const TRIES = [
  { bends: new Float64Array(BENDS), places: INWARDS },
  { bends: new Float64Array(BENDS), places: FROM_END },
  { bends: OPEN, places: INWARDS },
  { bends: UNFOLDED, places: INWARDS },
]

/**
 * The way from one pose to another on which no part of her goes through another. It leaves the straight one no
 * further than it must. What lies in each other at either end may do so all along.
 */
export function clearWay(volumes: BodyVolumes, route: Route): BentWay {
  const depthsAt = collider(volumes, route)
  let best: { readonly way: BentWay; readonly depth: number } | null = null
  for (const { bends, places } of TRIES) {
    const way = new BentWay(route)
    way.bend(PLACES / 2, bends)
    const depth = clear(way, depthsAt, places)
    if (!best || depth < best.depth) best = { way, depth }
    if (depth < DEPTH.blocked) break
  }
  return best!.way
}

/** Bends a way where parts of her meet. Gives how deep they still lie in each other, all along it (metres). */
function clear(way: BentWay, depthsAt: DepthsAt, places: readonly number[]): number {
  let sum = Number.POSITIVE_INFINITY
  for (let round = 0; round < ROUNDS && sum > DEPTH.clear; round++) {
    sum = 0
    way.tighten()
    for (const place of places) {
      const joints = way.around(place / PLACES)
      const depths = depthsAt(joints(), place)
      if (depths.whole < DEPTH.slight) continue
      sum += depths.whole
      way.bend(place, apart(depths, joints))
    }
  }
  return sum
}

/** The least bend that takes her parts out of each other, as far as the slope tells. */
function apart({ whole, limbs, depthOf }: Depths, joints: (further?: Bends) => JointAngles): Bends {
  const probe = new Float64Array(BENDS)
  const slope = new Float64Array(BENDS)
  for (const limb of limbs) {
    const depth = depthOf(limb, joints())
    for (let k = limb * LIMB_BENDS; k < (limb + 1) * LIMB_BENDS; k++) {
      probe[k] = STEP.probe
      slope[k] = (depthOf(limb, joints(probe)) - depth) / STEP.probe
      probe[k] = 0
    }
    depthOf(limb, joints()) // Back where it was, for the limbs that follow.
  }
  const steep = Math.hypot(...slope) || 1
  const step = Math.min(whole / steep, STEP.most)
  return slope.map((part) => (-part / steep) * step)
}

/** What lies in something in a pose at a place of the way. Depths in metres. */
interface Depths {
  readonly whole: number
  /** The limbs that take part in it. */
  readonly limbs: readonly number[]
  /** What one limb has to do with, once it alone has moved a little to where a pose has it. */
  readonly depthOf: (limb: number, angles: JointAngles) => number
}

type DepthsAt = (angles: JointAngles, place: number) => Depths

/** Her limbs by their places among the bends: her left arm and leg, and her right ones. */
const LIMBS = [0, 1, 2, 3]
const LIMB_BENDS = BENDS / LIMBS.length

function limbNamed(segment: string): number | null {
  const side = ['.l', '.r'].indexOf(segment.slice(-2))
  return side < 0 ? null : 2 * side + Number(!/clavicle|arm|hand/i.test(segment))
}

function collider(volumes: BodyVolumes, route: Route): DepthsAt {
  const { body, pairs, capsules } = volumes
  const { stations } = route
  const [legs, thighs, trunk] = [LEGS, THIGHS, TRUNK].map((names) =>
    capsules.flatMap(({ seg }, i) => (names.test(seg) ? i : [])),
  )
  const ends = [stations[0], stations[stations.length - 1]].map(({ angles }) => volumes.pose(body.fk(angles)))
  const usual = pairs.map((pair) =>
    Math.max(volumes.softness(pair), ...ends.map((posed) => volumes.overlap(posed, pair))),
  )
  const all = pairs.map((_, k) => k)
  const limbOfCapsule = capsules.map(({ seg }) => limbNamed(seg))
  const partsOf = LIMBS.map((limb) => ({
    segments: body.segments.filter(({ name }) => limbNamed(name) === limb),
    capsules: capsules.flatMap((_, i) => (limbOfCapsule[i] === limb ? i : [])),
  }))
  const pose = blankKinematics(body.segments)
  const posed = volumes.pose(pose)
  const height = (i: number) => lowest(posed[i], body.U)
  return (angles, place) => {
    const room = DEPTH.room * Math.min(1, Math.min(place, PLACES - place) / LEAVING)
    const onSeat = route.share(place / PLACES, 'seat')
    const onThighs = route.share(place / PLACES, 'thighs')
    const over = (k: number) => volumes.overlap(posed, pairs[k]) - usual[k] + room
    const depthAmong = (some: readonly number[]) => {
      let depth = 0
      for (const k of some) depth += Math.max(0, over(k))
      if (!onSeat && !onThighs) return depth
      // She is on the floor with her seat or her knees, and her legs would go through it.
      const seat = Math.min(...trunk.map(height))
      const floor = onSeat * seat + onThighs * Math.min(seat, ...thighs.map(height))
      for (const i of legs) depth += Math.max(0, floor - (onSeat + onThighs) * (height(i) + SUNK))
      return depth
    }
    volumes.pose(body.fk(angles, pose), posed)
    const whole = depthAmong(all)
    if (whole < DEPTH.slight) return { whole, limbs: [], depthOf: () => 0 }
    const near = all.filter((k) => over(k) > -NEAR)
    const touching = near.filter((k) => over(k) > 0).flatMap((k) => [pairs[k].i, pairs[k].j])
    const taking = new Set([...touching, ...(onSeat || onThighs ? legs : [])].map((i) => limbOfCapsule[i]))
    const nearTo = LIMBS.map((limb) =>
      near.filter((k) => limbOfCapsule[pairs[k].i] === limb || limbOfCapsule[pairs[k].j] === limb),
    )
    return {
      whole,
      limbs: LIMBS.filter((limb) => taking.has(limb)),
      depthOf(limb, next) {
        const parts = partsOf[limb]
        volumes.pose(fk(parts.segments, next, pose), posed, parts.capsules)
        return depthAmong(nearTo[limb])
      },
    }
  }
}
