import { MathUtils, Matrix4, Quaternion, Vector3 } from 'three'
import { wrapDegrees } from '../../hands/turns'
import { smoothstep } from '../../skeleton/easing'
import type { Side } from '../../skeleton/sides'
import type { BodySegment } from '../body/body-segment'
import { DEG, type JointAngles, type SideAngles } from '../body/joint-angles'
import { ballRead, decompose3 } from '../body/joint-turns'
import { ROM } from '../body/pose-rom'
import type { PosedBody } from '../solve/posed-body'

/** A hand on the floor that bears her, in the model's space. Plain numbers: it goes to a worker. */
export interface HandHold {
  /** Where its wrist is (metres). */
  readonly wrist: readonly [x: number, y: number, z: number]
  /** Its turn from the anatomical position. */
  readonly turn: readonly [x: number, y: number, z: number, w: number]
}

/** Metres. */
const HAND = Object.freeze({
  /** How high the wrist of a hand is that lies on the floor. */
  wrist: 0.02,
  /** A hand whose skin is nearer to the floor than this is on it. */
  down: 0.015,
})

/** No arm is held quite straight: an elbow wouldn't know which way to bend. */
const STRAIGHT = 0.998

/** A straight elbow, or one pressed past that by her weight, goes on pointing where it would bend to by so much (shares of the upper arm). */
const POINTS = 0.1

const elbow = new Vector3()
const wrist = new Vector3()
const free = new Vector3()
const line = new Vector3()
const aside = new Vector3()
const upper = new Vector3()
const lower = new Vector3()
const arm = new Quaternion()
const turn = new Quaternion()

/** The hold of a hand that is on the floor in the pose she is in; null when it isn't. */
export function holdNow(posed: PosedBody, side: Side): HandHold | null {
  const { pose, volumes } = posed
  const name = `hand.${side}`
  if (posed.lowestOf(posed.capsule(name)) > volumes.body.floor + HAND.down) return null
  return { wrist: pose.at.get(name)!.toArray(), turn: pose.P.get(name)!.toArray() }
}

/** The hold under a hand that the pose she is in has near the floor: flat on it, its fingers away from her. */
export function holdUnder({ pose, volumes: { body } }: PosedBody, side: Side): HandHold {
  const { axes } = body.byName.get(`hand.${side}`)!
  wrist.copy(pose.at.get(`hand.${side}`)!)
  const fingers = line.subVectors(wrist, pose.at.get('pelvis')!).projectOnPlane(body.U).normalize()
  const down = aside.copy(body.U).negate()
  // In the anatomical position her fingers hang, and a wrist bends towards the palm.
  facing(fingers, down, arm).multiply(facing(down, upper.crossVectors(axes[1], down), turn).invert())
  wrist.addScaledVector(body.U, body.floor + HAND.wrist - wrist.dot(body.U))
  return { wrist: wrist.toArray(), turn: arm.toArray() }
}

const frame = new Matrix4()
const third = new Vector3()

/** The turn of a frame by two of its axes, square to each other. */
const facing = (x: Vector3, y: Vector3, out: Quaternion): Quaternion =>
  out.setFromRotationMatrix(frame.makeBasis(x, y, third.crossVectors(x, y)))

/** How far out by her side a hand is led on its way to the floor: straight, it would go through her. */
const ROUND = 0.5

/** The elbow of an arm that bears her points backwards, so much (shares of the upper arm). */
const BACK = 0.3

/** From this share of its way on a hand turns flat. */
const TURNS = 0.2

/** Takes a hand a share of the way from where the pose has it to its hold. In place. */
export function hold(posed: PosedBody, angles: JointAngles, side: Side, to: HandHold, share: number): void {
  if (share === 0) return
  const { pose, volumes } = posed
  const { body } = volumes
  posed.set(angles)
  const [upperArm, forearm, palm] = ['upperArm', 'forearm', 'hand'].map(
    (name) => body.byName.get(`${name}.${side}`)!,
  )
  const chest = upperArm.orient!
  const shoulder = pose.at.get(upperArm.name)!
  elbow.subVectors(pose.at.get(forearm.name)!, shoulder)
  free.subVectors(pose.at.get(palm.name)!, shoulder)
  line.set(...to.wrist).sub(shoulder)
  const [a, b] = [lengthOf(upperArm, forearm), lengthOf(forearm, palm)]
  const reach = MathUtils.lerp(free.length(), line.length(), share)
  const far = MathUtils.clamp(reach, Math.abs(a - b) / STRAIGHT, (a + b) * STRAIGHT)
  free.normalize()
  const [hinge] = forearm.axes
  const bends = body.turned(pose, upperArm.name, hinge, lower).cross(free).negate()
  elbow.copy(bends).multiplyScalar(Math.max(POINTS * a, elbow.dot(bends)))
  aside.copy(body.L).multiplyScalar(2 * ROUND * upperArm.sgn)
  led(free, body.turned(pose, chest, aside, aside), line.normalize(), share)

  elbow.applyQuaternion(arm.setFromUnitVectors(free, line)).multiplyScalar((1 - share) / a)
  body.turned(pose, chest, body.F, aside).multiplyScalar(-BACK * share)
  aside.add(elbow).projectOnPlane(line).normalize()
  const along = (a * a + far * far - b * b) / (2 * far)
  upper
    .copy(line)
    .multiplyScalar(along)
    .addScaledVector(aside, Math.sqrt(a * a - along * along))
  lower.copy(line).multiplyScalar(far).sub(upper)
  const bend = upper.angleTo(lower)
  const [down] = upperArm.axes
  facing(upper.normalize(), aside.cross(line), arm).multiply(facing(down, hinge, turn).invert())

  turn.copy(pose.P.get(chest.name)!).invert().multiply(arm)
  const { raise, plane, twist } = ballRead(turn, upperArm.axes)
  arm.multiply(turn.setFromAxisAngle(hinge, bend)).invert()
  const flat = wristAt(decompose3(arm.multiply(turn.fromArray(to.turn)), palm.axes))
  const { wrist } = angles[side]
  const flatter = smoothstep((share - TURNS) / (1 - TURNS))
  angles[side] = {
    ...angles[side],
    shoulder: { raise: raise / DEG, plane: plane / DEG, rot: (-upperArm.sgn * twist) / DEG },
    elbow: { flex: bend / DEG },
    wrist: {
      pron: MathUtils.lerp(wrist.pron, flat.pron, flatter),
      flex: MathUtils.lerp(wrist.flex, flat.flex, flatter),
      dev: MathUtils.lerp(wrist.dev, flat.dev, flatter),
    },
  }
}

/** Her weight bends a wrist back farther than it goes by itself (degrees). */
const PRESSED = 88

/** A hand on the floor may rather turn there than tilt: turning counts so much less. */
const SPIN = 0.1

/**
 * A wrist's angles within its range (degrees), from free ones (radians). The farther a hand is bent back, the more alike
 * it is to turn it aside or to turn the forearm, so the forearm makes up for what the wrist can't give. Each cut off by
 * itself, the hand leapt as the arm came upright over it.
 */
function wristAt([turn, bend, aside]: readonly [number, number, number]): SideAngles['wrist'] {
  const within = (axis: keyof typeof ROM.wrist, angle: number) => MathUtils.clamp(angle, ...ROM.wrist[axis])
  const dev = within('dev', aside / DEG)
  const [sin, cos] = [Math.sin(bend), Math.cos(bend)]
  const given = ((aside / DEG - dev) * SPIN * sin) / (cos ** 2 + SPIN * sin ** 2)
  return {
    dev,
    flex: MathUtils.clamp(bend / DEG, -PRESSED, ROM.wrist.flex[1]),
    // Bent back to a right angle both readings may pass half a turn, and together come to a whole one.
    pron: within('pron', wrapDegrees(turn / DEG - given)),
  }
}

/** Takes the second direction the rest of the way back to the first one, evenly and round by a third. */
function led(from: Vector3, by: Vector3, to: Vector3, share: number): void {
  by.add(from).add(to).normalize()
  const [first, second] = [turned(lower.copy(from), by, share), turned(by, to, share)]
  to.copy(turned(first, second, share))
}

const turned = (from: Vector3, to: Vector3, share: number): Vector3 =>
  from.applyQuaternion(arm.identity().slerp(turn.setFromUnitVectors(from, to), share))

const lengthOf = (from: BodySegment, to: BodySegment): number => from.pivot.distanceTo(to.pivot)
