import { Matrix4, type Object3D, Quaternion, Vector3 } from 'three'
import type { Avatar3D } from '../../renderer/avatar3d'
import { type Frames, putInto } from '../../skeleton/frames'
import { SIDES } from '../../skeleton/sides'
import { isCollarbone } from '../wrists/twist-chains'
import type { HandModel } from './hand-anatomy'

/** A bone that the hand layer may write, and its place in the bone list. */
export interface TouchedBone {
  readonly node: Object3D
  readonly index: number
}

/** Every bone of her arms and hands that is under pose control, each once. */
export function touchedBones(
  avatar: Pick<Avatar3D, 'options' | 'boneGroups' | 'secondaryBoneRigs'>,
  hands: readonly HandModel[],
): TouchedBone[] {
  const { options, secondaryBoneRigs } = avatar
  const arms = new Set<Object3D>(
    [avatar, ...secondaryBoneRigs].flatMap(({ boneGroups: { upperArm, lowerArm, hand, finger } }) =>
      SIDES.flatMap((side) => [upperArm, lowerArm, hand, finger].flatMap((group) => group[side])),
    ),
  )
  for (const { joints } of hands) for (const { node } of joints) arms.add(node)
  return (options?.bones ?? []).flatMap(({ node, name }, index) => {
    const touched = arms.has(node) || SIDES.some((side) => isCollarbone(name, side))
    return touched ? [{ node, index }] : []
  })
}

/** Puts frames back on the touched bones. World matrices are for the caller to bring up. */
export function restoreBones(touched: readonly TouchedBone[], frames: Frames): void {
  for (const { node, index } of touched) {
    const frame = frames[index]
    if (!frame) continue
    putInto(node, frame)
    node.matrixAutoUpdate = false
  }
}

const carried = new Matrix4()
const carriedTurn = new Quaternion()
const turn = new Quaternion()
const place = new Vector3()

/**
 * How the touched bones stood at one moment on her chest, kept in place from frame to frame. Bones that lie beside it
 * in the rig are carried along: her body would leave her arms behind.
 */
export class BonePoses {
  private readonly turns: readonly Quaternion[]
  private readonly places: readonly Vector3[]
  /** Where her chest was then, in its parent's space. */
  private readonly chestThen = new Matrix4()

  constructor(
    private readonly touched: readonly TouchedBone[],
    private readonly chest: Object3D | null,
  ) {
    this.turns = touched.map(() => new Quaternion())
    this.places = touched.map(() => new Vector3())
  }

  /** Takes the bones as they are now. */
  take(): void {
    if (this.chest) this.chestThen.copy(this.chest.matrix)
    this.touched.forEach(({ node }, i) => {
      this.turns[i].copy(node.quaternion)
      this.places[i].copy(node.position)
    })
  }

  turnOf(i: number): Quaternion {
    return this.turns[i]
  }

  placeOf(i: number): Vector3 {
    return this.places[i]
  }

  /** Leaves the bones `k` of the way from here to where they are now, 0 to 1. */
  mixInto(k: number): void {
    const { chest } = this
    if (chest) carried.copy(this.chestThen).invert().premultiply(chest.matrix)
    carriedTurn.setFromRotationMatrix(carried)
    this.touched.forEach(({ node }, i) => {
      turn.copy(this.turns[i])
      place.copy(this.places[i])
      if (chest && node.parent === chest.parent) {
        turn.premultiply(carriedTurn)
        place.applyMatrix4(carried)
      }
      node.quaternion.slerp(turn, 1 - k)
      node.position.lerp(place, 1 - k)
      node.matrix.compose(node.position, node.quaternion, node.scale)
      node.matrixAutoUpdate = false
      node.matrixWorldNeedsUpdate = true
    })
  }
}
