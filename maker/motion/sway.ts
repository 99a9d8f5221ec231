import { MathUtils, Quaternion, Vector3 } from 'three'
import type { Chain, Posture, PuppetRig } from './puppet'

const GRAVITY = 9.81

interface Link {
  readonly joint: number
  readonly chain: Chain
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

  constructor(private readonly rig: PuppetRig) {
    this.links = Object.values(rig.puppet.chains).flatMap((chain) =>
      chain.joints.map((name, i) => {
        const joint = rig.find(name)
        const next = chain.joints[i + 1]
        const end = next === undefined ? new Vector3(...chain.tip) : rig.rest[rig.find(next)]!
        return {
          joint,
          chain,
          bone: end.clone().sub(rig.rest[joint]!),
          tip: new Vector3(),
          speed: new Vector3(),
          started: false,
        }
      }),
    )
  }

  /** Moves the trailing bones on by `dt` seconds and writes them into the posture; `hold` (0 to 1) keeps its pose. */
  follow(posture: Posture, dt: number, hold = 0): void {
    const before = new Quaternion()
    for (const link of this.links) {
      const { joint, chain } = link
      const parent = this.rig.parent[joint]!
      const posed = posture.turn[joint]!
      // The pose's own bend, on a parent that has been left behind itself.
      const bend = before.copy(this.posedParent(posture, parent)).invert().multiply(posed).clone()
      this.posed.set(joint, posed.clone())
      this.rig.hang(posture, joint)
      posed.copy(posture.turn[parent]!).multiply(bend)
      const at = posture.at[joint]!
      const wanted = link.bone.clone().applyQuaternion(posed)
      this.swing(link, at, wanted, posture.turn[parent]!, dt)

      const reached = link.tip.clone().sub(at)
      const limit = MathUtils.degToRad(chain.sway.limit)
      const away = new Quaternion().setFromUnitVectors(wanted.clone().normalize(), reached.normalize())
      const angle = 2 * Math.acos(Math.min(1, Math.abs(away.w)))
      // Softly held back near the limit, so that it never stops dead.
      const allowed = angle < 1e-6 ? 1 : (limit * Math.tanh(angle / limit)) / angle
      posed.premultiply(new Quaternion().slerp(away, allowed * (1 - hold)))
    }
    this.posed.clear()
  }

  private readonly posed = new Map<number, Quaternion>()

  private posedParent(posture: Posture, parent: number): Quaternion {
    return this.posed.get(parent) ?? posture.turn[parent]!
  }

  private swing(link: Link, at: Vector3, wanted: Vector3, carrier: Quaternion, dt: number): void {
    const { rate, damping, weight } = link.chain.sway
    const goal = at.clone().add(wanted)
    if (!link.started) {
      link.tip.copy(goal)
      link.started = true
    }
    const pull = (2 * Math.PI * rate) ** 2
    // At rest it already hangs as drawn: only the floor's change of direction pulls on it.
    const hang = new Vector3(0, 1, 0).applyQuaternion(carrier).sub(new Vector3(0, 1, 0))
    const force = goal
      .clone()
      .sub(link.tip)
      .multiplyScalar(pull)
      .addScaledVector(hang, GRAVITY * weight)
    force.addScaledVector(link.speed, -2 * damping * 2 * Math.PI * rate)
    link.speed.addScaledVector(force, dt)
    const old = link.tip.clone()
    link.tip.addScaledVector(link.speed, dt).sub(at).setLength(link.bone.length()).add(at)
    link.speed.subVectors(link.tip, old).divideScalar(dt)
  }
}
