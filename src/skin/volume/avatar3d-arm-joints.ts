import { type Object3D, Quaternion } from 'three'
import type { Avatar3D } from '../../renderer/avatar3d'
import type { BoneRecord } from '../../skeleton/frames'
import { SIDES } from '../../skeleton/sides'

interface Elbow {
  readonly upper: Object3D
  readonly fore: Object3D
  readonly helper: Object3D
  /** World rotations at rest, those of the arm turned round. */
  readonly upperRest: Quaternion
  readonly foreRest: Quaternion
  readonly helperRest: Quaternion
}

const upperTurn = new Quaternion()
const foreTurn = new Quaternion()
const parent = new Quaternion()

/**
 * Turns each elbow's own bone halfway between upper arm and forearm. It hangs under the forearm, and taking
 * the whole of the bend from there would pinch the sleeve.
 */
export class AvatarArmJoints {
  private readonly elbows: readonly Elbow[]

  constructor({ traits, options, bones }: Pick<Avatar3D, 'traits' | 'options' | 'bones'>) {
    const records = traits.flattenedArms ? (options?.bones ?? []) : []
    const named = (name: string) => records.find((record) => record.name === name)
    const of = (node: Object3D | null) => records.find((record) => record.node === node)
    this.elbows = SIDES.flatMap((side) => {
      // This one carries all of the arm's turn; the rig's own may be a twist bone with a part of it.
      const upper = named(`c_arm_stretch.${side}`) ?? of(bones.upperArm[side])
      const fore = of(bones.lowerArm[side])
      const helper = named(`father_elbow_share.${side}`)
      return upper && fore && helper ? [elbowOf(upper, fore, helper)] : []
    })
  }

  /** To be called when the arms are finished; any number of times a frame. */
  update(): void {
    for (const { upper, fore, helper, upperRest, foreRest, helperRest } of this.elbows) {
      upper.getWorldQuaternion(upperTurn).multiply(upperRest)
      fore.getWorldQuaternion(foreTurn).multiply(foreRest)
      upperTurn.slerp(foreTurn, 0.5).multiply(helperRest)
      helper.parent!.getWorldQuaternion(parent)
      helper.quaternion.copy(parent.invert().multiply(upperTurn))
      helper.matrix.compose(helper.position, helper.quaternion, helper.scale)
      helper.matrixAutoUpdate = false
      helper.updateMatrixWorld(true)
    }
  }
}

const elbowOf = (upper: BoneRecord, fore: BoneRecord, helper: BoneRecord): Elbow => ({
  upper: upper.node,
  fore: fore.node,
  helper: helper.node,
  upperRest: restOf(upper).invert(),
  foreRest: restOf(fore).invert(),
  helperRest: restOf(helper),
})

const restOf = ({ world }: BoneRecord): Quaternion => new Quaternion().setFromRotationMatrix(world)
