import { Quaternion, Vector3 } from 'three'
import { type Arm, newPose, poseOf } from '../arm'
import type { AvatarHands } from '../avatar3d-hands'
import { moveWrist } from '../move-wrist'
import { turnGroup } from '../turn-group'
import { worldTurn } from '../turns'
import type { TorsoShape } from './torso-shape'

/** Metres. */
const SOFT = Object.freeze({
  /** The soft guard begins this far out, so that the hard one seldom has to act. */
  ahead: 0.025,
  /** Shorter moves aren't made. */
  least: 0.0003,
})
const HARD = Object.freeze({
  /** Over this much depth the push grows from nothing. */
  ramp: 0.01,
  /** Points this much deeper than another weigh e times as much. */
  lean: 0.004,
  least: 0.0002,
  most: 0.03,
  /** Pushes in one frame. */
  passes: 10,
})

const pose = newPose()
const push = new Vector3()
const out = new Vector3()
const way = new Vector3()
const goal = new Vector3()

/**
 * Eases a hand out of her trunk, and back where there is none to keep it out of. It grows from nothing, so that a hand
 * which is laid on her stays there: pushed as far as the guard reaches, hands hovered over her hips.
 */
export function torsoGuard(hands: AvatarHands, torso: TorsoShape | null, arm: Arm): void {
  const { matrixWorld } = hands.avatar.model!
  let deepest = 0
  for (const { at, margin } of torso ? arm.handPoints.update() : []) {
    const depth = torso!.depth(at, margin + SOFT.ahead, way)
    if (depth <= deepest) continue
    deepest = depth
    push.copy(way)
  }
  if (deepest) inModel(push.multiplyScalar(softPush(deepest)), hands)
  else push.set(0, 0, 0)
  const [x, y, z] = arm.memory.push
  push.set(x.step(push.x, hands.guardDt), y.step(push.y, hands.guardDt), z.step(push.z, hands.guardDt))
  if (push.length() < SOFT.least) return
  const length = push.length() * matrixWorld.getMaxScaleOnAxis()
  push.transformDirection(matrixWorld).multiplyScalar(length)
  reach(arm, push)
}

const softPush = (depth: number): number =>
  depth < 2 * SOFT.ahead ? depth ** 2 / (4 * SOFT.ahead) : depth - SOFT.ahead

/** A displacement of the world along the model's own axes, so that a push turns with her. */
function inModel(v: Vector3, { avatar }: AvatarHands): Vector3 {
  const { matrixWorld } = avatar.model!
  return v
    .applyQuaternion(worldTurn(avatar.model!, turn).invert())
    .divideScalar(matrixWorld.getMaxScaleOnAxis())
}

const turn = new Quaternion()
const held = new Quaternion()
const now = new Quaternion()
const along = new Vector3()
const bend = new Vector3()
const elbowGoal = new Vector3()

/** Moves the wrist by bending the arm in its own plane; the hand keeps facing where it does. */
function reach(arm: Arm, by: Vector3): void {
  const { shoulder, elbow, wrist } = poseOf(arm, pose)
  held.copy(pose.hand)
  const [l1, l2] = [shoulder.distanceTo(elbow), elbow.distanceTo(wrist)]
  along.copy(wrist).add(by).sub(shoulder)
  const span = Math.min(l1 + l2 - 0.0001, Math.max(Math.abs(l1 - l2) + 0.0001, along.length()))
  along.normalize()
  const x = (l1 * l1 - l2 * l2 + span * span) / (2 * span)
  const y = Math.sqrt(Math.max(0, l1 * l1 - x * x))
  bend.subVectors(elbow, shoulder)
  bend.addScaledVector(along, -bend.dot(along))
  if (bend.lengthSq() < 1e-10) bend.set(arm.hand.side === 'l' ? 1 : -1, 0, 0)
  elbowGoal.copy(shoulder).addScaledVector(along, x).addScaledVector(bend.normalize(), y)
  goal.copy(shoulder).addScaledVector(along, span)

  aim(arm.fromShoulder, shoulder, elbow, elbowGoal)
  poseOf(arm, pose)
  aim(arm.fromElbow, elbow, wrist, goal)
  poseOf(arm, pose)
  turnGroup(arm.fromWrist, wrist, turn.copy(held).multiply(now.copy(pose.hand).invert()))
}

/** Turns bones about a joint so that `end` lies on the way to `wanted`. */
function aim(roots: Arm['fromWrist'], joint: Vector3, end: Vector3, wanted: Vector3): void {
  way.subVectors(end, joint).normalize()
  out.subVectors(wanted, joint).normalize()
  turnGroup(roots, joint, turn.setFromUnitVectors(way, out))
}

/** Pushes a hand out of her trunk until no point of it is nearer to her skin than it may be. */
export function torsoHard(torso: TorsoShape, arm: Arm): void {
  for (let pass = 0; pass < HARD.passes; pass++) {
    let weights = 0
    push.set(0, 0, 0)
    for (const { at, margin } of arm.handPoints.update()) {
      const depth = torso.depth(at, margin, way)
      if (depth <= 0) continue
      const amount = depth > HARD.ramp ? depth - HARD.ramp / 2 : (depth * depth) / (2 * HARD.ramp)
      const weight = Math.exp(Math.min(40, depth / HARD.lean))
      push.addScaledVector(way, amount * weight)
      weights += weight
    }
    if (!weights || push.divideScalar(weights).length() < HARD.least) return
    moveWrist(arm, goal.copy(poseOf(arm, pose).wrist).add(push.clampLength(0, HARD.most)))
  }
}
