import { MathUtils, Quaternion, Vector3 } from 'three'
import { decay } from '../../skeleton/talk-smooth'
import { fromRotvec, rotvec } from '../turns'

/** How a joint's offset dies away: rate in radians a second, and damping; below 1 it overshoots a little. */
export interface Fading {
  readonly omega: number
  readonly zeta: number
}

const LIMITS = Object.freeze({
  /** An announced switch counts for a joint whose target leaves its path by more than this, degrees. */
  switched: 2.5,
  /** The least step that counts unannounced, and the same right after a switch, degrees. */
  jump: 5,
  freshJump: 25,
  /** How much a joint's speed may change between two frames by its own motion, radians a second. */
  speedChange: 8,
  /** The most speed that one switch hands over, and the most that an offset has, radians a second. */
  handedOver: 4,
  speed: 12,
  offset: 120 * MathUtils.DEG2RAD,
})
/** An offset smaller and slower than this is gone, radians and radians a second. */
const GONE = Object.freeze({ offset: 1e-4, speed: 1e-3 })
/** Squares of both that add up to less are no longer reckoned with: nearly every joint is at rest nearly always. */
const FORGOTTEN = 1e-20

const target = new Quaternion()
const path = new Quaternion()
const turn = new Quaternion()
const raw = new Vector3()
const change = new Vector3()

/**
 * Carries one joint over a switch of what drives it. The step becomes an offset that dies away, so that neither
 * the pose nor its speed breaks; without a switch the joint shows exactly what it is given.
 */
export class JointInertia {
  /** The rotation last shown. */
  readonly out = new Quaternion()
  /** Rotations as vectors, radians, and speeds a second. */
  private readonly offset = new Vector3()
  private readonly offsetSpeed = new Vector3()
  private readonly last = new Quaternion()
  private readonly speed = new Vector3()
  private readonly lastRaw = new Vector3()
  private readonly speedBefore = new Vector3()
  private hasRaw = false
  private started = false
  private fresh = false
  private tuning: Fading | null = null

  /** A watched joint also catches steps that nobody announced. */
  constructor(private readonly watch = true) {}

  /** Forgets everything: the next step shows its target as it is. */
  reset(): void {
    this.started = false
    this.fresh = false
    this.hasRaw = false
    this.speed.set(0, 0, 0)
    this.forgetOffset()
  }

  /** Shows the target of the next frame, `dt` seconds later. `tuning` counts from the next switch on. */
  step(wanted: Quaternion, dt: number, switched: boolean, tuning: Fading): Quaternion {
    target.copy(wanted).normalize()
    if (!this.started) {
      this.reset()
      this.started = true
      this.last.copy(target)
      return this.out.copy(target)
    }
    const d = MathUtils.clamp(dt, 0.0001, 0.1)
    rotvec(turn.copy(this.last).invert().premultiply(target), raw).divideScalar(d)
    fromRotvec(change.copy(this.speed).multiplyScalar(d), path).multiply(this.last)
    const jump = this.isJump(path.angleTo(target) * MathUtils.RAD2DEG, d, switched)
    if (switched || jump || !this.tuning) this.tuning = tuning

    if (this.offset.lengthSq() + this.offsetSpeed.lengthSq() > FORGOTTEN) this.decayOffset(d, this.tuning)
    else this.forgetOffset()
    if (jump) this.takeJump(d)
    else this.follow()
    if (this.offset.length() > LIMITS.offset) {
      const scale = LIMITS.offset / this.offset.length()
      this.offset.multiplyScalar(scale)
      this.offsetSpeed.multiplyScalar(scale)
    }
    this.last.copy(target)
    return fromRotvec(this.offset, this.out).multiply(target).normalize()
  }

  /** Whether it still shows something else than its target. */
  active(): boolean {
    return this.offset.length() > GONE.offset || this.offsetSpeed.length() > GONE.speed
  }

  private isJump(off: number, d: number, switched: boolean): boolean {
    if (switched && off > LIMITS.switched) return true
    if (!this.watch) return false
    if (this.fresh) return off > LIMITS.freshJump
    // All that its own motion can do in a frame is to turn back at once, and a little more.
    const own = (2 * this.speed.length() + LIMITS.speedChange) * d * MathUtils.RAD2DEG
    return off > Math.max(LIMITS.jump, own)
  }

  private forgetOffset(): void {
    this.offset.set(0, 0, 0)
    this.offsetSpeed.set(0, 0, 0)
  }

  private decayOffset(d: number, { omega, zeta }: Fading): void {
    for (const axis of ['x', 'y', 'z'] as const) {
      const [offset, speed] = decay(this.offset[axis], this.offsetSpeed[axis], d, omega, zeta)
      this.offset[axis] = offset
      this.offsetSpeed[axis] = speed
    }
  }

  /** Goes on along the old path, no faster than a switch hands over, and leaves the rest to the offset. */
  private takeJump(d: number): void {
    change.copy(this.speed).clampLength(0, LIMITS.handedOver).multiplyScalar(d)
    fromRotvec(change, path).multiply(this.last)
    fromRotvec(this.offset, turn).multiply(path).multiply(path.copy(target).invert())
    rotvec(turn, this.offset)
    this.speedBefore.copy(this.speed)
    this.fresh = true
    this.hasRaw = false
  }

  private follow(): void {
    if (this.fresh) {
      // Only now is the new motion's speed known: what she loses by it goes into the offset.
      this.speed.copy(raw)
      this.offsetSpeed.add(change.subVectors(this.speedBefore, raw).clampLength(0, LIMITS.handedOver))
      this.offsetSpeed.clampLength(0, LIMITS.speed)
    } else if (this.hasRaw) this.speed.addVectors(raw, this.lastRaw).multiplyScalar(0.5)
    else this.speed.copy(raw)
    this.fresh = false
    this.lastRaw.copy(raw)
    this.hasRaw = true
  }
}
