import { type Bone, type Object3D, Skeleton, type SkinnedMesh } from 'three'
import type { SecondaryRig } from '../renderer/rig/rig'
import { nameOf } from '../skeleton/frames'
import type { Avatar3DOptions } from './avatar3d-options'
import type { Outfit } from './character-library'
import type { LookSelection } from './look-selection'
import { skinnedMeshes } from './prop-attachment'

/** The skeletons of props, which another rig's hands may carry. */
export class PropSkeletons {
  private readonly own = new WeakMap<SkinnedMesh, Skeleton>()
  private readonly carried = new WeakMap<Skeleton, Map<SecondaryRig, Skeleton>>()

  /** Binds a prop to a rig's hands, or back to its own skeleton. */
  bind(mesh: SkinnedMesh, rig: SecondaryRig | undefined): void {
    const own = this.own.get(mesh) ?? mesh.skeleton
    this.own.set(mesh, own)
    mesh.skeleton = rig ? this.carriedBy(own, rig) : own
  }

  private carriedBy(own: Skeleton, rig: SecondaryRig): Skeleton {
    const copies = this.carried.get(own) ?? new Map<SecondaryRig, Skeleton>()
    this.carried.set(own, copies)
    const known = copies.get(rig)
    if (known) return known
    const hands = new Map<string, Object3D | null>([
      ['hand.l', rig.bones.hand.l],
      ['hand.r', rig.bones.hand.r],
    ])
    const copy = new Skeleton(
      own.bones.map((bone) => (hands.get(nameOf(bone)) as Bone | null | undefined) ?? bone),
      own.boneInverses,
    )
    copies.set(rig, copy)
    return copy
  }
}

interface Wearable {
  readonly id: string
  readonly nodes: readonly string[]
  readonly retired?: boolean
}

/** The outfit of a look: composed from its garments when they go together, chosen, or her default. */
export function outfitFor(options: Avatar3DOptions, selection: LookSelection): Outfit | undefined {
  const { garments, outfit = options.data.defaultOutfit } = selection
  const composed = garments ? options.composeOutfit?.(options.characterId, garments, options.outfits) : null
  return composed ?? options.outfits.find(({ id }) => id === outfit)
}

/** Shows what a look wears and hides the rest, and gives props to the hands that carry them. */
export function applyVisibility(options: Avatar3DOptions, selection: LookSelection): void {
  const { outfits, props, accessories, data } = options
  const worn = outfitFor(options, selection)
  carryProps(options, worn?.propRig ?? '')
  showOne(options, worn?.composed ? [...outfits, worn] : outfits, worn)
  showOne(
    options,
    props,
    props.find(({ id }) => id === selection.prop),
  )
  const accessory = selection.accessory ?? data.defaultAccessory
  showOne(
    options,
    accessories,
    accessories.find(({ id }) => id === accessory),
  )
  options.avatar.appearance?.updateBodyMasks(selection)
  options.avatar.appearance?.applyWardrobe(selection)
}

/** Hides what any of these names, then shows the chosen one. */
function showOne({ nodes }: Avatar3DOptions, all: readonly Wearable[], chosen: Wearable | undefined): void {
  const set = (names: readonly string[], visible: boolean) => {
    for (const node of names.flatMap((name) => nodes.get(name) ?? [])) node.visible = visible
  }
  for (const wearable of all) set(wearable.nodes, false)
  if (chosen && !chosen.retired) set(chosen.nodes, true)
}

function carryProps({ avatar, nodes, props, propSkeletons }: Avatar3DOptions, scope: string): void {
  const rig = avatar.secondaryBoneRigs.find(({ namespace }) => namespace === scope)
  const names = props.flatMap((prop) => prop.nodes)
  for (const mesh of skinnedMeshes(nodes, names)) propSkeletons.bind(mesh, rig)
}
