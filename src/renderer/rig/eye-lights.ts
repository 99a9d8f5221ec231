import { CustomBlending, type Mesh, OneFactor, OneMinusSrcAlphaFactor, SrcAlphaFactor } from 'three'
import { nameOf } from '../../skeleton/frames'
import { materialsOf } from '../../skin/materials-of'

/** What is drawn before the rest of her, in this order. */
const FIRST = ['eyeballs', 'catchlights']

/**
 * Draws the painted lights in her eyes between the eyeballs and all else. They float over the ball, where a lid that
 * brushes it would lie under them: drawn later, it covers them wherever it covers the ball.
 */
export function drawEyesFirst(mesh: Mesh): void {
  const place = FIRST.indexOf(nameOf(mesh))
  if (place < 0) return
  mesh.renderOrder = place - FIRST.length
  for (const material of materialsOf(mesh)) {
    if (!material.transparent) continue
    // Among what is see-through it would come last. It mixes as it did there, and still leaves no depth.
    material.transparent = false
    material.blending = CustomBlending
    material.blendSrc = SrcAlphaFactor
    material.blendDst = OneMinusSrcAlphaFactor
    material.blendSrcAlpha = OneFactor
    material.blendDstAlpha = OneMinusSrcAlphaFactor
  }
}
