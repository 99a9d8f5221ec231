import { Matrix4, type Object3D, Quaternion, Vector3 } from 'three'
import type { Avatar3D } from '../../renderer/avatar3d'
import type { AvatarHangingHair as HangingHair } from '../../renderer/slots'
import { RestCarrier } from '../rest-carrier'
import { type Cone, type HairJoint, type HairRest, HairStrands } from './hair-strands'

/** Something that her hair lies on. */
interface Support {
  readonly carrier: RestCarrier
  readonly rest: HairRest
  readonly now: Cone
}

/** Shrunk to nothing, hair would have no sides for the light to fall on. */
const LEAST = 1e-3

const turned = new Matrix4()
const size = new Vector3()
const headTurn = new Quaternion()

/**
 * Hangs her hair from her head. Poses and clips know nothing of the joints that carry it, and their own matrices stay as
 * at rest: only their world matrices are written, and by nobody else.
 */
export class AvatarHangingHair implements HangingHair {
  private readonly toModel: Matrix4
  private readonly head: RestCarrier
  private readonly supports: readonly Support[]
  /** The joints at rest, model space. */
  private readonly rests: readonly Matrix4[]
  private readonly strands: HairStrands

  /**
   * To be made while she stands as she was loaded.
   * @param joints Parents before children.
   */
  constructor(
    private readonly model: Object3D,
    head: Object3D,
    private readonly joints: readonly Object3D[],
  ) {
    model.updateWorldMatrix(true, true)
    this.toModel = model.matrixWorld.clone().invert()
    this.head = new RestCarrier(head, model.matrixWorld)
    this.supports = supportsOf(model)
    this.rests = joints.map(({ matrixWorld }) => this.toModel.clone().multiply(matrixWorld))
    this.strands = new HairStrands(
      joints.map(({ parent, userData }, i) => ({
        at: new Vector3().setFromMatrixPosition(this.rests[i]),
        above: joints.indexOf(parent!),
        ...(userData.avatarHair as HairJoint),
      })),
      this.supports.map(({ now }) => now),
    )
    for (const joint of joints) joint.matrixWorldAutoUpdate = false
  }

  update(now: number): void {
    const { model, toModel, head, strands } = this
    toModel.copy(model.matrixWorld).invert()
    head.update(toModel)
    for (const { carrier, rest, now } of this.supports) {
      carrier.update(toModel)
      now.from.fromArray(rest.from).applyMatrix4(carrier.matrix)
      now.to.fromArray(rest.to).applyMatrix4(carrier.matrix)
    }
    headTurn.setFromRotationMatrix(head.matrix)
    strands.update(now, head.matrix, headTurn)
    for (let i = 0; i < this.joints.length; i++) {
      const { seenAt, turn, seen } = strands.pieces[i]
      this.joints[i].matrixWorld
        .copy(this.rests[i])
        .setPosition(0, 0, 0)
        .premultiply(turned.compose(seenAt, turn, size.setScalar(Math.max(LEAST, seen))))
        .premultiply(model.matrixWorld)
    }
  }
}

/** The layer for a character whose hair has joints that hang. */
export function hangingHair({ model, bones }: Pick<Avatar3D, 'model' | 'bones'>): AvatarHangingHair | null {
  const joints: Object3D[] = []
  model?.traverse((node) => {
    if (node.userData.avatarHair) joints.push(node)
  })
  return joints.length && bones.head ? new AvatarHangingHair(model!, bones.head, joints) : null
}

function supportsOf(model: Object3D): Support[] {
  const supports: Support[] = []
  model.traverse((bone) => {
    const rests: readonly HairRest[] = bone.userData.avatarHairRests ?? []
    for (const rest of rests) {
      const { from, to } = rest
      supports.push({
        carrier: new RestCarrier(bone, model.matrixWorld),
        rest,
        now: {
          from: new Vector3().fromArray(from),
          to: new Vector3().fromArray(to),
          radii: [from[3], to[3]],
          soft: rest.soft,
        },
      })
    }
  })
  return supports
}
