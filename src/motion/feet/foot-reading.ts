import { type Matrix4, Vector3 } from 'three'
import { wrapAngle } from '../../skeleton/angles'
import type { LegBones } from '../torso-rig'

/** A point of the stage floor, in the armature's space (metres). */
export interface FloorPoint {
  readonly x: number
  readonly z: number
}

/** A place on the stage floor with a heading: radians about the vertical, 0 along +z, growing towards +x. */
export interface Spot extends FloorPoint {
  readonly yaw: number
}

/** A drawn ankle. */
export interface Ankle extends Spot {
  readonly y: number
}

/** Where a pose has one foot: its ankle, its heading and the ball of the foot. */
export interface FootReading extends Ankle {
  readonly ball: (FloorPoint & { readonly y: number }) | null
  /** How much higher the lowest edge of its sole is than when it stands flat. */
  readonly edge: number
}

/** Two level directions of a foot that stands flat, in its ankle bone's own space. */
export interface HeadingAxes {
  readonly forward: Vector3
  readonly right: Vector3
}

/** A point on the edge of a sole, in the space of the bone that carries it. */
interface EdgePoint {
  readonly bone: number
  readonly at: Vector3
  /** Its height while the foot stands flat. */
  readonly height: number
}

/** A leg that knows how its knee bends, where its foot points and how far its sole goes. */
export interface Leg extends LegBones {
  /** Where its knee bends to, in the space of the thigh's last bone. */
  readonly ahead: Vector3
  readonly heading: HeadingAxes | null
  /** Where it may touch the floor besides its heel and ball. None for a foot without a ball. */
  readonly edge: readonly EdgePoint[]
}

/**
 * The edge of a sole, as shares of the way from the ankle to the ball: ahead of the ball and to its side.
 * A foot that points down stands on its tip, one that lies on its side on the side of its ball.
 */
const EDGE = Object.freeze({
  toes: [
    [0.7, 0.3],
    [0.7, -0.3],
  ],
  foot: [
    [0, 0.33],
    [0, -0.33],
    [-1.45, 0],
  ],
} as const)

const point = new Vector3()

export function footOf(world: readonly Matrix4[], leg: Leg): FootReading {
  const { elements: a } = world[leg.foot[0]]
  const ball = world[leg.ball ?? leg.foot[1]]?.elements
  return {
    x: a[12],
    y: a[13],
    z: a[14],
    yaw: footHeading(world[leg.foot[0]], leg.heading),
    ball: ball ? { x: ball[12], y: ball[13], z: ball[14] } : null,
    edge: lowestEdge(world, leg),
  }
}

/** How much higher the lowest edge of her sole is than when she stands flat, metres. */
export function lowestEdge(world: readonly Matrix4[], { edge }: Leg): number {
  let lowest = Number.POSITIVE_INFINITY
  for (const { bone, at, height } of edge)
    lowest = Math.min(lowest, point.copy(at).applyMatrix4(world[bone]).y - height)
  return lowest
}

/** The same foot so much higher, metres. */
export function raisedFoot(foot: FootReading, by: number): FootReading {
  const { y, ball, edge } = foot
  return { ...foot, y: y + by, ball: ball && { ...ball, y: ball.y + by }, edge: edge + by }
}

const forward = new Vector3()
const right = new Vector3()

/**
 * Where a foot points, from its ankle's matrix. Both axes are read in every frame: either one alone
 * would lose the heading when the foot tips over it.
 */
export function footHeading(ankle: Matrix4, axes: HeadingAxes | null = null): number {
  if (axes) {
    forward.copy(axes.forward).transformDirection(ankle)
    right.copy(axes.right).transformDirection(ankle)
    return Math.atan2(forward.x - right.z, forward.z + right.x)
  }
  const e = ankle.elements
  const upright = e[4] ** 2 + e[6] ** 2 < 0.04
  return upright ? Math.atan2(e[8], e[10]) : Math.atan2(e[4], e[6])
}

/** The axes by which a foot's heading is read, from a pose in which it stands flat. */
export function headingAxes(world: readonly Matrix4[], { foot, ball }: LegBones): HeadingAxes | null {
  if (ball === undefined) return null
  const ankle = world[foot[0]]
  const toes = new Vector3().setFromMatrixPosition(world[ball])
  toes.sub(right.setFromMatrixPosition(ankle)).setY(0)
  if (toes.lengthSq() < 1e-10) return null
  const toFoot = ankle.clone().invert()
  return {
    right: new Vector3(toes.z, 0, -toes.x).transformDirection(toFoot),
    forward: toes.transformDirection(toFoot),
  }
}

/** The edge of a sole, from a pose in which the foot stands flat. */
export function soleEdge(world: readonly Matrix4[], { foot, ball }: LegBones): EdgePoint[] {
  if (ball === undefined) return []
  const start = new Vector3().setFromMatrixPosition(world[ball])
  const ahead = start.clone().sub(right.setFromMatrixPosition(world[foot[0]])).setY(0)
  const beside = new Vector3(ahead.z, 0, -ahead.x)
  const on = (bone: number, points: readonly (readonly [number, number])[]) =>
    points.map(([along, across]) => {
      const at = start.clone().addScaledVector(ahead, along).addScaledVector(beside, across)
      return { bone, height: at.y, at: at.applyMatrix4(world[bone].clone().invert()) }
    })
  return [...on(ball, EDGE.toes), ...on(foot[0], EDGE.foot)]
}

/** How far apart two places lie on the floor, metres. */
export function flat(a: FloorPoint, b: FloorPoint): number {
  return Math.hypot(a.x - b.x, a.z - b.z)
}

/** Where a point of the source's foot lies once that foot is moved to a drawn ankle. */
export function carry(source: Spot, point: FloorPoint, ankle: Spot): FloorPoint {
  const turn = wrapAngle(ankle.yaw - source.yaw)
  const [x, z] = [point.x - source.x, point.z - source.z]
  const [sin, cos] = [Math.sin(turn), Math.cos(turn)]
  return { x: ankle.x + x * cos + z * sin, z: ankle.z - x * sin + z * cos }
}

/** A spot turned (radians) about the vertical through a point of the floor. */
export function turnAbout<S extends Spot>(spot: S, turn: number, pivot: FloorPoint): S {
  const { x, z } = carry({ ...pivot, yaw: 0 }, spot, { ...pivot, yaw: turn })
  return { ...spot, x, z, yaw: wrapAngle(spot.yaw + turn) }
}

/** Part of the way from one spot to another, the heading the short way. */
export function spotBetween(a: Spot, b: Spot, share: number): Spot {
  return {
    x: a.x + (b.x - a.x) * share,
    z: a.z + (b.z - a.z) * share,
    yaw: a.yaw + wrapAngle(b.yaw - a.yaw) * share,
  }
}

/** 0 at the start, 1 half-way, 0 at the end, with no slope at any of them. */
export function arc(u: number): number {
  return u <= 0 || u >= 1 ? 0 : 16 * u * u * (1 - u) * (1 - u)
}
