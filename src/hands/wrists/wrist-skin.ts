import { MathUtils, type Object3D, Quaternion, Vector3 } from 'three'
import type { BoundSkin } from '../bound-skin'
import type { WristFrame, WristRange } from './wrist'

/**
 * How far a wrist can go before its skin caves in. Skin that hangs half on the forearm and half on the hand is
 * drawn inwards when they turn against each other; how soon depends on how the rig was weighted.
 */
export interface WristSkinRange extends WristRange {
  /** How far the hand may roll on its forearm either way, degrees. */
  readonly roll: number
}

interface RingVertex {
  readonly place: Vector3
  /** How much of it the hand carries, and each of the forearm's twist bones. */
  readonly hand: number
  readonly twists: readonly number[]
}

/** A ring of forearm skin near the wrist, as it was bound. */
export interface ForearmRing {
  readonly vertices: readonly RingVertex[]
  readonly elbow: Vector3
  readonly wrist: Vector3
  /** From elbow to wrist, unit. */
  readonly axis: Vector3
  /** The hand's rotation. */
  readonly handQ: Quaternion
  /** The area that the ring goes round, square metres. */
  readonly area: number
}

/** The bones of an arm that its skin hangs on. */
export interface ForearmBones {
  readonly elbow: Object3D
  readonly wrist: Object3D
  readonly forearm: readonly Object3D[]
  /** The hand's own bones and its fingers. */
  readonly handGroup: readonly Object3D[]
  readonly twists: readonly Object3D[]
}

const RING = Object.freeze({
  /** Shares of the way from elbow to wrist. */
  at: [0.7, 0.88],
  /** The least that the arm carries of a vertex of it. */
  weight: 0.6,
  /** How far from its place a ring may be found, and how wide it is taken until it has enough vertices. */
  window: 0.08,
  widths: [0.02, 0.035, 0.05],
  vertices: 8,
})

export function forearmRings(skins: readonly BoundSkin[], bones: ForearmBones): ForearmRing[] {
  return skins.flatMap((skin) => {
    const [from, to] = [skin.boneAt(bones.elbow), skin.boneAt(bones.wrist)]
    if (!from || !to) return []
    const elbow = new Vector3().setFromMatrixPosition(from)
    const wrist = new Vector3()
    const handQ = new Quaternion()
    to.decompose(wrist, handQ, new Vector3())
    const axis = wrist.clone().sub(elbow)
    const length = axis.length()
    if (length < 1e-6) return []
    axis.divideScalar(length)

    const along = armVertices(skin, bones, elbow, axis, length)
    return RING.at.flatMap((at) => {
      const ring = ringAt(along, at)
      if (!ring) return []
      const onHand = skin.weightOn([...bones.handGroup, bones.wrist])
      const onTwists = bones.twists.map((bone) => skin.weightOn([bone]))
      const vertices = ring.map((vertex) => ({
        place: skin.placeOf(vertex, new Vector3()),
        hand: onHand(vertex),
        twists: onTwists.map((weight) => weight(vertex)),
      }))
      const places = vertices.map(({ place }) => place)
      return [{ vertices, elbow, wrist, axis, handQ, area: sectionArea(places, axis) }]
    })
  })
}

type Along = readonly [vertex: number, at: number]

/** The arm's vertices near any ring, with the share of the way from elbow to wrist that each lies at. */
function armVertices(
  skin: BoundSkin,
  { wrist, forearm, handGroup }: ForearmBones,
  elbow: Vector3,
  axis: Vector3,
  length: number,
): Along[] {
  const onArm = skin.weightOn([...forearm, ...handGroup, wrist])
  const place = new Vector3()
  const found: Along[] = []
  for (let vertex = 0; vertex < skin.vertices; vertex++) {
    if (onArm(vertex) < RING.weight) continue
    const at = skin.placeOf(vertex, place).sub(elbow).dot(axis) / length
    if (RING.at.some((ring) => Math.abs(at - ring) < RING.window)) found.push([vertex, at])
  }
  return found
}

/** The vertices about the one nearest to a ring's place; widened for a coarse or slanted mesh. */
function ringAt(along: readonly Along[], wanted: number): number[] | null {
  let middle = Number.POSITIVE_INFINITY
  for (const [, at] of along) if (Math.abs(at - wanted) < Math.abs(middle - wanted)) middle = at
  if (Math.abs(middle - wanted) >= RING.window) return null
  for (const width of RING.widths) {
    const ring = along.filter(
      ([, at]) => Math.abs(at - wanted) < RING.window && Math.abs(at - middle) < width,
    )
    if (ring.length >= RING.vertices) return ring.map(([vertex]) => vertex)
  }
  return null
}

/** A hand turned on its forearm, degrees. Roll is about the forearm, and its twist bones follow by their shares. */
interface HandTurn {
  readonly roll: number
  readonly flex: number
  readonly dev: number
}

/** The limits of what is bearable, and how finely they are looked for. */
const SCAN = Object.freeze({
  /** A bend must leave this much of each ring's area, whichever of these ways the hand is rolled. */
  bent: 0.87,
  rolls: [-45, 0, 45],
  step: 2.5,
  /** A roll may take more: which way a palm faces says something. */
  rolled: 0.8,
  rollStep: 5,
})
/** No end is drawn in further than to this, degrees. */
const LEAST = Object.freeze({ bend: 25, roll: 60 })
/** Any skin takes a hand turned no further than this, degrees: below the least of the ends, and before they soften. */
export const EASY = Object.freeze({ bend: 12, roll: 45 })

/** The part of a wrist's range that the rings take. `axes` are in the space of binding. */
export function safeWristRange(
  rings: readonly ForearmRing[],
  axes: WristFrame,
  shares: readonly number[],
  range: WristRange,
): WristSkinRange {
  const ratio = (turn: HandTurn) => Math.min(...rings.map((ring) => ringRatio(ring, turn, axes, shares)))
  const holds = (flex: number, dev: number) =>
    SCAN.rolls.every((roll) => ratio({ roll, flex, dev }) >= SCAN.bent)
  const reach = (end: number, held: (bend: number) => boolean) => {
    const most = Math.abs(end)
    const found = furthest(SCAN.step, most, (bend) => held(Math.sign(end) * bend))
    return Math.sign(end) * Math.max(found, Math.min(LEAST.bend, most))
  }
  const flex = range.flex.map((end) => reach(end, (bend) => holds(bend, 0))) as [number, number]
  const dev = range.dev.map((end) => reach(end, (bend) => holds(0, bend))) as [number, number]
  const roll = furthest(SCAN.rollStep, 180, (turn) =>
    [turn, -turn].every((way) => ratio({ roll: way, flex: 0, dev: 0 }) >= SCAN.rolled),
  )
  return { flex, dev, roll: Math.max(LEAST.roll, roll) }
}

/** The last of the steps up to `most` before the first that fails; 0 when the first one does. */
export function furthest(step: number, most: number, holds: (value: number) => boolean): number {
  let reached = 0
  for (let value = step; value <= most; value += step) {
    if (!holds(value)) break
    reached = value
  }
  return reached
}

const turned = new Quaternion()
const part = new Quaternion()
const moved = new Vector3()
const sum = new Vector3()

/** How much of its area a ring keeps when the hand is turned. */
export function ringRatio(
  ring: ForearmRing,
  { roll, flex, dev }: HandTurn,
  { flexAxis, devAxis }: WristFrame,
  shares: readonly number[],
): number {
  if (!(ring.area > 0)) return 1
  const { axis, elbow, wrist } = ring
  turned.setFromAxisAngle(axis, roll * MathUtils.DEG2RAD)
  turned.multiply(part.setFromAxisAngle(flexAxis, flex * MathUtils.DEG2RAD))
  turned.multiply(part.setFromAxisAngle(devAxis, dev * MathUtils.DEG2RAD))
  const twists = shares.map((share) =>
    new Quaternion().setFromAxisAngle(axis, share * roll * MathUtils.DEG2RAD),
  )
  const places = ring.vertices.map(({ place, hand, twists: weights }) => {
    let still = 1 - hand
    sum.copy(place).sub(wrist).applyQuaternion(turned).add(wrist).multiplyScalar(hand)
    twists.forEach((twist, i) => {
      if (!weights[i]) return
      still -= weights[i]
      sum.addScaledVector(moved.copy(place).sub(elbow).applyQuaternion(twist).add(elbow), weights[i])
    })
    return sum.clone().addScaledVector(place, still)
  })
  return sectionArea(places, axis) / ring.area
}

/** The area of the points' outline, seen along a unit axis. */
export function sectionArea(points: readonly Vector3[], axis: Vector3): number {
  const u = (Math.abs(axis.y) < 0.9 ? new Vector3(0, 1, 0) : new Vector3(1, 0, 0)).cross(axis).normalize()
  const w = axis.clone().cross(u)
  return hullArea(points.map((point) => [point.dot(u), point.dot(w)]))
}

type Point = readonly [x: number, y: number]

function hullArea(points: readonly Point[]): number {
  const sorted = [...points].sort((a, b) => a[0] - b[0] || a[1] - b[1])
  const hull = [...halfHull(sorted), ...halfHull(sorted.reverse())]
  let twice = 0
  hull.forEach(([x, y], i) => {
    const [nextX, nextY] = hull[(i + 1) % hull.length]
    twice += x * nextY - nextX * y
  })
  return Math.abs(twice) / 2
}

/** One side of the outline, without its last point, which begins the other side. */
function halfHull(points: readonly Point[]): Point[] {
  const hull: Point[] = []
  for (const point of points) {
    while (hull.length > 1 && !turnsLeft(hull.at(-2)!, hull.at(-1)!, point)) hull.pop()
    hull.push(point)
  }
  return hull.slice(0, -1)
}

const turnsLeft = (a: Point, b: Point, c: Point): boolean =>
  (b[0] - a[0]) * (c[1] - a[1]) - (b[1] - a[1]) * (c[0] - a[0]) > 0
