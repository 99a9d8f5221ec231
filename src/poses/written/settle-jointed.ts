import { Quaternion } from 'three'
import { SIDES, type Side } from '../../skeleton/sides'
import type { BodySurface } from '../body/body-surface'
import { humanJoints } from '../body/human-joints'
import { armOf } from '../body/reach'
import type { EditablePose } from '../body/turned-pose'
import { clearHands, MARGIN } from '../solve/clear-hands'
import { clearLegs } from '../solve/clear-legs'
import { onTheFloor } from '../solve/on-the-floor'

const PASSES = 5

/** A limb that turned by less at every joint was left alone (radians). */
const SAME = 0.01
const LEGS = SIDES.flatMap((side) => ['thigh', 'shin', 'foot'].map((segment) => `${segment}.${side}`))

/**
 * Makes a pose of joint turns one that she can take: human, on the floor and out of herself. Each rule may
 * disturb what another one settled, so they take turns; her hands have the last word.
 * @param from The pose she is in, if that matters. An arm that nobody moved since stays as it is: her artist may have
 * turned its elbow otherwise, or pressed the hand into her. So do legs: feet that touch would climb over each other.
 */
export function settleJointed(
  surface: BodySurface,
  given: EditablePose,
  from: EditablePose | null,
): EditablePose {
  const { skeleton } = surface
  const kept = from ? SIDES.filter((side) => isSameArm(from, given, side)) : []
  const keepsLegs = from !== null && isSame(from, given, LEGS)
  const depthOf = (side: Side) =>
    from && kept.includes(side) ? (surface.worst(from, side, MARGIN)?.depth ?? 0) : 0
  const pressed = { l: depthOf('l'), r: depthOf('r') }
  let pose = given
  for (let pass = 0; pass < PASSES; pass++) {
    const human = humanJoints(skeleton, pose, kept)
    const floor = onTheFloor(skeleton, human.pose)
    const legs = keepsLegs ? { pose: floor.pose, moved: [] } : clearLegs(surface, floor.pose)
    const hands = clearHands(surface, legs.pose, pressed)
    pose = hands.pose
    const changes = human.fixed.length + floor.lifted.length + legs.moved.length + hands.moved.length
    if (pass > 0 && changes === 0) break
  }
  return { ...skeleton.grounded(clearHands(surface, pose, pressed).pose), contacts: given.contacts }
}

function isSameArm(a: EditablePose, b: EditablePose, side: Side): boolean {
  const { upper, lower, end } = armOf(side)
  return isSame(a, b, [upper, lower, end])
}

function isSame(a: EditablePose, b: EditablePose, segments: readonly string[]): boolean {
  const turn = ({ rotations }: EditablePose, name: string) =>
    new Quaternion(...(rotations[name] ?? [0, 0, 0, 1]))
  return segments.every((name) => turn(a, name).angleTo(turn(b, name)) < SAME)
}
