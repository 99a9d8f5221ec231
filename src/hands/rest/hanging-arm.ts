import { MathUtils, type Matrix4, Quaternion, Vector3 } from 'three'
import { approach, ramp } from '../../skeleton/easing'
import { turnOf } from '../../skeleton/frames'
import { Spring } from '../../skeleton/talk-smooth'
import { type ArmBones, openingOf } from '../arm-bones'
import { type ArmHold, lowShare } from './arm-repose'
import type { ArmSamples, JointGap } from './arm-samples'
import type { HullField } from './hull-field'

/** An arm that moves faster than the first loses its share of rest, all of it from the second on. Arm lengths a second. */
const SPEED = [1.5, 3] as const
/** Over how long that speed is followed, ms. */
const SPEED_TAU = 80
/** How quickly an arm comes to rest and is let go, and how quickly its opening follows, radians a second. */
const OMEGA = Object.freeze({ settle: 8, release: 14, aim: 16 })
/** What is opened further for her clothes changes by no more than this, degrees a second. */
const CLIMB = 60
/** So that her hand stands no farther out than at rest, an arm may hang this much closer than in her stance, degrees. */
const INSIDE = 12
/** With its forearm splayed by the first none of that, by the second all, degrees. */
const INSIDE_SPLAY = [35, 22] as const
/** How far past the wanted opening a clear one is looked for, degrees. */
const REACH = 25
/** How far into its margins an arm may come while its opening catches up, metres. */
const SLACK = 0.011
/** Less of a share than this is none; and with less than that nothing is eased yet. */
const SHARE = Object.freeze({ none: 0.001, new: 0.01 })
const HALVINGS = 12
/** Out of what her hands are led round they stay by so much, metres: nearer, they would be pushed. */
const UNPUSHED = 0.001

/** What an arm hangs beside: her body with her clothes, and what her hands are led round at her hips, if anything. */
export interface Beside {
  readonly field: HullField
  readonly hips: JointGap | null
}

/** An arm as her stance has it. */
export interface StanceArm {
  readonly open: number
  readonly hand: Quaternion
  /** From elbow to wrist, a unit direction. */
  readonly forearm: Vector3
  /** How far her hand stands outside her outline, seen from the front, metres. */
  readonly front: number
  /** Its clearance there; negative where it lies in its margins already. */
  readonly gap: number
}

export function stanceArm(
  arm: ArmBones,
  matrices: readonly Matrix4[],
  samples: ArmSamples,
  beside: Beside,
): StanceArm {
  samples.read(matrices)
  const open = openingOf(arm, matrices)
  return {
    open,
    hand: turnOf(matrices[arm.hand], new Quaternion()),
    forearm: new Vector3()
      .setFromMatrixPosition(matrices[arm.hand])
      .sub(new Vector3().setFromMatrixPosition(matrices[arm.elbow]))
      .normalize(),
    front: samples.front(open, beside.field),
    gap: gapBeside(samples, open, beside),
  }
}

/** How far beyond its margins an arm is that is opened by so many degrees, metres. */
function gapBeside(samples: ArmSamples, degrees: number, { field, hips }: Beside): number {
  const { gap } = samples.clearance(degrees, field)
  return hips ? Math.min(gap, samples.jointGap(degrees, hips) - UNPUSHED) : gap
}

/** Follows how much one of her arms hangs at rest while a clip moves it, and how far it is to be opened then. */
export class HangingArm {
  private readonly wrist = new Vector3()
  /** Arm lengths a second. */
  private speed = 0
  private readonly share = new Spring(OMEGA.settle)
  private readonly aim = new Spring(OMEGA.aim)
  /** Degrees that it is opened further than wanted, to be clear; null before it was needed. */
  private extra: number | null = null

  /** The arm's share of rest in this frame, 0 to 1. It begins anew without the seconds since the last one. */
  follow(hold: ArmHold, wrist: Vector3, dt: number | null): number {
    if (dt === null) {
      this.speed = 0
      this.share.ready = false
      this.forget()
    } else if (dt > 0) {
      const speed = this.wrist.distanceTo(wrist) / dt / hold.length
      this.speed = approach(this.speed, speed, dt * 1000, SPEED_TAU)
    }
    if (dt !== 0) this.wrist.copy(wrist)
    const goal = lowShare(hold) * (1 - ramp(this.speed, SPEED))
    this.share.omega = goal < this.share.x ? OMEGA.release : OMEGA.settle
    const share = MathUtils.clamp(this.share.step(goal, dt ?? 0), 0, 1)
    if (share >= SHARE.none) return share
    this.forget()
    return 0
  }

  /** How far to open the arm that was just followed, degrees: as in her stance, or as its clearance needs. */
  opening(
    { splay }: ArmHold,
    stance: StanceArm,
    samples: ArmSamples,
    beside: Beside,
    dt: number | null,
  ): number {
    const gapAt = (degrees: number) => gapBeside(samples, degrees, beside)
    const isNew = this.share.x < SHARE.new
    if (isNew) this.aim.ready = false
    const want = this.aim.step(closest(splay, stance, samples, beside.field), dt ?? 0)
    // Her own stance may lie in its margins by what the lattice can't tell.
    const need = Math.min(0, stance.gap)
    const clear = gapAt(want) >= need ? want : halve(want, want + REACH, (degrees) => gapAt(degrees) >= need)
    const more = clear - want
    const most = CLIMB * (dt ?? 0)
    this.extra =
      this.extra === null || isNew ? more : this.extra + MathUtils.clamp(more - this.extra, -most, most)
    const open = want + this.extra
    if (open >= clear || gapAt(open) >= need - SLACK) return open
    return halve(open, clear, (degrees) => gapAt(degrees) >= need - SLACK)
  }

  private forget(): void {
    this.aim.ready = false
    this.extra = null
  }
}

/** Her stance's opening, or less where the clip's forearm would hold her hand farther out than it hangs there. */
function closest(splay: number, stance: StanceArm, samples: ArmSamples, field: HullField): number {
  const inside = INSIDE * ramp(splay, INSIDE_SPLAY)
  const isOut = (degrees: number) => samples.front(degrees, field) >= stance.front
  if (inside < 0.01 || samples.front(stance.open, field) <= stance.front + 0.001) return stance.open
  const least = stance.open - inside
  return isOut(least) ? least : halve(least, stance.open, isOut)
}

/** Where between two openings a condition begins to hold: it doesn't at the first, and is taken to at the second. */
function halve(from: number, to: number, holds: (degrees: number) => boolean): number {
  let [no, yes] = [from, to]
  for (let i = 0; i < HALVINGS; i++) {
    const middle = (no + yes) / 2
    if (holds(middle)) yes = middle
    else no = middle
  }
  return yes
}
