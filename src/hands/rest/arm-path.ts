import { CatmullRomCurve3, MathUtils, type Matrix4, type Quaternion, Vector3 } from 'three'
import type { BoneRecord, Frames } from '../../skeleton/frames'
import { PACES } from '../../skeleton/paces'
import { outwards } from '../../skeleton/sides'

import { PosedBones } from '../posed-bones'
import { solveLimb } from '../solve-limb'
import { assertClearance, type BoneTable, type HeadBall } from './body-clearance'
import { type ArmLimb, type ArmPlaces, armMoves, handTurnOf, limbsOf, placesOf, tableOf } from './lay-arm'

/** A way of both arms from one pose to another. */
export interface ArmPath {
  /** ms */
  readonly duration: number
  /** The pose at a part of the time, 0 to 1. Throws where it would hurt her. */
  readonly sample: (t: number) => Frames
}

/** So many places of the way are tried before the first one shows. */
const TRIED = 60
/** Joints that move less stay where the body has them; bones that differ by more are another arm. Metres. */
const SAME = Object.freeze({ place: 0.001, length: 0.015 })
/** The right arm sets off a little later, as a person's does. */
const LATER = 0.025
/** The arm of the figure that offsets are given for, metres. */
const REACH = 0.57
/** How far a shoulder lets an upper arm: from straight down, and backwards while it hangs (degrees); and across her (metres). */
const SHOULDER = Object.freeze({ elevation: 170.1, extension: 40, across: 0.08 })
/** How far hands and forearms keep off her head, metres. */
const OFF_HEAD = Object.freeze({ hand: 0.022, forearm: 0.027 })

/** One arm that moves. */
interface Mover {
  readonly limb: ArmLimb
  readonly scale: number
  readonly lengths: readonly [number, number]
  readonly start: ArmPlaces
  readonly startHand: Quaternion
  readonly endHand: Quaternion
  readonly wrist: CatmullRomCurve3
  readonly elbow: CatmullRomCurve3
  /** It goes round the back of her head. */
  readonly round: boolean
}

/**
 * Plans how her arms get from one pose to another while `body` moves the rest of her: in front of her and aside, and
 * over the ear to the back of her head. All of the way is tried first. Throws, in words for the user, when it isn't clear.
 */
export function planArmPath(
  bones: readonly BoneRecord[],
  from: Frames,
  target: Frames,
  body: (t: number) => Frames,
  head: HeadBall,
): ArmPath {
  const start = new PosedBones(bones).read(from)
  const end = new PosedBones(bones).read(target)
  const movers = limbsOf(start).flatMap((limb) => moverOf(limb, start, end, head) ?? [])
  assertClearance(tableOf(end), head)
  const posed = new PosedBones(bones)
  const table = tableOf(posed)
  const sample = (t: number): Frames => {
    if (t <= 0) return from
    if (t >= 1) return target
    const frames = [...body(t)]
    posed.read(frames)
    for (const mover of movers) moveArm(mover, start.matrices, posed.matrices, t, centreOf(table, head), head)
    assertClearance(table, head)
    for (const { limb } of movers) {
      for (const i of [...limb.upper, ...limb.fore, ...limb.end]) {
        frames[i] = posed.frameAt(i, posed.matrices[i])
      }
    }
    return frames
  }
  for (let i = 1; i < TRIED; i++) sample(i / TRIED)
  return { duration: PACES.arms[movers.some(({ round }) => round) ? 'round' : 'usual'], sample }
}

const centreOf = (table: BoneTable, { offset }: HeadBall): Vector3 | null => {
  const skull = table.get('head.x')
  return skull ? offset.clone().applyMatrix4(skull) : null
}

function moverOf(limb: ArmLimb, from: PosedBones, to: PosedBones, head: HeadBall): Mover | null {
  const start = placesOf(limb, from.matrices)
  const end = placesOf(limb, to.matrices)
  const heads = [from, to].map((posed) => centreOf(tableOf(posed), head))
  const joints = ['shoulder', 'elbow', 'wrist'] as const
  if (!heads[0] || !heads[1] || joints.every((joint) => start[joint].distanceTo(end[joint]) < SAME.place)) {
    return null
  }
  const lengths = lengthsOf(start)
  const change = lengthsOf(end).map((length, i) => Math.abs(length - lengths[i]))
  if (Math.max(...change) > SAME.length) {
    throw new Error('This stance changes arm length. Try a resting stance first.')
  }
  const reach = lengths[0] + lengths[1]
  const size = { out: outwards(limb.side), reach, scale: reach / REACH, radius: head.radius }
  const behind = [isBehind(start.wrist, heads[0], size), isBehind(end.wrist, heads[1], size)] as const
  const way = wayOf(start, end, heads as [Vector3, Vector3], behind, size)
  return {
    limb,
    scale: size.scale,
    lengths,
    start,
    startHand: handTurnOf(limb, from.matrices),
    endHand: handTurnOf(limb, to.matrices),
    wrist: new CatmullRomCurve3([start.wrist, ...way.map(([wrist]) => wrist), end.wrist]),
    elbow: new CatmullRomCurve3([start.elbow, ...way.map(([, elbow]) => elbow), end.elbow]),
    round: behind[0] !== behind[1],
  }
}

const lengthsOf = ({ shoulder, elbow, wrist }: ArmPlaces): [number, number] => [
  shoulder.distanceTo(elbow),
  elbow.distanceTo(wrist),
]

interface ArmSize {
  /** The sign of x on its side. */
  readonly out: 1 | -1
  readonly reach: number
  readonly scale: number
  /** Her head's. */
  readonly radius: number
}

const isBehind = (wrist: Vector3, head: Vector3, { reach, scale }: ArmSize): boolean =>
  wrist.distanceTo(head) < 0.7 * reach && wrist.y > head.y - 0.17 * scale && wrist.z < head.z - 0.07 * scale

type Waypoint = readonly [wrist: Vector3, elbow: Vector3]

/** What lies between the ends of the way: where the wrist passes, and where the elbow points. */
function wayOf(
  start: ArmPlaces,
  end: ArmPlaces,
  [headA, headB]: readonly [Vector3, Vector3],
  [fromBehind, toBehind]: readonly [boolean, boolean],
  size: ArmSize,
): Waypoint[] {
  if (toBehind && !fromBehind) return roundHead(end.shoulder, headB, size)
  if (fromBehind && !toBehind) return roundHead(start.shoulder, headA, size).reverse()
  const { out, reach, scale } = size
  const shift = start.shoulder.distanceTo(end.shoulder)
  const between = (wrist: readonly number[], elbow: readonly number[]): Waypoint => [
    off(start.wrist.clone().lerp(end.wrist, 0.5), wrist, out, scale),
    off(start.elbow.clone().lerp(end.elbow, 0.5), elbow, out, scale),
  ]
  const isFar = start.wrist.distanceTo(end.wrist) > 0.22 * reach
  if (fromBehind) return isFar ? [between([0.1, 0, 0.18], [0.18, 0, 0.2])] : []
  // A trunk that moves catches the inside of an arm that doesn't make way.
  if (isFar && shift > 0.04) return [between([0.14, 0, 0.18], [0.3, 0, 0.2])]
  if (isFar) return [between([0.1, 0, 0.18], [0.18, 0, 0.2])]
  return shift > 0.012 ? [between([0.045, 0, 0.04], [0.1, 0, 0.03])] : []
}

/** From in front of her over the ear to the back of her head. */
function roundHead(shoulder: Vector3, head: Vector3, { out, reach, scale, radius }: ArmSize): Waypoint[] {
  const wrist = (from: Vector3, by: readonly number[]) => off(from.clone(), by, out, 1)
  const elbow = (by: readonly number[]) => off(shoulder.clone(), by, out, scale)
  return [
    [wrist(shoulder, [0.12, -0.09, 0.62 * reach]), elbow([0.18, -0.32, 0.17])],
    [wrist(head, [radius + 0.19, 0.04, 0.19]), elbow([0.4, 0.1, 0.17])],
    [wrist(head, [radius + 0.17, 0.03, -radius - 0.1]), elbow([0.4, 0.14, -0.03])],
  ]
}

function off(point: Vector3, [x, y, z]: readonly number[], out: number, scale: number): Vector3 {
  return point.add(new Vector3(out * x, y, z).multiplyScalar(scale))
}

/** Still at both ends, in speed and in what changes it. */
const ease = (x: number): number => x * x * x * (x * (6 * x - 15) + 10)

/** Moves one arm of a pose to where its way has it. */
function moveArm(
  mover: Mover,
  before: readonly Matrix4[],
  now: readonly Matrix4[],
  t: number,
  centre: Vector3 | null,
  head: HeadBall,
): void {
  const { limb, lengths, start, startHand, endHand } = mover
  const along = ease(limb.side === 'l' ? t : Math.max(0, (t - LATER) / (1 - LATER)))
  const shoulder = new Vector3().setFromMatrixPosition(now[limb.shoulder])
  const wrist = mover.wrist.getPoint(along)
  const elbow = new Vector3()
  solveLimb(shoulder, wrist, mover.elbow.getPoint(along), lengths, elbow, wrist)
  assertShoulder(elbow.clone().sub(shoulder), mover)
  const to = { shoulder, elbow, wrist }
  const moves = armMoves(start, to, startHand, startHand.clone().slerp(endHand, ease(t)))
  for (const part of ['upper', 'fore'] as const) {
    for (const i of limb[part]) now[i].multiplyMatrices(moves[part], before[i])
  }
  // Fingers move on their hand as the body has them.
  const carry = now[limb.hand].clone().invert().premultiply(before[limb.hand]).premultiply(moves.end)
  for (const i of limb.end) now[i].premultiply(carry)
  if (centre) assertOffHead(limb, to, now, centre, head.radius)
}

function assertShoulder({ x, y, z }: Vector3, { limb, scale }: Mover): void {
  const elevation = 180 - Math.acos(MathUtils.clamp(y / Math.hypot(x, y, z), -1, 1)) * MathUtils.RAD2DEG
  const extension = Math.atan2(-z, Math.max(0.001, Math.hypot(x, y))) * MathUtils.RAD2DEG
  const isOut =
    elevation > SHOULDER.elevation ||
    (y < 0 && extension > SHOULDER.extension) ||
    outwards(limb.side) * x < -SHOULDER.across * scale
  if (isOut) {
    throw new Error('This transition exceeds the supported shoulder range. Try a resting stance first.')
  }
}

function assertOffHead(
  { end }: ArmLimb,
  { elbow, wrist }: ArmPlaces,
  now: readonly Matrix4[],
  centre: Vector3,
  radius: number,
): void {
  const point = new Vector3()
  const isIn = (margin: number) => point.distanceTo(centre) < radius + margin
  const hits =
    end.some((i) => {
      point.setFromMatrixPosition(now[i])
      return isIn(OFF_HEAD.hand)
    }) ||
    Array.from({ length: 11 }, (_, i) => i / 10).some((t) => {
      point.lerpVectors(elbow, wrist, t)
      return isIn(OFF_HEAD.forearm)
    })
  if (hits) throw new Error('This path would pass too close to the face or head. Try a resting stance first.')
}
