import { Matrix4, Quaternion, Vector3 } from 'three'
import { turnOf } from '../../skeleton/frames'
import type { Leg } from './foot-reading'
import { moveAbout } from './leg-solver'
import type { PoseDraft } from './pose-draft'

/** So fast, beyond what its source does by itself, a joint of her leg gets to where it is placed, m/s. */
const FASTEST = 4.2

/** Thigh, shin or foot. */
interface Segment {
  readonly bones: readonly number[]
  /** The bone that turns as the whole segment does. */
  readonly whole: number
  /** The bone at its lower end. */
  readonly end: number
  /** How it was last shown. */
  readonly turn: Quaternion
  /** Where its lower end was last shown, and where the source had it. */
  readonly shown: Vector3
  readonly source: Vector3
  /** How far the source moved its lower end since the last frame, metres. */
  own: number
}

const place = new Vector3()
const joint = new Vector3()
const along = new Vector3()
const turn = new Quaternion()
const wanted = new Quaternion()
const move = new Matrix4()

/**
 * Bounds how far a leg moves in a frame, whoever placed it: where a step, a seat and a folded knee meet, a foot or a
 * knee may be told to be elsewhere from one frame to the next. The leg then turns there by and by. The last word on it,
 * after `LegInertia`, which settles and keeps no limit.
 */
export class LegPace {
  private readonly segments: readonly Segment[]
  private known = false
  /** It hasn't got to its place yet. */
  behind = false

  constructor({ thigh, shin, foot, ball }: Leg) {
    const segment = (bones: readonly number[], whole: number, end: number): Segment => ({
      bones,
      whole,
      end,
      turn: new Quaternion(),
      shown: new Vector3(),
      source: new Vector3(),
      own: 0,
    })
    this.segments = [
      segment(thigh, thigh.at(-1)!, shin[0]),
      segment(shin, shin[0], foot[0]),
      segment(foot, foot[0], ball ?? foot.at(-1)!),
    ]
  }

  reset(): void {
    this.known = this.behind = false
  }

  /** Remembers how the source moves the leg by itself. */
  read({ world }: PoseDraft): void {
    for (const segment of this.segments) {
      place.setFromMatrixPosition(world[segment.end])
      segment.own = place.distanceTo(segment.source)
      segment.source.copy(place)
    }
  }

  /** Takes a leg `dt` seconds after the last one. `thrown`: a clip moves it, as fast as it likes. */
  apply(draft: PoseDraft, leg: Leg, dt: number, thrown: boolean): void {
    const { world } = draft
    let share = 1
    if (this.known)
      for (const { end, shown, own } of this.segments) {
        const most = FASTEST * dt + (thrown ? own : 0)
        share = Math.min(share, most / place.setFromMatrixPosition(world[end]).distanceTo(shown))
      }
    this.behind = share < 1
    if (this.behind) {
      draft.touch(leg)
      this.turnBack(world, share)
    }
  }

  /** Remembers how the leg is shown. */
  keep({ world }: PoseDraft): void {
    this.known = true
    for (const { whole, end, turn, shown } of this.segments) {
      turnOf(world[whole], turn)
      shown.setFromMatrixPosition(world[end])
    }
  }

  /** Turns each part of the leg only a share of its way, from where the one above it ends. */
  private turnBack(world: readonly Matrix4[], share: number): void {
    place.setFromMatrixPosition(world[this.segments[0].bones[0]])
    for (const { bones, whole, end, turn: before } of this.segments) {
      turnOf(world[whole], wanted)
      turn.slerpQuaternions(before, wanted, share).multiply(wanted.invert())
      joint.setFromMatrixPosition(world[bones[0]])
      along.setFromMatrixPosition(world[end]).sub(joint).applyQuaternion(turn)
      moveAbout(joint, place, move.makeRotationFromQuaternion(turn))
      for (const i of bones) world[i].premultiply(move)
      place.add(along)
    }
  }
}
