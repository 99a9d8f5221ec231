import { MathUtils, Matrix4, type Object3D, Quaternion, Vector3 } from 'three'
import type { Avatar3D } from '../../renderer/avatar3d'
import { nameOf } from '../../skeleton/frames'
import { SIDES, type Side } from '../../skeleton/sides'
import { Spring } from '../../skeleton/talk-smooth'
import type { HandEnvelope } from '../../skin/cloth/clearance-config'
import { rootsOf, turnGroup } from '../turn-group'
import { worldPlace } from '../turns'
import { envelopeWeight, leaveEnvelope } from './hip-envelope'

type Host = Pick<Avatar3D, 'bones' | 'boneGroups' | 'options'>

const HANDS = Object.freeze({
  /** How far apart two points' depths must be for the deeper one to count e times as much, metres. */
  softness: 0.004,
  /** How quickly a hand follows its way out, radians a second, and the longest step, seconds. */
  omega: 18,
  longestStep: 0.1,
  /** A hand eases in over so much depth, metres: half of it is never taken out. */
  ease: 0.01,
  /** Smaller corrections aren't made, metres. */
  least: 1e-4,
  /** The elbow keeps so much from being straight or shut, metres. */
  reach: 1e-4,
})
/** Beyond this no point counts more than another: an exponential must stay a number. */
const MOST_WEIGHT = 40

interface HipArm {
  readonly shoulder: Object3D
  readonly elbow: Object3D
  readonly wrist: Object3D
  /** The wrist and the fingers' joints, without the thumb. */
  readonly points: readonly Object3D[]
  readonly fromShoulder: readonly Object3D[]
  readonly fromElbow: readonly Object3D[]
  /** The way out in the hips' space. */
  readonly springs: readonly [Spring, Spring, Spring]
}

const toRest = new Matrix4()
const fromRest = new Matrix4()
const hips = new Matrix4()
const hipsInverse = new Matrix4()
const place = new Vector3()
const push = new Vector3()
const correction = new Vector3()
const shoulder = new Vector3()
const elbow = new Vector3()
const wrist = new Vector3()
const target = new Vector3()
const axis = new Vector3()
const upper = new Vector3()
const fore = new Vector3()
const turn = new Quaternion()

/**
 * Turns her arms aside where a hand would go into her hips and what she wears about them. It is soft: an arm that
 * swings past is led round them and never jumps.
 */
export class HandsOffHips {
  /** The bone that carries the envelope as it stood in the scene when she was loaded. */
  readonly restWorld: Matrix4
  private readonly arms: readonly HipArm[]
  /** Arm, hand and finger bones of both sides. */
  private readonly moved: ReadonlySet<Object3D>
  /** Milliseconds. */
  private last: number | null = null

  /** @param bone What carries the envelope; it stands now as it does in her rest pose. */
  constructor(
    private readonly avatar: Host,
    readonly envelope: HandEnvelope,
    private readonly bone: Object3D,
  ) {
    this.restWorld = bone.matrixWorld.clone()
    this.arms = SIDES.flatMap((side) => armOn(avatar, side) ?? [])
    const { upperArm, lowerArm, hand, finger } = avatar.boneGroups
    this.moved = new Set([upperArm, lowerArm, hand, finger].flatMap((group) => [...group.l, ...group.r]))
  }

  /** Corrects the frame that the body's step wrote. @param now Milliseconds. */
  guard(now: number): void {
    this.startAnew()
    const dt = MathUtils.clamp((now - (this.last ?? now)) / 1000, 0, HANDS.longestStep)
    this.last = now
    toRest.copy(this.bone.matrixWorld).invert().premultiply(this.restWorld)
    fromRest.copy(toRest).invert()
    hips.extractRotation(this.bone.matrixWorld)
    hipsInverse.copy(hips).invert()
    for (const arm of this.arms) {
      this.wayOut(arm).applyMatrix4(hipsInverse)
      const [x, y, z] = arm.springs
      correction.set(x.step(correction.x, dt), y.step(correction.y, dt), z.step(correction.z, dt))
      const depth = correction.applyMatrix4(hips).length()
      if (depth >= HANDS.least) moveWrist(arm, correction.setLength(eased(depth)))
    }
  }

  /** A pose that is held for many frames must not gather their corrections. */
  private startAnew(): void {
    const { bones, drawn } = this.avatar.options!
    bones.forEach(({ node }, i) => {
      if (!this.moved.has(node)) return
      node.matrix.copy(drawn[i].m)
      node.matrix.decompose(node.position, node.quaternion, node.scale)
      node.matrixAutoUpdate = false
    })
    for (const { fromShoulder } of this.arms) for (const root of fromShoulder) root.updateMatrixWorld(true)
  }

  /** What takes a hand out of the envelope, in the world: mostly what its deepest point needs. */
  private wayOut({ points }: HipArm): Vector3 {
    correction.set(0, 0, 0)
    let total = 0
    for (const point of points) {
      worldPlace(point, place)
      push.copy(place).applyMatrix4(toRest)
      const acts = envelopeWeight(this.envelope, push.y)
      if (acts <= 0 || !leaveEnvelope(this.envelope, push)) continue
      push.applyMatrix4(fromRest).sub(place).multiplyScalar(acts)
      const weight = Math.exp(Math.min(MOST_WEIGHT, push.length() / HANDS.softness))
      correction.addScaledVector(push, weight)
      total += weight
    }
    return total ? correction.divideScalar(total) : correction
  }
}

function armOn({ bones, boneGroups }: Host, side: Side): HipArm | null {
  const [upperArm, lowerArm, hand] = [bones.upperArm[side], bones.lowerArm[side], bones.hand[side]]
  if (!upperArm || !lowerArm || !hand) return null
  const fingers = boneGroups.finger[side]
  const forearm = [boneGroups.lowerArm[side], boneGroups.hand[side], fingers]
  const spring = () => {
    const made = new Spring(HANDS.omega)
    made.reset(0)
    return made
  }
  return {
    shoulder: upperArm,
    elbow: lowerArm,
    wrist: hand,
    points: [hand, ...fingers.filter((node) => /index|middle|ring|pinky/.test(nameOf(node)))],
    fromShoulder: rootsOf(boneGroups.upperArm[side], ...forearm),
    fromElbow: rootsOf(...forearm),
    springs: [spring(), spring(), spring()],
  }
}

const eased = (depth: number): number =>
  depth > HANDS.ease ? depth - HANDS.ease / 2 : depth ** 2 / (2 * HANDS.ease)

/**
 * Brings the wrist to where it is to go: the elbow opens or shuts in the plane that the arm lies in, the shoulder
 * does the rest. So the arm never swaps to another solution from one frame to the next.
 */
function moveWrist(arm: HipArm, by: Vector3): void {
  worldPlace(arm.shoulder, shoulder)
  worldPlace(arm.elbow, elbow)
  worldPlace(arm.wrist, wrist)
  target.copy(wrist).add(by)
  const [a, b] = [upper.subVectors(elbow, shoulder).length(), fore.subVectors(wrist, elbow).length()]
  axis.crossVectors(upper, fore)
  if (axis.lengthSq() > 1e-12) {
    axis.normalize()
    const wanted = MathUtils.clamp(
      target.distanceTo(shoulder),
      Math.abs(a - b) + HANDS.reach,
      a + b - HANDS.reach,
    )
    // Turned about that axis, the forearm folds further; a wider angle at the elbow is less of a turn.
    const angle = elbowAngle(a, b, wrist.distanceTo(shoulder)) - elbowAngle(a, b, wanted)
    if (Math.abs(angle) > 1e-6) turnGroup(arm.fromElbow, elbow, turn.setFromAxisAngle(axis, angle))
  }
  worldPlace(arm.wrist, wrist).sub(shoulder).normalize()
  turnGroup(arm.fromShoulder, shoulder, turn.setFromUnitVectors(wrist, target.sub(shoulder).normalize()))
}

/** Between an upper arm and a forearm of these lengths, so far from shoulder to wrist. Radians. */
const elbowAngle = (a: number, b: number, reach: number): number =>
  Math.acos(MathUtils.clamp((a * a + b * b - reach * reach) / (2 * a * b), -1, 1))
