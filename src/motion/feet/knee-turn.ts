import { type Matrix4, Quaternion, Vector3 } from 'three'
import type { Leg } from './foot-reading'
import { solveLeg } from './leg-solver'
import type { PoseDraft } from './pose-draft'

/** A knee turns about the line between hip and ankle no faster, m/s. */
const FASTEST = 2.4
/** With its ankle this near to the hip a folded leg has no such line, metres. */
const FOLDED = 0.2

const hip = new Vector3()
const ankle = new Vector3()
const along = new Vector3()
const side = new Vector3()
const across = new Vector3()
const arc = new Quaternion()

/**
 * Lets a knee turn to another side in its own time: a leg that passes its straightest may be told to bend the other
 * way from one frame to the next. Hip and foot stay where they are.
 */
export class KneeTurn {
  /** From the hip to the ankle and from that line to the knee, as last shown; unit vectors. */
  private readonly along = new Vector3()
  private readonly side = new Vector3()
  /** From the hip to the knee, metres. */
  private readonly thigh = new Vector3()
  private known = false
  /** It hasn't got to its side yet. */
  behind = false

  constructor(private readonly leg: Leg) {}

  reset(): void {
    this.known = this.behind = false
  }

  /** Takes a leg `dt` seconds after the last one, and turns it back by what is too fast. */
  apply(draft: PoseDraft, dt: number): void {
    const { leg } = this
    const { world } = draft
    const bent = measure(world, leg)
    this.behind = false
    if (bent === 0) {
      this.known = false
      return
    }
    if (this.known) {
      // Where the knee would be had the leg only swung, or had it stayed.
      if (hip.distanceTo(ankle) > FOLDED) this.side.applyQuaternion(arc.setFromUnitVectors(this.along, along))
      else this.side.copy(this.thigh).projectOnPlane(along).normalize()
      const most = (FASTEST * dt) / bent
      const angle = this.side.angleTo(side)
      if (angle > most) {
        across.crossVectors(this.side, side)
        if (across.lengthSq() < 1e-12) across.copy(along)
        side.copy(this.side).applyQuaternion(arc.setFromAxisAngle(across.normalize(), most))
        draft.touch(leg)
        solveLeg(world, leg, ankle, side)
        this.behind = true
      }
    }
    this.known = true
    this.along.copy(along)
    this.side.copy(side)
    this.thigh.setFromMatrixPosition(world[leg.shin[0]]).sub(hip)
  }
}

/** Reads a leg into `ankle`, `along` and `side`. Answers how far its knee is off the line, metres; 0 for a straight one. */
function measure(world: readonly Matrix4[], { thigh, shin, foot }: Leg): number {
  hip.setFromMatrixPosition(world[thigh[0]])
  ankle.setFromMatrixPosition(world[foot[0]])
  along.subVectors(ankle, hip).normalize()
  side.setFromMatrixPosition(world[shin[0]]).sub(hip)
  side.addScaledVector(along, -side.dot(along))
  const bent = side.length()
  if (bent < 1e-4) return 0
  side.divideScalar(bent)
  return bent
}
