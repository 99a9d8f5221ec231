import { Vector3 } from 'three'
import type { Bearing } from '../../skeleton/bearing'
import { unit } from '../../skeleton/easing'
import { otherSide, perSide, SIDES, type Side } from '../../skeleton/sides'
import { DEG, type JointAngles, lerpAngles } from '../body/joint-angles'
import { decompose3 } from '../body/joint-turns'
import { hasLanded } from '../solve/bearing'
import type { PosedBody } from '../solve/posed-body'
import { standFoot } from './free-foot'
import { holdNow } from './hand-hold'
import {
  ARMS,
  onBothFeet,
  overLegs,
  PASSING,
  type PassingPose,
  type PassingTrunk,
  passing,
} from './passing-poses'
import { ankle, backwards, end, placed, type Stop, standsClose } from './way-stops'

/**
 * How far apart her feet are in both strides that she gets down on a knee from, and how far it is from that knee to her
 * toes (heights of the body).
 */
const STRIDE = Object.freeze({ short: 0.3, long: 0.55, shin: 0.3, rounds: 3 })

/** The ball of a foot is under her hips when it is no farther aside of them (heights of the body). */
const UNDER = 0.15

/** How she holds herself on one knee before she leans on a hand: farther forward she would fall onto it. */
const STRAIGHT: PassingTrunk = { ...PASSING.oneKnee, lean: 0, bend: 10 }

/** Her left foot comes through under her when she gets off one of her knees, and goes back there. */
export const OFF_BOTH_KNEES = [PASSING.kneeling, PASSING.drawnUnder, PASSING.through]
export const ONTO_BOTH_KNEES = OFF_BOTH_KNEES.toReversed()

/** Between one knee and both. */
export function overKnees(
  posed: PosedBody,
  from: JointAngles,
  to: JointAngles,
  poses: readonly PassingPose[],
): Stop[] {
  const stops: Stop[] = [{ angles: from, bears: 'knee' }]
  for (const pose of ahead(posed, from, poses)) {
    const before = stops[stops.length - 1].angles
    stops.push({ angles: placed(posed, passing(pose, from.body.turn), before, 'knee'), bears: 'knee' })
  }
  return [...stops, end(to)]
}

/** From a chair or a squat onto a knee, or both: one foot stays, and the other one goes back unless it is there. */
export function ontoKnees(posed: PosedBody, from: JointAngles, to: JointAngles, on: Bearing): Stop[] {
  const kneeling = on === 'knees' ? overOneKnee(posed, to) : to
  const down = on === 'knees' ? overKnees(posed, kneeling, to, ONTO_BOTH_KNEES) : [end(to)]
  if (!standsClose(posed, from)) return [{ angles: from, bears: 'feet' }, ...down]
  const leaning = placed(posed, passing(PASSING.leaning, from.body.turn), from, 'feet')
  const back = backwards([{ angles: kneeling, bears: 'feet' }, ...upToStride(posed, kneeling)]).slice(0, -1)
  return [{ angles: from, bears: 'feet' }, end(leaning), ...back, ...down]
}

/** Whether she sits on her heels with her toes bent under her: she only has to lean forward to be on her feet. */
export function sitsOnToes(posed: PosedBody, angles: JointAngles): boolean {
  posed.set(angles)
  const { U, height } = posed.volumes.body
  const hips = posed.capsule('pelvis').a
  const isUnder = (side: Side) =>
    posed.capsule(`foot.${side}`).b.clone().sub(hips).projectOnPlane(U).length() < UNDER * height
  return SIDES.every((side) => angles[side].ankle.dorsi > 0 && isUnder(side))
}

/** Has her stand with the balls of her feet there where they are in the pose before. In place. */
export function keepFeet(posed: PosedBody, angles: JointAngles, before: JointAngles): void {
  const ball = (side: Side) => posed.capsule(`foot.${side}`).b.clone()
  posed.set(before)
  const were = perSide(ball)
  for (const side of SIDES) {
    const at = ankle(posed, angles, side)
    const off = were[side].sub(ball(side)).projectOnPlane(posed.volumes.body.U)
    standFoot(posed, angles, side, at.add(off))
  }
}

/** On her right knee, where she kneels on both. */
export const overOneKnee = (posed: PosedBody, low: JointAngles): JointAngles =>
  placed(posed, passing(PASSING.oneKnee, low.body.turn), low, 'knee')

/** The foot that she gets off her knees over, and where its ankle is then. */
export function frontFoot(posed: PosedBody, low: JointAngles, on: Bearing): { side: Side; at: Vector3 } {
  const oneKnee = on === 'knees' ? overOneKnee(posed, low) : low
  posed.set(oneKnee)
  const side = kneeUp(posed)
  return { side, at: ankle(posed, oneKnee, side) }
}

/** The side on which her foot is before her, as she is on the other knee now. */
const kneeUp = (posed: PosedBody): Side => (posed.kneeHeight('l') > posed.kneeHeight('r') ? 'l' : 'r')

/** Where she first stands up from one knee. */
export const standingUp = (posed: PosedBody, kneeling: JointAngles, next: JointAngles): JointAngles =>
  overFrontFoot(posed, kneeling, onBothFeet(kneeling.body.turn, next, ARMS.stands))

/** From one knee to that. Off a hand on the floor she straightens up on the knee first. */
export function upToStride(posed: PosedBody, kneeling: JointAngles): Stop[] {
  if (!leansOnHand(posed, kneeling)) return [end(stride(posed, kneeling))]
  const straight = straightened(posed, kneeling)
  return [{ angles: straight, bears: 'feet' }, end(stride(posed, straight))]
}

/** On both feet where they are as she kneels on one knee. */
function stride(posed: PosedBody, kneeling: JointAngles): JointAngles {
  const { body } = posed.volumes
  const { turn } = kneeling.body
  const places = perSide((side) => ankle(posed, kneeling, side))
  const behind = otherSide(kneeUp(posed))
  const far = places.l.distanceTo(places.r) / body.height
  const share = unit((far - STRIDE.short) / (STRIDE.long - STRIDE.short))
  const onLeft = lerpAngles(passing(PASSING.stride, turn), passing(PASSING.longStride, turn), share)
  const angles = behind === 'r' ? onLeft : { ...onLeft, l: onLeft.r, r: onLeft.l }
  let placed = overFrontFoot(posed, kneeling, angles)
  for (let i = 0; i < STRIDE.rounds; i++) {
    const off = places[behind].clone().sub(ankle(posed, placed, behind))
    const at = (joint: string) => posed.height(posed.pose.at.get(`${joint}.${behind}`)!)
    const [leg, shin] = [(at('thigh') - body.floor) * DEG, body.height * STRIDE.shin * DEG]
    const [left, right] = SIDES.map((side) => posed.lowestOf(posed.capsule(`foot.${side}`)))
    const { hip, knee } = angles[behind]
    hip.abd += ((behind === 'l' ? 1 : -1) * off.dot(body.turned(posed.pose, 'pelvis', body.L, aside))) / leg
    hip.flex += off.dot(body.turned(posed.pose, 'pelvis', body.F, aside)) / leg
    knee.flex -= (behind === 'l' ? left - right : right - left) / shin
    placed = overFrontFoot(posed, kneeling, angles)
  }
  return placed
}

/** Her trunk upright over the legs that she kneels on. */
function straightened(posed: PosedBody, kneeling: JointAngles): JointAngles {
  const { body } = posed.volumes
  const turnOf = (name: string) => posed.pose.P.get(name)!.clone()
  posed.set(kneeling)
  const thighs = perSide((side) => turnOf(`thigh.${side}`))
  // One hip stays as much higher than the other, or the foot before her would come off the floor.
  const tilt = -Math.asin(posed.height(body.turned(posed.pose, 'pelvis', body.L, aside))) / DEG
  const angles = overLegs({ ...STRAIGHT, tilt }, kneeling, kneeling.body.turn)
  posed.set(angles)
  const hips = turnOf('pelvis').invert()
  for (const side of SIDES) {
    const joint = thighs[side].premultiply(hips)
    const [flex, abd, rot] = decompose3(joint, body.byName.get(`thigh.${side}`)!.axes).map(
      (angle) => angle / DEG,
    )
    angles[side].hip = { flex, abd, rot }
  }
  return overFrontFoot(posed, kneeling, angles)
}

/** Whether she has a hand on the floor. */
function leansOnHand(posed: PosedBody, angles: JointAngles): boolean {
  posed.set(angles)
  return SIDES.some((side) => holdNow(posed, side))
}

/** A pose over the foot before her as she kneels on the other knee: it bears her there and back, so it stays in its place. */
function overFrontFoot(posed: PosedBody, kneeling: JointAngles, pose: JointAngles): JointAngles {
  const { U, floor } = posed.volumes.body
  posed.set(kneeling)
  const { a, b } = posed.capsule(`foot.${kneeUp(posed)}`)
  const place = b.clone()
  const ahead = b.clone().sub(a).projectOnPlane(U)
  posed.set(pose)
  const now = b.clone().sub(a).projectOnPlane(U)
  const further = Math.atan2(now.clone().cross(ahead).dot(U), now.dot(ahead)) / DEG
  const turned = { ...pose, body: { ...pose.body, turn: pose.body.turn + further } }
  posed.set(turned)
  const off = place.sub(b)
  off.addScaledVector(U, floor - posed.lowestBearing('legs') - off.dot(U))
  return { ...turned, root: off.add(new Vector3(...turned.root)).toArray() }
}

/** What she still passes of these poses. Called back with that foot in the air, she goes on from there. */
export function ahead(
  posed: PosedBody,
  angles: JointAngles,
  poses: readonly PassingPose[],
): readonly PassingPose[] {
  if (!holdsFootUp(posed, angles)) return poses
  const { hip, knee } = angles.l
  const off = poses.map(({ l }) => Math.hypot(l[0] - hip.flex, l[1] - knee.flex))
  return poses.slice(Math.min(off.indexOf(Math.min(...off)) + 1, poses.length - 1))
}

/** Whether her left foot, which comes through under her, is in the air. */
export function holdsFootUp(posed: PosedBody, angles: JointAngles): boolean {
  posed.set(angles)
  return !hasLanded(posed, 'l')
}

const aside = new Vector3()
