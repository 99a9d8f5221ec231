import type { JointAngles } from '../body/joint-angles'
import type { BodyVolumes } from '../body/pose-collide'
import { BENDS, type Bends, BentWay, LOOKED_AT } from './bent-way'
import type { Route } from './route'
import { type Depths, type DepthsAt, depthsOn, LIMB_BENDS } from './way-depths'

/** Metres, summed over all that lies in each other. */
const DEPTH = Object.freeze({
  /** Less all along a way is clear. */
  clear: 0.004,
  /** More at any place blocks it. */
  blocked: 0.015,
})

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
const INWARDS = Array.from({ length: LOOKED_AT - 1 }, (_, i) => (i % 2 ? LOOKED_AT - (i + 1) / 2 : 1 + i / 2))

/** The same with the other end's place first: where one of two has to give way, it is the other one. */
const FROM_END = INWARDS.map((place) => LOOKED_AT - place)

/** Both arms led out by her sides: so a hand that goes behind her, or comes from there, gets round her thigh (degrees). */
const ASIDE: Bends = Float64Array.of(0, 40, 0, 0, 0, 0, 0, 0, 0, 40, 0, 0, 0, 0, 0, 0)

/** The place in the middle of a way, and those near its ends. */
const [MIDDLE, NEAR_ENDS] = [[LOOKED_AT / 2], [LOOKED_AT / 8, (7 * LOOKED_AT) / 8]]

/** What a way is bent by to begin with, and where; then the order in which its places are cleared. */
const TRIES = [
  { bends: new Float64Array(BENDS), at: MIDDLE, places: INWARDS },
  { bends: new Float64Array(BENDS), at: MIDDLE, places: FROM_END },
  { bends: OPEN, at: MIDDLE, places: INWARDS },
  { bends: UNFOLDED, at: MIDDLE, places: INWARDS },
  { bends: ASIDE, at: NEAR_ENDS, places: INWARDS },
]

/**
 * The way from one pose to another on which no part of her goes through another. It leaves the straight one no
 * further than it must. What lies in each other at either end may do so all along.
 */
export function clearWay(volumes: BodyVolumes, route: Route): BentWay {
  const depthsAt = depthsOn(volumes, route)
  let best: { readonly way: BentWay; readonly depth: number } | null = null
  for (const { bends, at, places } of TRIES) {
    const way = new BentWay(route)
    for (const place of at) way.bend(place, bends)
    clear(way, depthsAt, places)
    const depth = deepest(way, depthsAt)
    if (!best || depth < best.depth) best = { way, depth }
    if (depth < DEPTH.blocked) break
  }
  return best!.way
}

/**
 * How deep parts of her lie in each other where it is worst (metres). Summed all along, a foot deep in the floor for a
 * moment counted for less than a thigh that she lies on.
 */
const deepest = (way: BentWay, depthsAt: DepthsAt): number =>
  Math.max(...INWARDS.map((place) => depthsAt(way.around(place / LOOKED_AT)(), place).whole))

/** Bends a way where parts of her meet. */
function clear(way: BentWay, depthsAt: DepthsAt, places: readonly number[]): void {
  let sum = Number.POSITIVE_INFINITY
  for (let round = 0; round < ROUNDS && sum > DEPTH.clear; round++) {
    sum = 0
    way.tighten()
    for (const place of places) {
      const joints = way.around(place / LOOKED_AT)
      const depths = depthsAt(joints(), place)
      if (!depths.whole) continue
      sum += depths.whole
      way.bend(place, apart(depths, joints, way.gives[place]))
    }
  }
}

/** The least bend that takes her parts out of each other, as far as the slope tells. */
function apart(
  { whole, limbs, depthOf }: Depths,
  joints: (further?: Bends) => JointAngles,
  gives: Float64Array,
): Bends {
  const probe = new Float64Array(BENDS)
  const slope = new Float64Array(BENDS)
  for (const limb of limbs) {
    const depth = depthOf(limb, joints())
    for (let k = limb * LIMB_BENDS; k < (limb + 1) * LIMB_BENDS; k++) {
      probe[k] = STEP.probe
      slope[k] = (gives[k] * (depthOf(limb, joints(probe)) - depth)) / STEP.probe
      probe[k] = 0
    }
    depthOf(limb, joints()) // Back where it was, for the limbs that follow.
  }
  const steep = Math.hypot(...slope) || 1
  const step = Math.min(whole / steep, STEP.most)
  return slope.map((part) => (-part / steep) * step)
}
