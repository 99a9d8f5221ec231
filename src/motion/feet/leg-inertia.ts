import { Matrix4, Quaternion, Vector3 } from 'three'
import { type Fading, JointInertia } from '../../hands/inertia/joint-inertia'
import { turnOf } from '../../skeleton/frames'
import { type Leg, lowestEdge } from './foot-reading'
import { moveAbout, solveLeg } from './leg-solver'
import { bendOf } from './legs'
import type { PoseDraft } from './pose-draft'

const SETTLING: Fading = Object.freeze({ omega: 9, zeta: 1 })

/**
 * How fast placing her feet may turn a leg's part against its source, rad/s. What the source does by itself is its
 * own: landing from a jump her knees give at once.
 */
const LEAP = Object.freeze({
  /** Beyond twice the speed that it had, */
  more: 10,
  /** and at all. */
  most: 16,
})
/** How a planted foot still gets to its place: from so near on (metres) no faster than this (m/s). */
const UNSEEN = Object.freeze({ from: 0.04, pace: 0.12 })

/** Thigh, shin or foot. */
interface Segment {
  readonly bones: readonly number[]
  /** The bone that turns as the whole segment does. */
  readonly whole: number
  readonly inertia: JointInertia
  /** How its source has it, before her feet are placed. */
  readonly source: Quaternion
  /** From there to how it is given. */
  readonly change: Quaternion
  /** How fast that changes, rad/s. */
  pace: number
  /** From how it is given to how it is shown. */
  readonly offset: Quaternion
}

const ankle = new Vector3()
const shown = new Vector3()
const joint = new Vector3()
const place = new Vector3()
const along = new Vector3()
const turn = new Quaternion()
const before = new Quaternion()
const move = new Matrix4()

/**
 * Carries a leg over a switch of what drives it: it goes on as it was last seen to move, and settles onto its new
 * way. Without a step in that way it is shown exactly as it is given. It answers to leaps, whatever the speed; `LegPace`
 * to speed. Left to that one alone, her knees and feet changed their speed abruptly a tenth more often.
 */
export class LegInertia {
  private readonly segments: readonly Segment[]
  /** From the ankle's place to where it is shown, metres. */
  private readonly off = new Vector3()
  /** Where the ankle was last given, and where it was shown. */
  private readonly given = new Vector3()
  private readonly at = new Vector3()
  /** What a foot that has just left the floor still lags behind its leg's swing, metres. */
  private readonly lag = new Vector3()

  constructor(private readonly leg: Leg) {
    const { thigh, shin, foot } = leg
    this.segments = [segmentOf(thigh, thigh.at(-1)!), segmentOf(shin, shin[0]), segmentOf(foot, foot[0])]
  }

  /** Forgets how it moved: the next frame shows as it is. */
  reset(): void {
    for (const { inertia } of this.segments) inertia.reset()
    this.off.set(0, 0, 0)
    this.lag.set(0, 0, 0)
  }

  /** Whether it still settles. */
  moving(): boolean {
    return this.segments.some(isActive) || this.off.lengthSq() > 0
  }

  /** Remembers how the source has the leg. */
  read({ world }: PoseDraft): void {
    for (const { whole, source } of this.segments) turnOf(world[whole], source)
  }

  /** Takes a pose `dt` seconds after the last one. `planted`: the foot bears her; `stands`: on her feet alone. */
  apply(draft: PoseDraft, dt: number, switched: boolean, planted: boolean, stands: boolean): void {
    const { leg, off, lag, segments } = this
    const { world } = draft
    ankle.setFromMatrixPosition(world[leg.foot[0]])
    const leaps = switched || this.isTakenOver() || this.leaps(world, dt)
    this.given.copy(ankle)
    for (const { whole, inertia, offset } of segments) {
      turnOf(world[whole], turn)
      offset.copy(inertia.step(turn, dt, leaps, SETTLING)).multiply(turn.invert())
    }
    if (!this.moving()) {
      this.at.copy(ankle)
      lag.set(0, 0, 0)
      return
    }
    draft.touch(leg)
    const edge = lowestEdge(world, leg)
    if (segments.some(isActive)) swing(world, segments)
    shown.setFromMatrixPosition(world[leg.foot[0]]).sub(ankle)
    const risen = lowestEdge(world, leg)
    // A planted foot stays as low as it is.
    const sunk = planted && risen > edge ? edge - risen : Math.max(0, Math.min(0, edge) - risen)
    const away = Math.hypot(shown.x, shown.z)
    // The last bit that a planted foot is off, it makes up unseen.
    const unseen = UNSEEN.pace * dt
    if (!planted) {
      lag.clampLength(0, Math.max(0, lag.length() - unseen))
      off.copy(shown).setY(0).add(lag)
    } else {
      if (leaps) off.copy(stands ? this.at.sub(ankle) : shown).setY(0)
      else off.clampLength(0, Math.max(0, Math.min(off.length() - unseen, Math.max(away, UNSEEN.from))))
      lag.subVectors(off, shown).setY(0)
    }
    ankle.add(off).setY(ankle.y + shown.y + sunk)
    this.at.copy(solveLeg(world, leg, ankle, bendOf(world, leg)))
  }

  /** Whether the pose begins where the leg was shown: what it settles by is in it already, and would count twice. */
  private isTakenOver(): boolean {
    const { at, given } = this
    if (!this.moving() || at.distanceTo(given) < UNSEEN.from) return false
    return ankle.distanceTo(at) < ankle.distanceTo(given)
  }

  /** Whether placing her feet threw the leg out of its way. */
  private leaps(world: readonly Matrix4[], dt: number): boolean {
    let leaps = false
    for (const segment of this.segments) {
      const { whole, source, change } = segment
      before.copy(change)
      turnOf(world[whole], change).multiply(source.invert())
      const pace = before.angleTo(change) / dt
      leaps ||= pace > Math.min(2 * segment.pace + LEAP.more, LEAP.most)
      segment.pace = pace
    }
    return leaps
  }
}

const segmentOf = (bones: readonly number[], whole: number): Segment => ({
  bones,
  whole,
  inertia: new JointInertia(false),
  source: new Quaternion(),
  change: new Quaternion(),
  pace: 0,
  offset: new Quaternion(),
})

const isActive = ({ inertia }: Segment): boolean => inertia.active()

/** Turns a leg's segments by their offsets, each from where the one above it ends. */
function swing(world: readonly Matrix4[], segments: readonly Segment[]): void {
  place.setFromMatrixPosition(world[segments[0].bones[0]])
  for (const [k, { bones, offset }] of segments.entries()) {
    joint.setFromMatrixPosition(world[bones[0]])
    const next = segments[k + 1]
    if (next) along.setFromMatrixPosition(world[next.bones[0]]).sub(joint).applyQuaternion(offset)
    moveAbout(joint, place, move.makeRotationFromQuaternion(offset))
    for (const i of bones) world[i].premultiply(move)
    place.add(along)
  }
}
