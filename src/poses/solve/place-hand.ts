import { MathUtils, Matrix4, Quaternion, Vector3 } from 'three'
import type { PoseSkeleton } from '../../skeleton/pose-skeleton'
import { otherSide, outwards, type Side } from '../../skeleton/sides'
import { type BodySurface, fingerProbes } from '../body/body-surface'
import { armOf, reach } from '../body/reach'
import { type EditablePose, type HandContact, squarePart, TurnedPose } from '../body/turned-pose'
import {
  BODY_SPOTS,
  type BodyPlace,
  FINGERTIP_SPOTS,
  FOLDED_ARMS,
  TRUNK_SPOTS,
  type TrunkPlace,
} from './hand-places'

/** Metres. */
const HAND = Object.freeze({
  /** From the wrist to the middle knuckle, where a rig has none. */
  palm: 0.08,
  /** How thick a palm and a wrist are that lie on her. */
  pad: 0.014,
  tip: 0.01,
  heel: 0.022,
  /** The same for a fingertip that touches her, with the air that stays before it. */
  fingertip: 0.01,
})

interface LaidHand {
  readonly palm: Vector3
  readonly wrist: Vector3
  /** Which way the fingers lie. */
  readonly along: Vector3
  /** Out of her body. */
  readonly normal: Vector3
  /** Which way the elbow goes. */
  readonly pole: Vector3
}

/** Lays a hand on a named place of her body, palm to it. An unknown place changes nothing. */
export function placeHandOnBody(
  skeleton: PoseSkeleton,
  pose: EditablePose,
  side: Side,
  name: string,
  surface: BodySurface | null = null,
): EditablePose {
  const k = outwards(side)
  if (name === FOLDED_ARMS) {
    // The right forearm lies over the left one.
    const place = { u: -0.5 * k, v: side === 'l' ? 0.5 : 0.62, fingers: [-k, 0.1] as const }
    const elbow = new Vector3(0.35 * k, -1, 0.1)
    const folded = placeHandOnTrunk(skeleton, pose, side, place, surface, elbow)
    return folded === pose ? pose : resting(folded, side, { on: FOLDED_ARMS })
  }
  const trunk = TRUNK_SPOTS.get(name)
  if (trunk) {
    const { u, v, fingers } = trunk
    const place: TrunkPlace = { u: u * k, v, fingers: [fingers[0] * k, fingers[1]] }
    return placeHandOnTrunk(skeleton, pose, side, place, surface)
  }
  const spot = BODY_SPOTS.get(name)
  const turned = new TurnedPose(skeleton, pose)
  const laid = spot && layOnSegment(turned, side, spot, surface)
  return laid ? resting(put(turned, side, laid), side, { on: name }) : pose
}

/** Lays a hand on her trunk, at a place told for this very hand. */
export function placeHandOnTrunk(
  skeleton: PoseSkeleton,
  pose: EditablePose,
  side: Side,
  { u, v: height, fingers }: TrunkPlace,
  surface: BodySurface | null = null,
  elbow: Vector3 | null = null,
): EditablePose {
  const v = MathUtils.clamp(height, -0.1, 1.05)
  const turned = new TurnedPose(skeleton, pose)
  const laid = layOnTrunk(turned, side, { u, v, fingers }, surface, elbow)
  return laid ? resting(put(turned, side, laid), side, { on: 'trunk', u, v, fingers }) : pose
}

const resting = (pose: EditablePose, side: Side, contact: HandContact): EditablePose => ({
  ...pose,
  contacts: { ...pose.contacts, [side]: contact },
})

function layOnTrunk(
  turned: TurnedPose,
  side: Side,
  { u, v, fingers }: TrunkPlace,
  surface: BodySurface | null,
  elbow: Vector3 | null,
): LaidHand | null {
  const { skeleton } = turned
  if (!turned.segment(`hand.${side}`).across) return null
  const up = MathUtils.clamp(v, 0, 1)
  const torso = new Quaternion().slerpQuaternions(turned.turn('pelvis'), turned.turn('spine5'), up)
  const axes = [skeleton.left, skeleton.up, skeleton.forward].map((axis) =>
    axis.clone().applyQuaternion(torso),
  )
  const inTorso = (...parts: number[]) =>
    parts.reduce((sum, part, i) => sum.addScaledVector(axes[i], part), new Vector3())
  const middle = (kind: string) =>
    turned
      .joint(`${kind}.l`)
      .clone()
      .lerp(turned.joint(`${kind}.r`), 0.5)
  const half = (kind: string) =>
    turned.segment(`${kind}.l`).pivot.distanceTo(turned.segment(`${kind}.r`).pivot) / 2
  const [hips, shoulders] = [half('thigh'), half('upperArm')]
  // At any height she is as good as round.
  const radius = MathUtils.lerp(1.35 * hips, 0.98 * shoulders, up)
  const centre = middle('thigh').lerp(middle('upperArm'), v)
  const across = MathUtils.clamp((u * MathUtils.lerp(hips, shoulders, up)) / radius, -0.97, 0.97)
  const normal = inTorso(across, 0, Math.sqrt(1 - across * across)).normalize()
  const along = squarePart(inTorso(...fingers), normal)
  if (along.length() < 1e-3) return null
  along.normalize()
  const k = outwards(side)
  const pole = elbow
    ? inTorso(...elbow.toArray())
    : turned.along(`upperArm.${side}`).add(inTorso(0.6 * k, 0, -0.25))
  const length = palmLength(skeleton, side)
  const palm = centre.addScaledVector(normal, 0.9 * radius)
  const wrist = palm
    .clone()
    .addScaledVector(along, -0.75 * length)
    .addScaledVector(normal, 0.012)
  const rough = { palm, wrist, along, normal, pole }
  return surface ? touching(turned, side, surface, rough, length) : rough
}

/** The hand brought onto her real skin and clothes: palm, fingertips and wrist each touch them. */
function touching(
  { solved }: TurnedPose,
  side: Side,
  surface: BodySurface,
  rough: LaidHand,
  length: number,
): LaidHand {
  const { normal, along } = rough
  const own = new Set([`upperArm.${side}`, `forearm.${side}`])
  const inward = normal.clone().negate()
  const touch = (point: Vector3, pad: number) =>
    surface.land(solved, point.clone().addScaledVector(normal, 0.4), inward, own, { pad, reach: 0.5 })
  const palm = touch(rough.palm, HAND.pad)
  if (!palm) return rough
  const [ahead, behind] = [1.6 * length, -0.75 * length].map((by) => palm.clone().addScaledVector(along, by))
  const wrist = touch(behind, HAND.heel) ?? behind
  const line = (touch(ahead, HAND.tip) ?? ahead).clone().sub(wrist)
  if (line.length() <= 1e-3) return { ...rough, palm, wrist }
  const laid = line.normalize()
  return { ...rough, palm, wrist, along: laid, normal: squarePart(normal, laid).normalize() }
}

/** Puts the tip of her stretched index finger on a named place of her head. An unknown place changes nothing. */
export function touchWithFinger(
  skeleton: PoseSkeleton,
  pose: EditablePose,
  side: Side,
  name: string,
  surface: BodySurface | null = null,
): EditablePose {
  const spot = FINGERTIP_SPOTS.get(name)
  const turned = new TurnedPose(skeleton, pose)
  const found = spot && findSpot(turned, side, spot, surface, HAND.fingertip)
  const tip = stretchedIndex(skeleton, side)
  if (!found || !tip) return pose
  const turn = palmRotation(turned, side, found.fingers, found.normal)
  const wrist = found.at.sub(tip.applyQuaternion(turn))
  // From a raised elbow her wrist wouldn't bend so far.
  const low = skeleton.left
    .clone()
    .multiplyScalar(0.5 * outwards(side))
    .sub(skeleton.up)
  reach(turned, side, armOf(side), wrist, turned.direction('spine5', low))
  turned.set(`hand.${side}`, turn)
  return resting(turned.done(), side, { on: name, by: 'finger' })
}

/** From the wrist to the tip of an index finger that is stretched: at rest it may be bent. Null without one. */
function stretchedIndex(skeleton: PoseSkeleton, side: Side): Vector3 | null {
  const joints = fingerProbes(skeleton, side).flatMap(({ name, from }) => (/^index/.test(name) ? [from] : []))
  if (joints.length < 2) return null
  const length = joints.slice(1).reduce((sum, joint, i) => sum + joint.distanceTo(joints[i]), 0)
  return joints[0].clone().addScaledVector(skeleton.byName.get(`hand.${side}`)!.fingers!, length)
}

function layOnSegment(
  turned: TurnedPose,
  side: Side,
  spot: BodyPlace,
  surface: BodySurface | null,
): LaidHand | null {
  const found = findSpot(turned, side, spot, surface, HAND.pad)
  if (!found) return null
  const { at: palm, normal, fingers } = found
  const along = squarePart(fingers, normal)
  if (along.length() < 1e-3) return null
  along.normalize()
  const wrist = palm
    .clone()
    .addScaledVector(along, -0.75 * palmLength(turned.skeleton, side))
    .addScaledVector(normal, 0.01)
  return { palm, wrist, along, normal, pole: elbowOut(turned, side) }
}

/** An elbow beside her and a little down. */
const elbowOut = (turned: TurnedPose, side: Side): Vector3 =>
  turned
    .along(`upperArm.${side}`)
    .addScaledVector(turned.skeleton.left, 0.6 * outwards(side))
    .addScaledVector(turned.skeleton.up, -0.3)

/** Where a ball of radius `pad` lies on a place of hers (metres), the way out of her there, and how fingers come to it. */
function findSpot(
  turned: TurnedPose,
  side: Side,
  spot: BodyPlace,
  surface: BodySurface | null,
  pad: number,
): { at: Vector3; normal: Vector3; fingers: Vector3 } | null {
  const { skeleton, solved } = turned
  const other = otherSide(side)
  const name = spot.segment.replace('same', side).replace('other', other)
  const segment = skeleton.byName.get(name)
  if (!segment || !turned.segment(`hand.${side}`).across) return null
  const k = outwards(side)
  // Places on the other arm are told for the right hand.
  const mirror = /^(upperArm|forearm)\.other$/.test(spot.segment) ? -k : k
  const turn = turned.turn(name)
  const direction = ([left, up, forward]: BodyPlace['from']) =>
    new Vector3()
      .addScaledVector(skeleton.left, left * mirror)
      .addScaledVector(skeleton.up, up)
      .addScaledVector(skeleton.forward, forward)
      .applyQuaternion(turn)
      .normalize()
  const next = segment.axis && skeleton.segments.find(({ parent }) => parent === segment)
  const length = segment.axis ? (next ? segment.pivot.distanceTo(next.pivot) : 0.25) : 0.2
  const line = (segment.axis ?? skeleton.up).clone().applyQuaternion(turn)
  const joint = turned.joint(name)
  // Rigs have the joints of chest, neck and head at different heights in her: her other arm tells where her shoulder
  // is, and her skin where her chin is.
  const skin = segment.axis ? null : surface?.heightOn(name, spot.along)
  const point =
    name === 'spine5'
      ? turned.joint(`upperArm.${other}`).clone()
      : joint.clone().addScaledVector(line, skin ?? spot.along * length)
  const normal = direction(spot.from)
  const own = new Set([`upperArm.${side}`, `forearm.${side}`])
  // From farther off it would come upon some other part of her first.
  const off = 3 * spot.reach
  const from = point.clone().addScaledVector(normal, off)
  const how = { pad, reach: off + 0.1 }
  const at =
    surface?.land(solved, from, normal.clone().negate(), own, how) ??
    point.clone().addScaledVector(normal, spot.reach)
  return { at, normal, fingers: direction(spot.fingers) }
}

function put(turned: TurnedPose, side: Side, { wrist, along, normal, pole }: LaidHand): EditablePose {
  reach(turned, side, armOf(side), wrist, pole)
  turned.set(`hand.${side}`, palmRotation(turned, side, along, normal))
  return turned.done()
}

/** The turn that lays the fingers along a direction, and the side that looks at her thigh at rest against `normal`. */
export function palmRotation(turned: TurnedPose, side: Side, along: Vector3, normal: Vector3): Quaternion {
  const { left } = turned.skeleton
  const { across, fingers, pivot } = turned.segment(`hand.${side}`)
  const own = across!.clone().cross(fingers!)
  const aside = Math.sign(pivot.clone().sub(turned.segment('pelvis').pivot).dot(left)) || -1
  const facing = normal.clone().multiplyScalar(own.dot(left) * -aside > 0 ? -1 : 1)
  const rest = handFrame(across!, fingers!)
  return handFrame(along.clone().cross(facing), along).multiply(rest.invert())
}

function palmLength(skeleton: PoseSkeleton, side: Side): number {
  const knuckle = skeleton.worldRest(`middle1.${side}`)
  return knuckle ? knuckle.distanceTo(skeleton.byName.get(`hand.${side}`)!.pivot) : HAND.palm
}

/** A hand's frame: its fingers exactly, and its knuckles only for which way it faces. */
function handFrame(across: Vector3, fingers: Vector3): Quaternion {
  const y = fingers.clone().normalize()
  const z = across.clone().cross(y).normalize()
  return new Quaternion().setFromRotationMatrix(new Matrix4().makeBasis(y.clone().cross(z), y, z))
}
