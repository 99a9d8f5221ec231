import { Matrix4, type Object3D } from 'three'
import type { Avatar3D } from '../renderer/avatar3d'
import { localName } from '../skeleton/bone-names'
import type { Frames } from '../skeleton/frames'
import { SIDES } from '../skeleton/sides'
import { PosedBones } from './posed-bones'

const moved = new Matrix4()
const above = new Matrix4()

/**
 * The arms of further rigs in the same model, such as her armour's. Gestures and guards know her own arms alone: a
 * gauntlet stayed behind by up to 10 cm.
 */
export class SecondArms {
  private readonly posed: PosedBones
  /** Places in the bone list: a bone, and hers of the same name. Parents come first. */
  private readonly pairs: readonly (readonly [second: number, own: number])[]

  constructor({ options, secondaryBoneRigs }: Pick<Avatar3D, 'options' | 'secondaryBoneRigs'>) {
    const bones = options?.bones ?? []
    const arms = new Set<Object3D>(
      secondaryBoneRigs.flatMap(({ boneGroups: { upperArm, lowerArm, hand } }) =>
        SIDES.flatMap((side) => [...upperArm[side], ...lowerArm[side], ...hand[side]]),
      ),
    )
    this.posed = new PosedBones(bones)
    this.pairs = bones.flatMap(({ node, name }, second) => {
      const own = arms.has(node) ? bones.findIndex((bone) => bone.name === localName(name)) : -1
      return own < 0 ? [] : [[second, own] as const]
    })
  }

  /** Moves each bone as hers was moved since the body had her in `frames`. World matrices must be up to date, and are afterwards. */
  follow(frames: Frames): void {
    if (!this.pairs.length) return
    const { bones, matrices } = this.posed.read(frames)
    for (const [second, own] of this.pairs) {
      const { node } = bones[second]
      moved.copy(matrices[own]).invert().premultiply(bones[own].node.matrixWorld).multiply(matrices[second])
      node.matrix.copy(above.copy(node.parent!.matrixWorld).invert()).multiply(moved)
      node.matrix.decompose(node.position, node.quaternion, node.scale)
      node.matrixAutoUpdate = false
      node.updateMatrixWorld(true)
    }
  }
}
