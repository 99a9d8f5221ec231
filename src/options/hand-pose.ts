import { Matrix4, type Object3D, Vector3 } from 'three'
import { copy, type Frame, parts } from '../skeleton/frames'
import { isChosen } from './artist-gate'
import { modelMatrices } from './authored-pose'
import type { Avatar3DOptions } from './avatar3d-options'
import type { AuthoredPose } from './character-library'
import type { LookSelection } from './look-selection'

/** How far above her hips a hand still hangs at rest, as a fraction of her torso. */
const RAISED = 0.08

/**
 * Lays the fingers that a hand pose authors over a target, in place. The arm it was authored with
 * never replaces the body's, nor does the hand that it isn't for: most are authored with the whole rig at rest.
 */
export function applyHandLayer(options: Avatar3DOptions, target: Frame[], pose: AuthoredPose): void {
  const frames = options.targetFor(pose)
  const rigs = [options.avatar, ...options.avatar.secondaryBoneRigs]
  const fingers = new Set<Object3D>(
    rigs.flatMap(({ boneGroups: { finger } }) => [
      ...(pose.group === 'rightHand' ? [] : finger.l),
      ...(pose.group === 'leftHand' ? [] : finger.r),
    ]),
  )
  options.bones.forEach(({ node, name }, i) => {
    if (fingers.has(node) && Object.hasOwn(pose.deltas, name)) target[i] = copy(frames[i])
  })
}

/**
 * The shared standing poses curl some characters' fingers into a hook, which shows on a hand that hangs by
 * the thigh: such a hand gets Natural's fingers. Changes the target in place and answers it.
 */
export function restingFingers(options: Avatar3DOptions, target: Frame[], next: LookSelection): Frame[] {
  const { avatar, bones, playbackAll, idle } = options
  const hands = avatar.handLayer?.primary
  const standing = !next.body || playbackAll.some(({ id }) => id === next.body)
  if (
    !avatar.traits.ownRestingFingers ||
    !hands ||
    isChosen(next.prop) ||
    isChosen(next.hands) ||
    !standing
  ) {
    return target
  }
  const places = new Map<Object3D, number>(bones.map(({ node }, i) => [node, i]))
  const matrices = modelMatrices(bones, target)
  const placeOf = (node: Object3D | null) => {
    const matrix = node && matrices[places.get(node) ?? -1]
    return matrix ? new Vector3().setFromMatrixPosition(matrix) : null
  }
  const hips = placeOf(avatar.bones.hips)
  const up = (placeOf(avatar.bones.neck) ?? placeOf(avatar.bones.head))?.sub(hips ?? new Vector3())
  const height = up?.length() ?? 0
  if (!hips || !up || height < 1e-6) return target
  up.normalize()
  for (const { side, hand, fingers } of hands) {
    const wrist = placeOf(hand)
    if (isChosen(next[side === 'l' ? 'leftHand' : 'rightHand']) || !wrist) continue
    if (wrist.sub(hips).dot(up) > RAISED * height) continue
    for (const { node } of Object.values(fingers).flat()) {
      const i = places.get(node)
      if (i === undefined) continue
      const { p, s, residual } = target[i]
      target[i] = parts(new Matrix4().compose(p, idle[i].q, s).multiply(residual))
    }
  }
  return target
}
