import { type Matrix4, Vector3 } from 'three'
import { SIDES, type Side } from '../../skeleton/sides'
import type { BoneMap } from './bone-map'
import type { LandmarkName } from './bone-roles'

/** Where one side's joints are at rest, and the finger bones that show how the hand lies. */
export type RestLandmarks = Readonly<
  Record<'shoulder' | 'elbow' | 'wrist' | 'hip' | 'knee' | 'ankle' | 'toe', Vector3> &
    Partial<Record<Exclude<LandmarkName, 'toe'>, Vector3>>
>

/** How a body stands at rest, in its model's space (metres). */
export interface BodyRest {
  /** Her left, up and forward: unit directions, square to each other. */
  readonly L: Vector3
  readonly U: Vector3
  readonly F: Vector3
  readonly rest: Readonly<Record<Side, RestLandmarks>>
  /** The floor's height along `U`. */
  readonly floor: number
  /** The top of her head. */
  readonly headTop: Vector3
  /** From the floor to the top of her head. */
  readonly height: number
}

/** What was measured on her meshes; what is missing is guessed from her joints. */
export interface MeasuredHeight {
  readonly floor?: number
  readonly headTop?: Vector3
}

/** Her spine at rest is upright when it leans less than this from an axis of the model. */
const UPRIGHT = Math.cos((25 * Math.PI) / 180)

/** How a supported rig stands. */
export function readRest(
  bones: BoneMap,
  restModel: readonly Matrix4[],
  measured: MeasuredHeight = {},
): BodyRest {
  const at = (joint: number) => new Vector3().setFromMatrixPosition(restModel[joint])
  const pivot = (segment: string) => at(bones.segments.get(segment)!.pivot)
  const head = pivot('head')
  const chest = bones.segments.has('neck') ? pivot('neck') : head
  const { L, U, F } = bodyAxes(pivot('thigh.l').sub(pivot('thigh.r')), chest.clone().sub(pivot('pelvis')))
  const sideRest = (side: Side): RestLandmarks => {
    const [hip, knee, ankle] = ['thigh', 'shin', 'foot'].map((name) => pivot(`${name}.${side}`))
    const leg = hip.distanceTo(knee) + knee.distanceTo(ankle)
    const marks = Object.fromEntries([...bones.landmarks[side]].map(([name, joint]) => [name, at(joint)]))
    const [shoulder, elbow, wrist] = ['upperArm', 'forearm', 'hand'].map((name) => pivot(`${name}.${side}`))
    const toe = ankle
      .clone()
      .addScaledVector(F, 0.14 * leg)
      .addScaledVector(U, -0.07 * leg)
    return { toe, ...marks, shoulder, elbow, wrist, hip, knee, ankle }
  }
  const rest = { l: sideRest('l'), r: sideRest('r') }
  const sole = Math.min(...SIDES.flatMap((side) => [rest[side].toe.dot(U), rest[side].ankle.dot(U)]))
  const floor = measured.floor ?? sole - 0.012 * Math.max(0.3, head.dot(U) - sole)
  const skull = Math.max(0.12, 0.11 * (head.dot(U) - floor))
  const headTop = measured.headTop?.clone() ?? head.clone().addScaledVector(U, skull)
  return { L, U, F, rest, floor, headTop, height: headTop.dot(U) - floor }
}

function bodyAxes(across: Vector3, spine: Vector3): Pick<BodyRest, 'L' | 'U' | 'F'> {
  const L = across.normalize()
  const U = spine.addScaledVector(L, -spine.dot(L)).normalize()
  // A rig stands upright on its model's floor, whatever the curve of its spine.
  const axis = [U.x, U.y, U.z].findIndex((part) => Math.abs(part) > UPRIGHT)
  if (axis >= 0) {
    const sign = Math.sign(U.getComponent(axis))
    U.set(0, 0, 0).setComponent(axis, sign)
  }
  const F = new Vector3().crossVectors(L, U).normalize()
  return { L: L.crossVectors(U, F).normalize(), U, F }
}
