import { type Matrix4, Vector3 } from 'three'
import { type Bearing, bearingOn } from '../../skeleton/bearing'
import { smoothstep } from '../../skeleton/easing'
import { type Frames, PoseScratch } from '../../skeleton/frames'
import { PACES } from '../../skeleton/paces'
import { otherSide, perSide, SIDES, type Side, type Sides } from '../../skeleton/sides'
import type { Footing, Lifts } from './footing'
import { forwardOf, worldOf } from './leg-solver'
import { leftOf, type Placing, positionOf, putOnLegs } from './put-on-legs'
import { FOOTING } from './tuning'

/** Blends two poses: the caller knows her rig. */
export type Blend = (from: Frames, to: Frames, share: number) => Frames

/** How she gets from one pose to another over others. */
export interface Stops {
  /** What she passes, in order. */
  readonly poses: readonly Frames[]
  /** From one pose to the next, ms. */
  readonly lasts: readonly number[]
  /** Between which poses each foot takes its one step: 0 is where she comes from. */
  readonly steps: Lifts
  /** Keeps what bears her in its place, at a part of the way (0 to 1). */
  readonly settle: (frames: Frames, e: number) => Frames
}

/** Metres, scaled. */
const BODY = Object.freeze({
  height: 1.7,
  /** Between the floor and her hip joints or her knees when her weight is on them. */
  underHips: 0.1,
  underKnee: 0.05,
  /** So far ahead of her knees her hips are when she kneels upright. */
  kneeling: 0.03,
  /** A foot so much farther back than the other is the first to kneel on. */
  behindOther: 0.08,
  /** A foot that comes through under her is lifted so high, and passes so far behind her hips. */
  clear: 0.03,
  trails: 0.15,
  /** A foot that steps over the other leg is lifted so high. */
  over: 0.18,
  /** How high her hip joints are when she sits on the floor. */
  seat: 0.13,
})

/** Radians. */
const LEAN = Object.freeze({
  /** Over one knee while the other one is lifted or set down: it would scrape over the floor. */
  aside: 0.22,
  /** Ahead, getting up over one foot. */
  onOneKnee: 0.14,
  /** Beside her heels her hips are so far round her knees, and her left shin to the other side. */
  hips: 0.6,
  shin: 0.45,
})

const { knees: LASTS } = PACES

/** Between which of those poses her feet are on their way: up from her knees, first one and then the other, */
const UP = Object.freeze([
  { from: 1.3, to: 2.95 },
  { from: 3.2, to: 3.9 },
] as const)
/** from one way of kneeling to another, */
const SHUFFLE = Object.freeze({ l: { from: 0, to: 0.5 }, r: { from: 0.5, to: 1 } })
/** and from her knees into a seat. */
const SEATED = Object.freeze({ l: { from: 0.4, to: 1.1 }, r: { from: 1.1, to: 2 } })
/** Until then her knees stay, on the way into a seat. */
const SETTLED = 0.4

/** A pose as the floor sees it. */
interface Pose {
  readonly frames: Frames
  readonly world: readonly Matrix4[]
  readonly knees: Sides<Vector3>
  readonly ankles: Sides<Vector3>
  readonly forward: Vector3
  /** The height of her hips bone. */
  readonly hips: number
  readonly on: Bearing
}

/** What she passes between two poses when she kneels in one of them, else null: straight, she would rise off both knees at once. */
export function stopsOnKnees(footing: Footing, from: Frames, to: Frames, blend: Blend): Stops | null {
  const [a, b] = [poseOf(footing, from), poseOf(footing, to)]
  if (a.on === 'knees') return offKnees(footing, a, b, blend)
  return b.on === 'knees' ? backwards(offKnees(footing, b, a, blend)) : null
}

/** What has her weight in a pose, by her joints alone. */
export const bearingIn = (footing: Footing, frames: Frames): Bearing => poseOf(footing, frames).on

function offKnees(footing: Footing, low: Pose, to: Pose, blend: Blend): Stops {
  if (to.on === 'knees') return onKnees(footing, low, to)
  return to.on === 'stance' ? overOneKnee(footing, low, to, blend) : besideHeels(footing, low, to, blend)
}

function backwards({ poses, lasts, steps, settle }: Stops): Stops {
  const back = ({ from, to, ...how }: Lifts[Side]) => ({
    ...how,
    from: lasts.length - to,
    to: lasts.length - from,
  })
  return {
    poses: poses.toReversed(),
    lasts: lasts.toReversed(),
    steps: { l: back(steps.l), r: back(steps.r) },
    settle: (frames, e) => settle(frames, 1 - e),
  }
}

function poseOf({ legs, natural, rig, unit }: Footing, frames: Frames): Pose {
  const world = worldOf(rig, frames)
  const knees = perSide((side) => positionOf(world[legs[side].shin[0]]))
  const ankles = perSide((side) => positionOf(world[legs[side].foot[0]]))
  const hips = world[rig.hips].elements[13]
  const forward = forwardOf(world, legs)
  const size = BODY.height * unit
  const on = bearingOn({
    hips: hips / natural.hip,
    seat: (hips - BODY.underHips * unit) / size,
    knees: perSide((side) => (knees[side].y - BODY.underKnee * unit) / size),
    feet: perSide((side) => (ankles[side].y - natural.ankle) / size),
  })
  return { frames, world, knees, ankles, forward, hips, on }
}

/** From one way of kneeling to another: her knees stay where they are. */
function onKnees(footing: Footing, a: Pose, b: Pose): Stops {
  const [from, to, place] = [middle(a.knees), middle(b.knees), new Vector3()]
  const keep = kneeKeeper(footing)
  return {
    poses: [],
    lasts: [Math.max(LASTS.shuffle, 2 * footing.stepsTime(a.frames, b.frames))],
    steps: SHUFFLE,
    settle: (frames, e) => keep(frames, place.lerpVectors(from, to, e), 1),
  }
}

/**
 * Moves poses so that a knee, or the middle between both, comes to a place, or part of the way there. Each pose is good
 * until the next one.
 */
function kneeKeeper(
  { rig, legs }: Footing,
  sides = SIDES,
): (frames: Frames, place: Vector3, share: number) => Frames {
  const scratch = new PoseScratch()
  const world: Matrix4[] = []
  const [knee, by] = [new Vector3(), new Vector3()]
  return (frames, place, share) => {
    worldOf(rig, frames, world)
    by.copy(place)
    for (const side of sides)
      by.addScaledVector(knee.setFromMatrixPosition(world[legs[side].shin[0]]), -1 / sides.length)
    by.multiplyScalar(share)
    scratch.begin()
    return frames.map((frame, i) => (rig.par[i] < 0 ? scratch.next().setMoved(frame, by) : frame))
  }
}

/** From her knees onto one of them, and up over the other foot. */
function overOneKnee(footing: Footing, low: Pose, high: Pose, blend: Blend): Stops {
  const { natural, unit } = footing
  const { forward, knees, world } = low
  // A foot in the air goes straight to where it kneels. Else the one with the shorter way back: her shins would cross.
  const up = (side: Side) => high.ankles[side].y - high.ankles[otherSide(side)].y > FOOTING.CONTACT * unit
  const back = (side: Side) => -high.ankles[side].dot(forward)
  const stays = up('l') || (!up('r') && back('l') > back('r') + BODY.behindOther * unit) ? 'l' : 'r'
  const steps = otherSide(stays)
  const sign = stays === 'r' ? 1 : -1

  const lying = perSide((side) => ({ ankle: low.ankles[side], knee: knees[side], like: world }))
  const hips = middle(knees).addScaledVector(forward, BODY.kneeling * unit)
  const wide = widthOf(footing, low) / 2
  const joint = hips.clone().addScaledVector(leftOf(forward), -sign * wide)
  const away = Math.hypot(joint.x - knees[stays].x, joint.z - knees[stays].z)
  hips.setY(knees[stays].y + Math.sqrt(natural.legs[stays][0] ** 2 - away ** 2))
  const leaning = hips.clone().setY(hips.y + wide * Math.sin(LEAN.aside))
  const onBoth: Placing = { hips: leaning, forward, aside: sign * LEAN.aside, ahead: 0, legs: lying }
  const foot = { ankle: high.ankles[steps], knee: null, like: high.world }
  const under = leaning
    .clone()
    .addScaledVector(leftOf(forward), sign * wide)
    .addScaledVector(forward, -BODY.trails * unit)
    .setY(foot.ankle.y + BODY.clear * unit)
  const through: Placing = { ...onBoth, legs: { ...lying, [steps]: { ...foot, ankle: under } } }
  const onOne: Placing = { hips, forward, aside: 0, ahead: LEAN.onOneKnee, legs: { ...lying, [steps]: foot } }
  const lasts = [
    LASTS.up + LASTS.rise * Math.max(0, hips.y - low.hips),
    LASTS.through,
    LASTS.onOneKnee,
    LASTS.stand,
  ]
  const duration = lasts.reduce((sum, ms) => sum + ms)
  const upright = lasts[0] / duration
  const keep = kneeKeeper(footing, [stays])
  return {
    poses: [
      putOnLegs(footing, blend(low.frames, high.frames, 0.3), onBoth),
      putOnLegs(footing, blend(low.frames, high.frames, 0.45), through),
      putOnLegs(footing, blend(low.frames, high.frames, 0.6), onOne),
    ],
    lasts,
    steps: { l: UP[stays === 'l' ? 1 : 0], r: UP[stays === 'l' ? 0 : 1] },
    settle: (frames, e) =>
      keep(frames, knees[stays], 1 - smoothstep((e - upright) / (LASTS.through / duration))),
  }
}

/** From her knees onto the floor beside her heels, and from there into a seat. */
function besideHeels(footing: Footing, low: Pose, seat: Pose, blend: Blend): Stops {
  const { natural, unit } = footing
  const { forward, knees, ankles, world } = low
  const left = leftOf(forward)
  /** So far behind and beside a knee. */
  const from = (knee: Vector3, far: number, angle: number, y: number) =>
    knee
      .clone()
      .addScaledVector(forward, -far * Math.cos(angle))
      .addScaledVector(left, far * Math.sin(angle))
      .setY(y)
  const height = BODY.seat * unit
  const thigh = Math.sqrt(natural.legs.r[0] ** 2 - (height - knees.r.y) ** 2)
  const folded = perSide((side) => {
    const [knee, { x, y, z }] = [knees[side], ankles[side]]
    const shin = Math.hypot(x - knee.x, z - knee.z)
    return { ankle: from(knee, shin, side === 'l' ? LEAN.shin : 0, y), knee, like: world }
  })
  const hips = from(knees.r, thigh, -LEAN.hips, height).addScaledVector(left, widthOf(footing, low) / 2)
  const [keep, place] = [kneeKeeper(footing), middle(knees)]
  const beside: Placing = { hips, forward, aside: LEAN.aside, ahead: 0, legs: folded }
  return {
    poses: [putOnLegs(footing, blend(low.frames, seat.frames, 0.5), beside)],
    lasts: [LASTS.aside, LASTS.seat],
    // Her right foot goes over the other shin.
    steps: { ...SEATED, r: { ...SEATED.r, lift: BODY.over * unit } },
    settle: (frames, e) => keep(frames, place, 1 - smoothstep((e - SETTLED) / (1 - SETTLED))),
  }
}

/** Between her hip joints. */
const widthOf = ({ legs }: Footing, { world }: Pose): number =>
  positionOf(world[legs.l.thigh[0]]).distanceTo(positionOf(world[legs.r.thigh[0]]))

const middle = ({ l, r }: Sides<Vector3>): Vector3 => l.clone().add(r).multiplyScalar(0.5)
