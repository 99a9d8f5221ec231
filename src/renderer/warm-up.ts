import { Texture } from 'three'
import { materialsOf } from '../skin/materials-of'
import type { Avatar3D } from './avatar3d'
import { draw } from './draw'

/**
 * Compiles what her first frame and her other clothes are drawn with, and hands her textures to the graphics
 * card, one at a time: all at once they would hold the page up for most of a second. Settles when both are
 * done. Never fails: what is missing comes with the frame that needs it.
 * @param pause Lets the page do something else.
 */
export async function warmUp(avatar: Avatar3D, pause: () => Promise<void>): Promise<void> {
  try {
    const compiled = compile(avatar)
    for (const texture of texturesOf(avatar)) {
      await pause()
      avatar.renderer.initTexture(texture)
    }
    await compiled
  } catch (error) {
    console.warn('3D warm-up:', error)
  }
}

/** Goes through the passes of a frame, and compiles in each instead of drawing. */
function compile(avatar: Avatar3D): Promise<unknown> {
  const { renderer } = avatar
  const { render } = renderer
  const passes: Promise<unknown>[] = []
  renderer.render = (scene, camera) => passes.push(renderer.compileAsync(scene, camera))
  try {
    draw(avatar)
  } finally {
    renderer.render = render
  }
  return Promise.all(passes)
}

function texturesOf({ model }: Avatar3D): Set<Texture> {
  const found = new Set<Texture>()
  model?.traverseVisible((node) => {
    for (const value of materialsOf(node).flatMap(Object.values)) {
      if (value instanceof Texture && value.image) found.add(value)
    }
  })
  return found
}
