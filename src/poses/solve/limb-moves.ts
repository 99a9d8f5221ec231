import { Vector3 } from 'three'
import { swing } from '../../skeleton/joint-curves'
import type { PoseSkeleton } from '../../skeleton/pose-skeleton'
import { outwards, SIDES, type Side } from '../../skeleton/sides'
import { armOf, legOf, reach } from '../body/reach'
import { about, type EditablePose, squarePart, TurnedPose } from '../body/turned-pose'

/** How far a foot pitches onto its toes (radians). */
const TIPTOE = 0.6
/** She rises until her legs are this near to their full length. */
const STANDS = 0.995
/** Further than any arm is long (metres). */
const OUT_OF_REACH = 2

/** Carries a wrist by an offset; the hand faces as before, and lets go of what it rested on. */
export function moveHand(skeleton: PoseSkeleton, pose: EditablePose, side: Side, by: Vector3): EditablePose {
  const turned = carried(skeleton, pose, side, by)
  turned.set(`hand.${side}`, turned.turn(`hand.${side}`))
  const { [side]: _, ...contacts } = pose.contacts ?? {}
  return { ...turned.done(), contacts }
}

/** Carries a wrist by an offset; the hand goes with its forearm. */
export function carryHand(skeleton: PoseSkeleton, pose: EditablePose, side: Side, by: Vector3): EditablePose {
  return carried(skeleton, pose, side, by).done()
}

function carried(skeleton: PoseSkeleton, pose: EditablePose, side: Side, by: Vector3): TurnedPose {
  const turned = new TurnedPose(skeleton, pose)
  const arm = armOf(side)
  const [shoulder, elbow, wrist] = [arm.upper, arm.lower, arm.end].map((name) => turned.joint(name))
  const line = wrist.clone().sub(shoulder).normalize()
  reach(turned, side, arm, wrist.clone().add(by), squarePart(elbow.clone().sub(shoulder), line))
  return turned
}

/** Straightens an arm the way it points: its hand goes out as far as it reaches, and lets go of what it rested on. */
export function straightenArm(skeleton: PoseSkeleton, pose: EditablePose, side: Side): EditablePose {
  const solved = skeleton.solve(pose)
  const { upper, end } = armOf(side)
  const way = solved.get(end)!.pivot.clone().sub(solved.get(upper)!.pivot)
  // One that lay across her would go through the other arm.
  const out = skeleton.left.clone().multiplyScalar(outwards(side))
  way.addScaledVector(out, Math.max(0, -way.dot(out)))
  const { [side]: _, ...contacts } = pose.contacts ?? {}
  return { ...carryHand(skeleton, pose, side, way.setLength(OUT_OF_REACH)), contacts }
}

/** Swings an elbow about the line from shoulder to wrist; the hand stays. */
export function swivelArm(
  skeleton: PoseSkeleton,
  pose: EditablePose,
  side: Side,
  angle: number,
): EditablePose {
  const turned = new TurnedPose(skeleton, pose)
  const { upper, lower, end } = armOf(side)
  const line = turned.joint(end).clone().sub(turned.joint(upper))
  turned.set(end, turned.turn(end))
  turned.rotate([upper, lower], about(line, angle))
  return turned.done()
}

/** Turns a hand at the wrist. */
export function turnHand(
  skeleton: PoseSkeleton,
  pose: EditablePose,
  side: Side,
  axis: Vector3,
  angle: number,
): EditablePose {
  const turned = new TurnedPose(skeleton, pose)
  turned.rotate([`hand.${side}`], about(axis, angle))
  return turned.done()
}

/** Carries an ankle by an offset; the knee keeps its plane, and the foot faces as before. */
export function moveFoot(skeleton: PoseSkeleton, pose: EditablePose, side: Side, by: Vector3): EditablePose {
  const turned = new TurnedPose(skeleton, pose)
  const leg = legOf(side)
  const [hip, knee, ankle] = [leg.upper, leg.lower, leg.end].map((name) => turned.joint(name))
  const line = ankle.clone().sub(hip).normalize()
  const bent = squarePart(knee.clone().sub(hip), line)
  const pole = bent.length() < 1e-3 ? turned.direction('pelvis', skeleton.forward) : bent
  reach(turned, side, leg, ankle.clone().add(by), pole)
  turned.set(leg.end, turned.turn(leg.end))
  return turned.done()
}

/** Turns the toes outwards, or inwards for a negative angle. */
export function turnFoot(
  skeleton: PoseSkeleton,
  pose: EditablePose,
  side: Side,
  angle: number,
): EditablePose {
  const turned = new TurnedPose(skeleton, pose)
  turned.rotate([`foot.${side}`], about(skeleton.up, angle * outwards(side)))
  return turned.done()
}

/** Lifts a heel. */
export function tiptoe(skeleton: PoseSkeleton, pose: EditablePose, side: Side, angle = TIPTOE): EditablePose {
  const turned = new TurnedPose(skeleton, pose)
  const foot = `foot.${side}`
  const toes = turned.direction(foot, turned.segment(foot).toes!)
  turned.rotate([foot], about(skeleton.up.clone().cross(toes), angle))
  return { ...turned.done(), feet: { ...pose.feet, [side]: 'toes' } }
}

/** Lays a foot down flat, its toes the way they point. */
export function layFoot(skeleton: PoseSkeleton, pose: EditablePose, side: Side): EditablePose {
  const turned = new TurnedPose(skeleton, pose)
  const foot = `foot.${side}`
  const toes = turned.segment(foot).toes!
  const [rest, now] = [toes, turned.direction(foot, toes)].map((way) => squarePart(way, skeleton.up))
  turned.set(foot, swing(rest, now))
  return turned.done()
}

/** Swings a whole leg up at the hip. */
export function swingLegUp(
  skeleton: PoseSkeleton,
  pose: EditablePose,
  side: Side,
  angle: number,
): EditablePose {
  const turned = new TurnedPose(skeleton, pose)
  const axis = turned.along(`thigh.${side}`).cross(skeleton.up)
  if (axis.length() < 1e-4) return pose
  const { upper, lower, end } = legOf(side)
  turned.rotate([upper, lower, end], about(axis, angle))
  return turned.done()
}

/** Turns a leg about its own thigh; the knee stays. */
export function twistThigh(
  skeleton: PoseSkeleton,
  pose: EditablePose,
  side: Side,
  angle: number,
): EditablePose {
  const turned = new TurnedPose(skeleton, pose)
  const { upper, lower, end } = legOf(side)
  turned.rotate([upper, lower, end], about(turned.along(upper), angle))
  return turned.done()
}

/** Lowers her hips by so many metres, or raises them as far as her legs reach. Her feet stay where they are. */
export function lowerBody(skeleton: PoseSkeleton, pose: EditablePose, drop: number): EditablePose {
  const solved = skeleton.solve(pose)
  const ankle = (side: Side) => solved.get(`foot.${side}`)!.pivot
  const slack = SIDES.map((side) => {
    const [hip, knee, foot] = [`thigh.${side}`, `shin.${side}`, `foot.${side}`].map(
      (name) => skeleton.byName.get(name)!.pivot,
    )
    const length = hip.distanceTo(knee) + knee.distanceTo(foot)
    return Math.max(0, STANDS * length - solved.get(`thigh.${side}`)!.pivot.distanceTo(ankle(side)))
  })
  return carryHips(skeleton, pose, skeleton.up.clone().multiplyScalar(-Math.max(drop, -Math.min(...slack))))
}

/** Carries her hips, and her with them; these feet stay where they are as far as her legs reach. */
export function carryHips(
  skeleton: PoseSkeleton,
  pose: EditablePose,
  by: Vector3,
  planted: readonly Side[] = SIDES,
): EditablePose {
  const places = skeleton.solve(pose)
  let carried: EditablePose = { ...pose, root: new Vector3(...pose.root).add(by).toArray() }
  for (const side of planted) {
    const now = skeleton.solve(carried).get(`foot.${side}`)!.pivot
    carried = moveFoot(skeleton, carried, side, places.get(`foot.${side}`)!.pivot.clone().sub(now))
  }
  return carried
}
