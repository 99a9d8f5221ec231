import { Matrix4, Quaternion, Vector3 } from 'three'
import { JointInertia, type Tuning } from '../../hands/joint-inertia'
import type { Frames } from '../../options/frames'
import { SIDES, type Sides } from '../../renderer/rig/sides'
import type { LegBones, TorsoRig } from '../torso-rig'
import { moveAbout } from './leg-solver'
import { framesFrom } from './legs'
import { perSide, turnOf } from './measures'

const SETTLING: Tuning = Object.freeze({ omega: 9, zeta: 1 })

/** The whole turns of a leg's segments in space. */
interface LegTurns {
  readonly thigh: JointInertia
  readonly shin: JointInertia
  readonly foot: JointInertia
}

const joint = new Vector3()
const place = new Vector3()
const turn = new Quaternion()
const move = new Matrix4()

/**
 * Carries her legs over a switch of what drives them: each goes on as it was last seen to move, and settles onto
 * its new way. Without a step in that way she is shown exactly what she is given.
 */
export class LegInertia {
  private readonly turns: Sides<LegTurns> = perSide(() => ({
    thigh: new JointInertia(),
    shin: new JointInertia(),
    foot: new JointInertia(),
  }))

  /** Forgets how she moved: the next frame shows as it is. */
  reset(): void {
    for (const side of SIDES) for (const inertia of Object.values(this.turns[side])) inertia.reset()
  }

  /** Whether a leg still settles. */
  moving(): boolean {
    return SIDES.some((side) => Object.values(this.turns[side]).some((inertia) => inertia.active()))
  }

  /**
   * The frames to show in place of these, `dt` seconds after the last ones. `world` holds their matrices and is
   * changed with them.
   */
  apply(
    rig: TorsoRig,
    legs: Sides<LegBones>,
    frames: Frames,
    world: readonly Matrix4[],
    dt: number,
    switched: boolean,
  ): Frames {
    const before = new Map<number, Matrix4>()
    for (const side of SIDES) {
      const { thigh, shin, foot } = legs[side]
      const turns = this.turns[side]
      const segments = [
        { bones: thigh, whole: thigh.at(-1)!, inertia: turns.thigh },
        { bones: shin, whole: shin[0], inertia: turns.shin },
        { bones: foot, whole: foot[0], inertia: turns.foot },
      ]
      const offsets = segments.map(({ whole, inertia }) => {
        turnOf(world[whole], turn)
        const shown = inertia.step(turn, dt, switched, SETTLING)
        return shown.clone().multiply(turn.invert())
      })
      if (!Object.values(turns).some((inertia) => inertia.active())) continue
      for (const i of [...thigh, ...shin, ...foot]) before.set(i, world[i].clone())
      place.setFromMatrixPosition(world[thigh[0]])
      segments.forEach(({ bones }, k) => {
        joint.setFromMatrixPosition(before.get(bones[0])!)
        const next = segments[k + 1]
        const end = next && new Vector3().setFromMatrixPosition(world[next.bones[0]]).sub(joint)
        moveAbout(joint, place, move.makeRotationFromQuaternion(offsets[k]))
        for (const i of bones) world[i].premultiply(move)
        if (end) place.add(end.applyQuaternion(offsets[k]))
      })
    }
    return before.size ? framesFrom(rig, frames, world, before) : frames
  }
}
