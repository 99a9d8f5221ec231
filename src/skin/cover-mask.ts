import { AddEquation, CustomBlending, type Material, OneFactor, OneMinusSrcAlphaFactor } from 'three'

/**
 * Gives a cut-out material (fur, lace, straps) soft edges that lie over what is behind them, so that
 * they neither look sawn nor punch holes into her transparent canvas. Tells whether it was one.
 */
export function coverMask(material: Material): boolean {
  if (material.transparent || material.alphaTest <= 0) return false
  material.alphaToCoverage = true
  // The canvas holds colours that carry their alpha already; others would shine against a pale page.
  material.premultipliedAlpha = true
  // As normal blending has it, which three switches off for a material that isn't transparent.
  material.blending = CustomBlending
  material.blendEquation = AddEquation
  // Not the alpha: the shader has already multiplied the colour by it.
  material.blendSrc = OneFactor
  material.blendDst = OneMinusSrcAlphaFactor
  material.needsUpdate = true
  return true
}
