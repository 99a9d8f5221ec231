import { Vector3 } from 'three'
import { SIDES } from '../../skeleton/sides'
import type { BodyCapsule } from '../body/body-capsules'
import { type BodyKinematics, blankKinematics, carried, fk, turned } from '../body/body-kinematics'
import type { JointAngles } from '../body/joint-angles'
import { type BodyVolumes, lowest } from '../body/pose-collide'
import { segmentDistance } from '../body/segment-distance'
import { BENDS, LOOKED_AT } from './bent-way'
import { isAside } from './on-her-seat'
import type { Route } from './route'

/** What lies in something in a pose at a place of a way, or is off the floor that it belongs on. Depths in metres. */
export interface Depths {
  readonly whole: number
  /** The limbs that take part in it. */
  readonly limbs: readonly number[]
  /** What one limb has to do with, once it alone has moved a little to where a pose has it. */
  readonly depthOf: (limb: number, angles: JointAngles) => number
}

export type DepthsAt = (angles: JointAngles, place: number) => Depths

/** Metres. */
const ROOM = Object.freeze({
  /** Parts of her give each other this much, but for near the ends, where they may have to touch. */
  between: 0.006,
  /** And so much more an arm gives a leg that may step: it isn't quite where the way has it. */
  stepping: 0.04,
  /** The same on her way to the floor or up from it, on which she steps further. */
  steppingDown: 0.07,
  /** And so much more one leg gives the other while she sits: each is lifted over the floor then. */
  lifting: 0.03,
  /** So much deeper than other parts her thighs may press into her belly: kept out of it, they would open her skirt. */
  folded: 0.014,
  /** Hands that each pose has on their own sides stay so far apart on the way: they would cross before her face. */
  hands: 0.12,
  /** A small bend brings no parts together that are farther apart. */
  near: 0.06,
  /** So far a thigh or an arm that lies on the floor may sink in. Shins and shoes are hard. */
  sunk: 0.005,
  /** So much higher than at either end she lifts a foot while she sits. */
  lifted: 0.12,
})

/** How her face is seen. */
const SIGHT = Object.freeze({
  /** Where the viewer is: so far before her stage's middle and so high (heights of the body). */
  ahead: 3,
  high: 0.5,
  /** So far from the middle of her head a hand may hide it (metres). */
  reach: 0.8,
  /** Turned further aside it isn't seen (the cosine of the angle). */
  aside: 0.2,
})

/** Less is left alone (metres). */
const SLIGHT = 0.001

/** How many places it takes from either end until her parts have their whole room. */
const LEAVING = 3

/** So many places a hand takes to leave her face, where a pose has it there. */
const UNCOVERING = 10

/** What may go through the floor when she sits on it. */
const OUTER = /^(thigh|shin|foot|forearm|hand)/
const HARD = /^(shin|foot)/
const FEET = /^foot/
const THIGHS = /^thigh/
const LEGS = /^(thigh|shin|foot)/
const TRUNK = /^(pelvis|spine|head)/
const HANDS = /^hand/

/** Her limbs by their places among the bends: her left arm and leg, and her right ones. */
const LIMBS = [0, 1, 2, 3]
export const LIMB_BENDS = BENDS / LIMBS.length

function limbNamed(segment: string): number | null {
  const side = ['.l', '.r'].indexOf(segment.slice(-2))
  return side < 0 ? null : 2 * side + Number(!/clavicle|arm|hand/i.test(segment))
}

/** Measures poses on a way. What lies in each other at either end may do so all along. */
export function depthsOn(volumes: BodyVolumes, route: Route): DepthsAt {
  const her = bodyOn(volumes, route)
  const { pose, posed, limbOf, isFreeArmOnLeg } = her
  const { body, pairs, capsules } = volumes
  const betweenAt = depthsBetween(her)
  const floorAt = floorUnder(her)
  const all = pairs.map((_, k) => k)
  const parts = LIMBS.map((limb) => ({
    segments: body.segments.filter(({ name }) => limbNamed(name) === limb),
    capsules: capsules.flatMap((_, i) => (limbOf[i] === limb ? i : [])),
  }))

  return (angles, place) => {
    const over = betweenAt(place)
    const { lying, height, off } = floorAt(place)
    const depthAmong = (some: readonly number[]) => {
      let depth = 0
      for (const k of some) depth += Math.max(0, over(k))
      const ground = height()
      if (ground !== null) for (const i of lying) depth += off(i, ground)
      return depth
    }
    volumes.pose(body.fk(angles, pose), posed)
    const whole = depthAmong(all)
    if (whole < SLIGHT) return { whole: 0, limbs: [], depthOf: () => 0 }
    const ground = height()
    const near = all.filter((k) => over(k) > -ROOM.near)
    const touching = near.filter((k) => over(k) > 0).flatMap((k) => [pairs[k].i, pairs[k].j])
    const misplaced = ground === null ? [] : lying.filter((i) => off(i, ground) > 0)
    const taking = new Set([...touching, ...misplaced].map((i) => limbOf[i]))
    // Only to a hand on the floor does a leg give way: her knees would part for one that passes over them.
    const nearTo = LIMBS.map((limb) =>
      near.filter((k) => {
        const takesPart = limbOf[pairs[k].i] === limb || limbOf[pairs[k].j] === limb
        return takesPart && (limb % 2 === 0 || !isFreeArmOnLeg(k, place))
      }),
    )
    return {
      whole,
      limbs: LIMBS.filter((limb) => taking.has(limb)),
      depthOf(limb, next) {
        volumes.pose(fk(parts[limb].segments, next, pose), posed, parts[limb].capsules)
        return depthAmong(nearTo[limb])
      },
    }
  }
}

type BodyOnWay = ReturnType<typeof bodyOn>

/** Her body on a way, with what tells its limbs apart. Its capsules and their pairs go by their places in `volumes`. */
function bodyOn(volumes: BodyVolumes, route: Route) {
  const { body, pairs, capsules } = volumes
  const poses = route.stations.map(({ angles }) => body.fk(angles))
  const limbOf = capsules.map(({ seg }) => limbNamed(seg))
  const isArm = (i: number) => limbOf[i] !== null && limbOf[i] % 2 === 0
  const leans = (i: number, place: number) =>
    isArm(i) && route.leans(place / LOOKED_AT, SIDES[limbOf[i]! / 2]) > 0
  const isArmOnLeg = pairs.map(
    ({ i, j }) => limbOf[i] !== null && limbOf[j] !== null && isArm(i) !== isArm(j),
  )
  /** A hand on the floor has its place there. */
  const isFreeArmOnLeg = (k: number, place: number) =>
    isArmOnLeg[k] && !leans(isArm(pairs[k].i) ? pairs[k].i : pairs[k].j, place)
  const passed = poses.map((pose) => volumes.pose(pose))
  /** The pose that is measured, renewed in place. */
  const pose = blankKinematics(body.segments)
  const posed = volumes.pose(pose)
  return { volumes, route, poses, passed, pose, posed, limbOf, isArm, leans, isFreeArmOnLeg }
}

/** For a place, how much nearer the two of a pair are than they may be there (metres); less than 0 with room to spare. */
function depthsBetween(her: BodyOnWay): (place: number) => (pair: number) => number {
  const { volumes, route, poses, passed, pose, posed, limbOf, isArm, isFreeArmOnLeg } = her
  const { pairs, capsules } = volumes
  const ends = [passed[0], passed[passed.length - 1]]
  const stepping = route.stations.length > 2 ? ROOM.steppingDown : ROOM.stepping
  // Between her knees and her seat she has a foot under her, and on her side one leg lies on the other.
  const low = route.stations.some(({ bears, angles }) => bears === 'thighs' || isAside(angles))
  const lifting = low ? 0 : ROOM.lifting
  // In a squat on her way she folds up too.
  const usual = pairs.map((pair) => {
    const folds = TRUNK.test(capsules[pair.i].seg) && THIGHS.test(capsules[pair.j].seg)
    return Math.max(
      volumes.softness(pair) + (folds ? ROOM.folded : 0),
      ...(isArm(pair.i) || isArm(pair.j) ? ends : passed).map((one) => volumes.overlap(one, pair)),
    )
  })
  const betweenHands = sidewaysBetweenHands(capsules)
  const handsApart = Math.min(ROOM.hands, ...ends.map(betweenHands))
  const hands = pairs.findIndex(({ i, j }) => [i, j].every((k) => HANDS.test(capsules[k].seg)))
  const beforeFace = handBeforeFace(volumes)
  const covering = (since: number) => Math.max(0, 1 - since / UNCOVERING)
  /** By pair, where it is her head and a hand: how far that may be before her face, place by place. */
  const hides = pairs.map(({ i, j }) => {
    if (capsules[i].seg !== 'head' || !HANDS.test(capsules[j].seg)) return null
    const [from, to] = [0, poses.length - 1].map((end) => beforeFace(poses[end], passed[end][j]))
    return Array.from({ length: LOOKED_AT + 1 }, (_, place) =>
      Math.max(0, from * covering(place), to * covering(LOOKED_AT - place)),
    )
  })
  const isLegOnLeg = pairs.map(({ i, j }) => [i, j].every((k) => limbOf[k] !== null && !isArm(k)))

  return (place) => {
    const left = Math.min(1, Math.min(place, LOOKED_AT - place) / LEAVING)
    const room = ROOM.between * left
    const steps = route.share(place / LOOKED_AT, null) + route.share(place / LOOKED_AT, 'feet')
    const roomOnLegs = room + stepping * left * steps
    const roomOfLegs = room + lifting * left * route.share(place / LOOKED_AT, 'seat')
    return (k) => {
      const deep =
        volumes.overlap(posed, pairs[k]) -
        usual[k] +
        (isLegOnLeg[k] ? roomOfLegs : steps && isFreeArmOnLeg(k, place) ? roomOnLegs : room)
      const may = hides[k]
      if (may) return Math.max(deep, beforeFace(pose, posed[pairs[k].j]) - may[place])
      return k === hands && handsApart > 0 ? Math.max(deep, left * handsApart - betweenHands(posed)) : deep
    }
  }
}

/** The floor at a place of a way while she isn't on her feet, and what lies on it. */
function floorUnder({ volumes, route, passed, posed, leans }: BodyOnWay) {
  const { body, capsules } = volumes
  const [outer, feet, thighs, legs, trunk] = [OUTER, FEET, THIGHS, LEGS, TRUNK].map((names) =>
    capsules.flatMap(({ seg }, i) => (names.test(seg) ? i : [])),
  )
  const ends = [passed[0], passed[passed.length - 1]]
  const highest = capsules.map(
    (_, i) => ROOM.lifted + Math.max(...ends.map((one) => lowest(one[i], body.U) - body.floor)),
  )
  // A hand that leans on the floor gets there by itself. Bent out of it here, her arm would stick out long after.
  const lying = Array.from({ length: LOOKED_AT + 1 }, (_, place) => outer.filter((i) => !leans(i, place)))
  const sunk = capsules.map(({ seg }) => (HARD.test(seg) ? 0 : ROOM.sunk))
  const heightOf = (i: number) => lowest(posed[i], body.U)

  return (place: number) => {
    const onSeat = route.share(place / LOOKED_AT, 'seat')
    const onThighs = route.share(place / LOOKED_AT, 'thighs')
    const onKnee = route.share(place / LOOKED_AT, 'knee')
    return {
      lying: lying[place],
      /** Where it is under her in the pose that is measured, or null while her feet bear her. */
      height() {
        if (!onSeat && !onThighs) return null
        const [seat, thigh, leg] = [trunk, thighs, legs].map((parts) => Math.min(...parts.map(heightOf)))
        const under = onSeat * seat + onThighs * Math.min(seat, thigh) + onKnee * leg
        return under / (onSeat + onThighs + onKnee)
      },
      /** How far a capsule is off its place on it (metres). */
      off(i: number, ground: number) {
        const over = heightOf(i) - ground
        const lifted = feet.includes(i) ? over - highest[i] : 0
        return (onSeat + onThighs) * Math.max(0, -over - sunk[i], lifted)
      },
    }
  }
}

/** Tells how far apart her hands are from side to side in a pose (metres); less than 0 where they cross. */
function sidewaysBetweenHands(capsules: readonly BodyCapsule[]): (posed: readonly BodyCapsule[]) => number {
  const names = ['hand.l', 'hand.r', 'upperArm.l', 'upperArm.r']
  const places = names.map((name) => capsules.findIndex(({ seg }) => seg === name))
  return (posed) => {
    const [l, r, left, right] = places.map((i) => posed[i])
    aside.subVectors(left.a, right.a).normalize()
    return Math.min(l.a.dot(aside), l.b.dot(aside)) - Math.max(r.a.dot(aside), r.b.dot(aside))
  }
}

const aside = new Vector3()

/**
 * Tells how far a hand hides her face from the viewer in a pose (metres); less than 0 beside it, and where she looks
 * away.
 */
function handBeforeFace({
  body,
  capsules,
}: BodyVolumes): (pose: BodyKinematics, hand: BodyCapsule) => number {
  const segment = body.byName.get('head')!
  const { a, b, r } = capsules.find(({ seg }) => seg === segment.name)!
  const middle = a.clone().lerp(b, 0.5)
  const viewer = body.F.clone()
    .multiplyScalar(SIGHT.ahead * body.height)
    .addScaledVector(body.U, body.floor + SIGHT.high * body.height)
  return (pose, hand) => {
    if (turned(pose, segment, body.F, face).dot(body.F) < SIGHT.aside) return -r
    carried(pose, segment, middle, near)
    far.subVectors(viewer, near).setLength(SIGHT.reach).add(near)
    return r + hand.r - segmentDistance(near, far, hand.a, hand.b).d
  }
}

const face = new Vector3()
const near = new Vector3()
const far = new Vector3()
