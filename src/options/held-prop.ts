import { Matrix4 } from 'three'
import { copy, type Frame, type Frames, parts } from '../skeleton/frames'
import { framesAt, modelMatrices } from './authored-pose'
import type { Avatar3DOptions } from './avatar3d-options'
import type { Prop } from './character-library'
import { applyHandLayer } from './hand-pose'
import { isHeld } from './look-selection'
import { outfitFor } from './visibility'

/** How a held prop is gripped: arms and fingers that her chest carries as one, so that nothing swings it. */
export interface Grip {
  /** The bone that the grip follows, as an index into the bone list. */
  readonly anchor: number
  /** The index of each carried bone, parents first, and its place relative to the anchor. */
  readonly offsets: readonly { readonly i: number; readonly offset: Matrix4 }[]
  /** The rig that holds it, by its name prefix; empty for her own. */
  readonly scope: string
}

export function heldProp({ props, selection, poses }: Avatar3DOptions): Prop | undefined {
  return props.find((prop) => prop.id === selection.prop && isHeld(prop, poses))
}

/** Measures the selected prop's grip from the pose it is held in. Nothing is shown. */
export function prepareHeldProp(options: Avatar3DOptions): void {
  const { avatar, bones, poses, heldProps } = options
  const prop = heldProp(options)
  const scope = outfitFor(options, options.selection)?.propRig ?? ''
  if (!prop || heldProps.get(prop.id)?.scope === scope) return
  const rig = scope ? avatar.secondaryBoneRigs.find(({ namespace }) => namespace === scope) : avatar
  if (!rig) return
  const upperChest = bones.findIndex(({ name }) => name === `${scope}spine_05.x`)
  const anchor = upperChest >= 0 ? upperChest : bones.findIndex(({ node }) => node === rig.bones.chest)
  if (anchor < 0) return

  const target = options.targetFor(poses.get(prop.pose!)!).map(copy)
  const grip = poses.get(prop.hands ?? (prop.id === 'rifle' ? 'Hndgrp.rifle' : 'Hndgrp_pistol'))
  if (grip) applyHandLayer(options, target, grip)
  const matrices = drawnMatrices(options, target)
  const { upperArm, lowerArm, hand, finger } = rig.boneGroups
  const arms = new Set([upperArm, lowerArm, hand, finger].flatMap(({ l, r }) => [...l, ...r]))
  const shoulders = [`${scope}shoulder.l`, `${scope}shoulder.r`]
  const fromAnchor = matrices[anchor].clone().invert()
  const offsets = bones.flatMap(({ node, name }, i) =>
    arms.has(node) || shoulders.includes(name)
      ? [{ i, offset: fromAnchor.clone().multiply(matrices[i]) }]
      : [],
  )
  heldProps.set(prop.id, { anchor, offsets, scope })
}

/** Where frames have the bones in the model's space. Those that are turned each frame are drawn without their shear. */
function drawnMatrices({ avatar, bones }: Avatar3DOptions, frames: Frames): Matrix4[] {
  const drawn = frames.map((frame, i) =>
    avatar.baseQuaternions.has(bones[i].node)
      ? parts(new Matrix4().compose(frame.p, frame.q, frame.s))
      : frame,
  )
  return modelMatrices(bones, drawn)
}

/** A stance with her arms in the grip of the prop that she holds, if any. */
export function holdingFrames(options: Avatar3DOptions, stance: Frame[]): Frame[] {
  return inGrip(options, stance, selectedGrip(options))
}

/** What she is shown in, with her arms where the grip has them that she is in now. */
export function grippedFrames(options: Avatar3DOptions): Frame[] {
  return inGrip(options, options.current.map(copy), options.grip)
}

function inGrip(options: Avatar3DOptions, stance: Frame[], grip: Grip | null): Frame[] {
  if (!grip) return stance
  const matrices = drawnMatrices(options, stance)
  for (const { i, offset } of grip.offsets) matrices[i] = matrices[grip.anchor].clone().multiply(offset)
  const held = framesAt(options.bones, matrices)
  const carried = new Set(grip.offsets.map(({ i }) => i))
  return stance.map((frame, i) => (carried.has(i) ? held[i] : frame))
}

function selectedGrip(options: Avatar3DOptions): Grip | null {
  const prop = heldProp(options)
  return (prop && options.heldProps.get(prop.id)) ?? null
}

const anchorWorld = new Matrix4()

/**
 * Puts the arms that hold the selected prop where her chest carries them. A change of stance brings them
 * there by itself; until one has, a clip moves them freely.
 */
export function applyHeldProp(options: Avatar3DOptions): void {
  const { avatar, bones, transition } = options
  const grip = selectedGrip(options)
  // Once hers, it stays through clips and changes of stance alike.
  if (options.grip !== grip) options.grip = transition || avatar.motion?.active ? null : grip
  if (!options.grip) return
  const { anchor, offsets } = options.grip
  bones[anchor].node.updateWorldMatrix(true, false)
  anchorWorld.copy(bones[anchor].node.matrixWorld)
  for (const { i, offset } of offsets) {
    const { node } = bones[i]
    node.parent!.updateWorldMatrix(true, false)
    node.matrix.copy(node.parent!.matrixWorld).invert().multiply(anchorWorld).multiply(offset)
    node.matrix.decompose(node.position, node.quaternion, node.scale)
    node.matrixAutoUpdate = false
    node.updateWorldMatrix(false, false)
  }
  avatar.root.updateMatrixWorld(true)
  avatar.hipCorrective?.update()
}
