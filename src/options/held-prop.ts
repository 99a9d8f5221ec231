import { type Bone, Matrix4 } from 'three'
import { modelMatrices } from './authored-pose'
import type { Avatar3DOptions } from './avatar3d-options'
import type { Prop } from './character-library'
import { copy, type Frame, parts } from './frames'
import { isHeld } from './look-selection'

/** How a held prop is gripped: arms and fingers that her chest carries as one, so that nothing swings it. */
export interface Grip {
  /** The bone that the grip follows. */
  readonly anchor: Bone
  /** Each carried bone, parents first, and its place relative to the anchor. */
  readonly offsets: readonly { readonly node: Bone; readonly offset: Matrix4 }[]
  /** The rig that holds it, by its name prefix; empty for her own. */
  readonly scope: string
}

export function heldProp({ props, selection, poses }: Avatar3DOptions): Prop | undefined {
  return props.find((prop) => prop.id === selection.prop && isHeld(prop, poses))
}

/** Measures the selected prop's grip from the pose it is held in. Nothing is shown. */
export function prepareGrip(options: Avatar3DOptions): void {
  const { avatar, bones, poses, heldProps } = options
  const prop = heldProp(options)
  const scope = options.outfitFor(options.selection)?.propRig ?? ''
  if (!prop || heldProps.get(prop.id)?.scope === scope) return
  const rig = scope ? avatar.secondaryBoneRigs.find(({ namespace }) => namespace === scope) : avatar
  if (!rig) return
  const upperChest = bones.findIndex(({ name }) => name === `${scope}spine_05.x`)
  const anchor = upperChest >= 0 ? upperChest : bones.findIndex(({ node }) => node === rig.bones.chest)
  if (anchor < 0) return

  const target = options.targetFor(poses.get(prop.pose!)!).map(copy)
  const grip = poses.get(prop.hands ?? (prop.id === 'rifle' ? 'Hndgrp.rifle' : 'Hndgrp_pistol'))
  if (grip) options.applyHandLayer(target, grip)
  // Bones that are turned each frame are drawn without their shear, and so must be measured without it.
  const drawn = target.map((frame, i) =>
    avatar.baseQuaternions.has(bones[i].node)
      ? parts(new Matrix4().compose(frame.p, frame.q, frame.s))
      : frame,
  )
  const matrices = modelMatrices(bones, drawn)
  const { upperArm, lowerArm, hand, finger } = rig.boneGroups
  const arms = new Set([upperArm, lowerArm, hand, finger].flatMap(({ l, r }) => [...l, ...r]))
  const shoulders = [`${scope}shoulder.l`, `${scope}shoulder.r`]
  const fromAnchor = matrices[anchor].clone().invert()
  const offsets = bones.flatMap(({ node, name }, i) =>
    arms.has(node) || shoulders.includes(name)
      ? [{ node, offset: fromAnchor.clone().multiply(matrices[i]) }]
      : [],
  )
  heldProps.set(prop.id, { anchor: bones[anchor].node, offsets, scope })
}

const anchorWorld = new Matrix4()

/** Puts the arms that hold the selected prop where her chest carries them. */
export function carryHeldProp(options: Avatar3DOptions): void {
  const { avatar, heldProps, transition, standing } = options
  const prop = heldProp(options)
  const grip = prop && heldProps.get(prop.id)
  // On the way into the prop's own pose the blend itself brings her arms into the grip.
  const taking = transition !== null && standing?.body === prop?.pose
  options.grip = grip && !taking ? grip : null
  if (!options.grip) return
  const { anchor, offsets } = options.grip
  anchor.updateWorldMatrix(true, false)
  anchorWorld.copy(anchor.matrixWorld)
  for (const { node, offset } of offsets) {
    node.parent!.updateWorldMatrix(true, false)
    node.matrix.copy(node.parent!.matrixWorld).invert().multiply(anchorWorld).multiply(offset)
    node.matrix.decompose(node.position, node.quaternion, node.scale)
    node.matrixAutoUpdate = false
    node.updateWorldMatrix(false, false)
  }
  avatar.root.updateMatrixWorld(true)
  avatar.hipCorrective?.update()
}

/** What she is shown in, with her arms where a grip has them. */
export function grippedFrames({ bones, current, grip }: Avatar3DOptions): Frame[] {
  const carried = new Set(grip?.offsets.map(({ node }) => node))
  return current.map((frame, i) => (carried.has(bones[i].node) ? parts(bones[i].node.matrix) : copy(frame)))
}
