import { MathUtils, type Matrix4, Vector3 } from 'three'
import { namespaceOf } from '../skeleton/bone-names'
import { outwards, type Side, type Sides } from '../skeleton/sides'
import type { PosedBones } from './posed-bones'

/** An arm as indices into the bone list. */
export interface ArmBones {
  readonly side: Side
  /** The prefix of its rig's bone names; empty for her own rig. */
  readonly scope: string
  readonly shoulder: number
  readonly elbow: number
  readonly hand: number
  /** Those of its bones that hang from no other of them: a turn of the arm writes these. */
  readonly tops: readonly number[]
}

const ARM = /^(c_)?(arm|forearm|hand|index|middle|ring|pinky|thumb)/

/** The arms of every rig that she has on, her own first. */
export function armBones({ bones, above }: PosedBones): Sides<ArmBones[]> {
  const names = new Map(bones.map(({ name }, i) => [name, i]))
  const scopes = [...new Set(bones.map(({ name }) => namespaceOf(name)))].sort()
  const armsOf = (side: Side) =>
    scopes.flatMap((scope): ArmBones[] => {
      const place = (bone: string) => names.get(`${scope}${bone}.${side}`)
      const [shoulder, elbow, hand] = [place('c_arm_twist'), place('c_forearm_stretch'), place('hand')]
      if (shoulder === undefined || elbow === undefined || hand === undefined) return []
      const isOfArm = (i: number) => {
        const bone = bones[i]
        return (
          bone !== undefined &&
          namespaceOf(bone.name) === scope &&
          bone.name.endsWith(`.${side}`) &&
          ARM.test(bone.name.slice(scope.length))
        )
      }
      const tops = [...bones.keys()].filter((i) => isOfArm(i) && !isOfArm(above[i]))
      return [{ side, scope, shoulder, elbow, hand, tops }]
    })
  return { l: armsOf('l'), r: armsOf('r') }
}

/** How far an upper arm stands off the vertical in her frontal plane, degrees; outwards is positive. */
export function opening(shoulder: Vector3, elbow: Vector3, side: Side): number {
  return Math.atan2(outwards(side) * (elbow.x - shoulder.x), shoulder.y - elbow.y) * MathUtils.RAD2DEG
}

const shoulder = new Vector3()
const elbow = new Vector3()

/** The same for an arm as a pose has it. */
export function openingOf(arm: ArmBones, matrices: readonly Matrix4[]): number {
  shoulder.setFromMatrixPosition(matrices[arm.shoulder])
  elbow.setFromMatrixPosition(matrices[arm.elbow])
  return opening(shoulder, elbow, arm.side)
}
