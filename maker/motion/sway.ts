import { MathUtils, Quaternion, Vector3 } from 'three'
import { ramp } from './curve'
import { type Figure, hang, type Posture, type Sway } from './puppet'

const GRAVITY = 9.81
/** What trails on the floor lies this high on it, metres: an ear is broad, and lies on its fold. */
const LIES = 0.033

/** How much of its swing is left to what lies on something that it hasn't slipped off: hair would swing through her neck. */
const CAUGHT = 0.1
/** What has swung so far hangs free, radians. */
const HANGS = 1.1

const STILL = new Quaternion()

interface Link {
  readonly joint: number
  readonly sway: Sway
  /** From the joint to the next one, or to the tip, at rest. */
  readonly bone: Vector3
  readonly tip: Vector3
  readonly speed: Vector3
  started: boolean
}

/**
 * What trails behind: ears, a tail, a medal. The end of every bone is a weight on a spring that is drawn to where the
 * pose wants it, so it starts late, swings past and settles. Call `follow` in steps of equal, small length.
 */
export class Trailing {
  private readonly links: Link[]
  /** The turns that the pose gave to links whose own bones have been left behind. */
  private readonly posed = new Map<number, Quaternion>()

  constructor(private readonly rig: Omit<Figure, 'limbs'>) {
    this.links = Object.values(rig.puppet.chains).flatMap(({ joints, tip, sway }) => {
      if (!sway) return []
      return joints.map((name, i) => {
        const joint = rig.find(name)
        const next = joints[i + 1]
        const end = next === undefined ? new Vector3(...tip) : rig.rest[rig.find(next)]
        return {
          joint,
          sway,
          bone: end.clone().sub(rig.rest[joint]),
          tip: new Vector3(),
          speed: new Vector3(),
          started: false,
        }
      })
    })
  }

  /** Moves the trailing bones on by `dt` seconds and writes them into the posture; `hold` (0 to 1) keeps its pose. */
  follow(posture: Posture, dt: number, hold = 0): void {
    for (const link of this.links) {
      const { joint, sway } = link
      const parent = this.rig.parent[joint]
      const posed = posture.turn[joint]
      // The pose's own bend, on a parent that has been left behind itself.
      const bend = (this.posed.get(parent) ?? posture.turn[parent]).clone().invert().multiply(posed)
      this.posed.set(joint, posed.clone())
      hang(this.rig, posture, joint)
      posed.copy(posture.turn[parent]).multiply(bend)
      const at = posture.at[joint]
      const wanted = link.bone.clone().applyQuaternion(posed)
      const freed = this.freed(link, posture)
      this.swing(link, at, wanted, posture.turn[parent], dt, freed)

      const away = turnBetween(wanted, link.tip.clone().sub(at))
      const limit = MathUtils.degToRad(sway.limit)
      const angle = away.angleTo(STILL)
      // Softly held back near the limit, so that it never stops dead.
      const allowed = angle < 1e-6 ? 1 : (limit * Math.tanh(angle / limit)) / angle
      const swung = STILL.clone().slerp(away, allowed * (1 - hold) * MathUtils.lerp(CAUGHT, 1, freed))
      if (sway.opens) posed.premultiply(opened(posed, sway.opens, swung.angleTo(STILL)))
      const end = wanted.clone().applyQuaternion(swung)
      posed.premultiply(at.y + end.y < LIES ? turnBetween(wanted, laid(end, at.y)) : swung)
    }
    this.posed.clear()
  }

  /** How much of its weight pulls a link off what it lies on, 0..1. Only that way: on her side hair stays put. */
  private freed({ sway: { slips, off } }: Link, { turn }: Posture): number {
    if (!slips || !off) return 1
    const over = new Vector3(...off).normalize().applyQuaternion(turn[this.rig.find(slips.joint)])
    const lean = Math.asin(MathUtils.clamp(-over.y, -1, 1))
    return ramp(MathUtils.radToDeg(lean), slips.from, slips.to)
  }

  private swing(
    link: Link,
    at: Vector3,
    wanted: Vector3,
    carrier: Quaternion,
    dt: number,
    freed: number,
  ): void {
    const { rate, damping, weight, off } = link.sway
    const goal = at.clone().add(wanted)
    if (!link.started) {
      link.tip.copy(goal)
      link.started = true
    }
    const pull = (2 * Math.PI * rate) ** 2
    // Stiff parts hang as drawn at rest already: only the floor's change of direction pulls on them.
    const held = off ? new Vector3() : new Vector3(0, 1, 0).applyQuaternion(carrier)
    const hang = held.sub(new Vector3(0, 1, 0))
    const force = goal
      .clone()
      .sub(link.tip)
      .multiplyScalar(pull)
      .addScaledVector(hang, GRAVITY * weight * freed)
    force.addScaledVector(link.speed, -2 * damping * 2 * Math.PI * rate)
    link.speed.addScaledVector(force, dt)
    const old = link.tip.clone()
    const reached = link.tip.addScaledVector(link.speed, dt).sub(at).setLength(link.bone.length())
    if (off) heldOff(reached, wanted, new Vector3(...off).applyQuaternion(carrier))
    // Thrown far out it is stopped there: beyond, there would be no telling on which side it comes back.
    const most = MathUtils.degToRad(Math.min(150, 2 * link.sway.limit))
    const away = wanted.angleTo(reached)
    if (away > most) {
      const back = STILL.clone().slerp(turnBetween(wanted, reached), most / away)
      reached.copy(wanted).applyQuaternion(back)
    }
    link.tip.copy(reached).add(at)
    link.speed.subVectors(link.tip, old).divideScalar(dt)
  }
}

/** Keeps a bone from going deeper into what it lies on than it does as posed; `off` is where that faces. */
function heldOff(bone: Vector3, posed: Vector3, off: Vector3): void {
  const depth = posed.dot(off) - bone.dot(off)
  if (depth > 0) bone.addScaledVector(off, depth).setLength(posed.length())
}

/** A turn about what hangs down at rest, once it has swung off what it lay on by so much, radians. */
function opened(posed: Quaternion, degrees: number, off: number): Quaternion {
  const axis = new Vector3(0, -1, 0).applyQuaternion(posed)
  return new Quaternion().setFromAxisAngle(axis, MathUtils.degToRad(degrees * ramp(off, 0, HANGS)))
}

function turnBetween(from: Vector3, to: Vector3): Quaternion {
  return new Quaternion().setFromUnitVectors(from.clone().normalize(), to.clone().normalize())
}

/** A bone that would go through the floor, folded out over it the way it leans already. */
function laid(bone: Vector3, height: number): Vector3 {
  const length = bone.length()
  const drop = Math.min(length, Math.max(0, height - LIES))
  return bone
    .clone()
    .setY(0)
    .setLength(Math.sqrt(length ** 2 - drop ** 2))
    .setY(-drop)
}
