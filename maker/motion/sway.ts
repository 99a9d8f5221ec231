import { MathUtils, Quaternion, Vector3 } from 'three'
import { fleshOf, type HungFlesh, place } from './flesh'
import { type Figure, hang, type Posture, type Sway } from './puppet'

const GRAVITY = 9.81
const STILL = new Quaternion()

interface Link {
  readonly joint: number
  readonly sway: Sway
  /** From the joint to the next one, or to the tip, at rest. */
  readonly bone: Vector3
  readonly tip: Vector3
  readonly speed: Vector3
  readonly against: HungFlesh | undefined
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
      const [against] = fleshOf(rig, sway.against ? [sway.against] : [])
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
          against,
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
      this.pull(link, at, wanted, posture.turn[parent], dt)
      const end = swung(sway, wanted, link.tip.clone().sub(at), 1 - hold)
      if (link.against) keepOff(end, place(link.against, posture, new Vector3()).sub(at), link.against.radius)
      if (at.y + end.y < sway.lies) laid(end, at.y - sway.lies)
      posed.premultiply(turnBetween(wanted, end))
    }
    this.posed.clear()
  }

  private pull(link: Link, at: Vector3, wanted: Vector3, carrier: Quaternion, dt: number): void {
    const { rate, damping, weight, limit } = link.sway
    const goal = at.clone().add(wanted)
    if (!link.started) {
      link.tip.copy(goal)
      link.started = true
    }
    const pull = (2 * Math.PI * rate) ** 2
    // It hangs as drawn at rest already: only the floor's change of direction pulls on it.
    const hang = new Vector3(0, 1, 0).applyQuaternion(carrier).sub(new Vector3(0, 1, 0))
    const force = goal
      .clone()
      .sub(link.tip)
      .multiplyScalar(pull)
      .addScaledVector(hang, GRAVITY * weight)
    force.addScaledVector(link.speed, -2 * damping * 2 * Math.PI * rate)
    link.speed.addScaledVector(force, dt)
    const old = link.tip.clone()
    const reached = link.tip.addScaledVector(link.speed, dt).sub(at).setLength(link.bone.length())
    // Thrown far out it is stopped there: beyond, there would be no telling on which side it comes back.
    const most = MathUtils.degToRad(Math.min(150, 2 * limit))
    const away = wanted.angleTo(reached)
    if (away > most) {
      const back = STILL.clone().slerp(turnBetween(wanted, reached), most / away)
      reached.copy(wanted).applyQuaternion(back)
    }
    link.tip.copy(reached).add(at)
    link.speed.subVectors(link.tip, old).divideScalar(dt)
  }
}

/**
 * Where a bone has swung, or a share of the way there. `wanted` and `reached` are the ways from its joint to where its
 * pose has its end and to where its weight is.
 */
function swung(sway: Sway, wanted: Vector3, reached: Vector3, share: number): Vector3 {
  const away = turnBetween(wanted, reached)
  const angle = away.angleTo(STILL)
  const rises = reached.clone().normalize().sub(wanted.clone().normalize()).normalize().y
  const limit = MathUtils.degToRad(MathUtils.lerp(sway.limit, sway.flies, Math.max(0, rises)))
  // Softly held back near the limit, so that it never stops dead.
  const allowed = angle < 1e-6 ? 1 : (limit * Math.tanh(angle / limit)) / angle
  return wanted.clone().applyQuaternion(STILL.clone().slerp(away, allowed * share))
}

/** Turns a bone until its end is out of a ball; `middle` is the way there from the bone's joint. */
function keepOff(bone: Vector3, middle: Vector3, radius: number): void {
  const length = bone.length()
  // Put back to its length it may be inside again, by less each time.
  for (let pass = 0; pass < 4 && bone.distanceTo(middle) < radius; pass++)
    bone.sub(middle).setLength(radius).add(middle).setLength(length)
}

const turnBetween = (from: Vector3, to: Vector3): Quaternion =>
  new Quaternion().setFromUnitVectors(from.clone().normalize(), to.clone().normalize())

/** Folds a bone that would go through the floor, `height` below its joint, out over it the way it leans already. */
function laid(bone: Vector3, height: number): void {
  const length = bone.length()
  const drop = Math.min(length, Math.max(0, height))
  bone
    .setY(0)
    .setLength(Math.sqrt(length ** 2 - drop ** 2))
    .setY(-drop)
}
