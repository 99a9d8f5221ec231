import { MathUtils, Quaternion, Vector3 } from 'three'
import { freed, GRAVITY, springOf, swing, swingLeft, turnBetween } from '../../src/motion/hanging'
import { type Figure, hang, type Posture, type Sway } from './puppet'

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
      const free = sway.slips ? freed(sway, posture.turn[this.rig.find(sway.slips.joint)]) : 1
      this.pull(link, at, wanted, posture.turn[parent], dt, free)

      const reached = link.tip.clone().sub(at)
      swing(sway, posed, wanted, reached, (1 - hold) * swingLeft(free), at.y)
    }
    this.posed.clear()
  }

  private pull(
    link: Link,
    at: Vector3,
    wanted: Vector3,
    carrier: Quaternion,
    dt: number,
    free: number,
  ): void {
    const { rate, damping, weight, off, beside } = link.sway
    const goal = at.clone().add(wanted)
    if (!link.started) {
      link.tip.copy(goal)
      link.started = true
    }
    const pull = springOf(link.sway)
    // Stiff parts hang as drawn at rest already: only the floor's change of direction pulls on them.
    const held = off ? new Vector3() : new Vector3(0, 1, 0).applyQuaternion(carrier)
    const hang = held.sub(new Vector3(0, 1, 0))
    const force = goal
      .clone()
      .sub(link.tip)
      .multiplyScalar(pull)
      .addScaledVector(hang, GRAVITY * weight * free)
    force.addScaledVector(link.speed, -2 * damping * 2 * Math.PI * rate)
    link.speed.addScaledVector(force, dt)
    const old = link.tip.clone()
    const reached = link.tip.addScaledVector(link.speed, dt).sub(at).setLength(link.bone.length())
    for (const side of [off, beside]) {
      if (side) heldOff(reached, wanted, new Vector3(...side).applyQuaternion(carrier))
    }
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
