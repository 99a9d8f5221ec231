import type { Mesh } from 'three'
import { isSkin } from '../../options/surfaces'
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
  for (const material of materialsOf(mesh)) {
    if (!inMouth && (hasLids || !isSkin(material))) continue
    material.polygonOffset = true
    material.polygonOffsetFactor = 1
  }
}
