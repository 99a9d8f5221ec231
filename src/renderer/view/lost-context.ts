import type { Avatar3D } from '../avatar3d'
import { disposeKTX2 } from '../textures/texture-decoder'

/**
 * Phones take the graphics context away from a page in the background. The rendering library
 * uploads again all that the page still holds; what was only ever drawn on the card is drawn anew here.
 */
export function surviveContextLoss(avatar: Avatar3D): void {
  avatar.canvas.addEventListener('webglcontextrestored', () => {
    // Started without a context, the decoder believes that the card reads no compressed texture.
    disposeKTX2(avatar.renderer)
    avatar.appearance?.renewSurroundings()
  })
}
