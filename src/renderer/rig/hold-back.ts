import type { Mesh, Object3D } from 'three'
import type { Outfit } from '../../options/character-library'
import { isSkin } from '../../options/surfaces'
import { wearables } from '../../options/wardrobe-corrections'
import { nameOf } from '../../skeleton/frames'
import { materialsOf } from '../../skin/materials-of'

/** What lies behind her lips. */
const IN_MOUTH = /teeth|tongue/i
/** The face shape that tells skin with lids from the rest of her. */
const LID = /blink/i

/**
 * Draws what lies under something else, her body and what is in her mouth, as deeper where it is steep. Seen edge on, a
 * surface is given depths far before its own at single samples: her feet came through their soles as pale dots, and
 * teeth through her cheeks and lips as dark pinholes. Her face stays where it is, for her lids lie over her eyes.
 */
export function holdBack(mesh: Mesh): void {
  const inMouth = IN_MOUTH.test(nameOf(mesh))
  const hasLids = Object.keys(mesh.morphTargetDictionary ?? {}).some((shape) => LID.test(shape))
  if (inMouth || !hasLids) holdSteep(mesh, inMouth ? () => true : isSkin)
}

/**
 * The same for all she wears, as one garment lies under the next: the waistband came through her shirt and her coat as
 * dark specks, and the fold of a hem through its own edge.
 */
export function holdClothesBack(model: Object3D, outfits: readonly Outfit[] | undefined): void {
  const worn = new Set(wearables(outfits).flatMap(({ nodes }) => nodes))
  model.traverse((node) => {
    // A garment of several materials is a group of meshes.
    if (worn.has(nameOf(node))) node.traverse((part) => holdSteep(part, () => true))
  })
}

function holdSteep(node: Object3D, which: typeof isSkin): void {
  for (const material of materialsOf(node).filter(which)) {
    material.polygonOffset = true
    material.polygonOffsetFactor = 1
  }
}
