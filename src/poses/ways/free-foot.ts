import type { Vector3 } from 'three'
import { smoothstep } from '../../skeleton/easing'
import { SIDES, type Side, type Sides } from '../../skeleton/sides'
import { DEG, type JointAngles } from '../body/joint-angles'
import { segmentDistance } from '../body/segment-distance'
import type { PosedBody } from '../solve/posed-body'

/** Nearer to each other her feet are lifted together: the lower one would go through the other (metres). */
const NEAR = 0.05

const BEND = Object.freeze({
  /** Degrees. */
  probe: 2,
  /** Where so much of a bend hardly lifts a foot its leg is left alone: it would flip (metres a degree). */
  slight: 0.003,
})

/** Bends her legs until her feet, which bear nothing, are at least so high over the floor (metres). In place. */
export function liftFeet(posed: PosedBody, angles: JointAngles, heights: Sides<number>): void {
  posed.set(angles)
  const [l, r] = SIDES.map((side) => posed.capsule(`foot.${side}`))
  const gap = segmentDistance(l.a, l.b, r.a, r.b).d - l.r - r.r
  const together = smoothstep(1 - gap / NEAR)
  const [left, right] = SIDES.map((side) => Math.max(0, heights[side] - heightOf(posed, side)))
  liftFoot(posed, angles, 'l', Math.max(left, together * right))
  liftFoot(posed, angles, 'r', Math.max(right, together * left))
}

/** Bends her legs until her feet, which bear nothing, are down on the floor. In place. */
export function setFeetDown(posed: PosedBody, angles: JointAngles): void {
  // A bend goes straight where a foot goes round: the second one makes up for that.
  for (const side of [...SIDES, ...SIDES]) {
    posed.set(angles)
    liftFoot(posed, angles, side, -heightOf(posed, side))
  }
}

/** How often a leg is bent towards the place of its foot, joint by joint. */
const ROUNDS = 20

/** Bends a leg until its foot stands flat with its ankle there, or as near as it reaches. In place. */
export function standFoot(posed: PosedBody, angles: JointAngles, side: Side, ankle: Vector3): void {
  const leg = angles[side]
  const offNow = () => {
    posed.set(angles)
    return ankle.clone().sub(posed.pose.at.get(`foot.${side}`)!)
  }
  const bend = (by: (degrees: number) => void) => {
    const off = offNow()
    by(BEND.probe)
    const way = off.clone().sub(offNow())
    by(BEND.probe * (way.dot(off) / way.lengthSq() - 1))
  }
  for (let round = 0; round < ROUNDS; round++) {
    bend((degrees) => (leg.knee.flex += degrees))
    bend((degrees) => (leg.hip.flex += degrees))
    bend((degrees) => (leg.hip.abd += degrees))
    posed.set(angles)
    const { heel, ball } = posed.sole(side)
    const { a, b } = posed.capsule(`foot.${side}`)
    leg.ankle.dorsi += Math.asin((heel - ball) / a.distanceTo(b)) / DEG
  }
}

/** How high a foot is over the floor in the pose she is in (metres). */
const heightOf = (posed: PosedBody, side: Side): number =>
  posed.lowestOf(posed.capsule(`foot.${side}`)) - posed.volumes.body.floor

function liftFoot(posed: PosedBody, angles: JointAngles, side: Side, by: number): void {
  if (!by) return
  const { hip, knee } = angles[side]
  const heightWith = (flex: number, fold: number) => {
    angles[side] = {
      ...angles[side],
      hip: { ...hip, flex: hip.flex + flex },
      knee: { flex: Math.max(0, knee.flex + fold) },
    }
    posed.set(angles)
    return heightOf(posed, side)
  }
  const low = heightWith(0, 0)
  const slopes = [heightWith(BEND.probe, 0), heightWith(0, BEND.probe)].map(
    (high) => (high - low) / BEND.probe,
  )
  const [flex, fold] = slopes.map((slope) => (by * slope) / (Math.hypot(...slopes) ** 2 + BEND.slight ** 2))
  heightWith(flex, fold)
}
