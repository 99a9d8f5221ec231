import type { Mesh } from 'three'
import { nameOf } from '../../options/frames'
import { materialsOf } from '../../skin/materials-of'

/** What lies behind her lips. */
const IN_MOUTH = /teeth|tongue/i

/**
 * Draws what lies in her mouth as deeper where it is steep. Seen edge on, a surface is given depths far before its own
 * at single samples: teeth came through her cheeks and lips as dark pinholes.
 */
export function holdBack(mesh: Mesh): void {
  if (!IN_MOUTH.test(nameOf(mesh))) return
  for (const material of materialsOf(mesh)) {
    material.polygonOffset = true
    material.polygonOffsetFactor = 1
  }
}
