import { type Camera, type Object3D, type Scene, Texture } from 'three'
import { materialsOf } from '../skin/materials-of'
import { packShapes } from '../skin/shape-textures'
import type { Avatar3D } from './avatar3d'
import { draw } from './draw'

type Pause = () => Promise<void>

/** Sets the graphics card to compiling what shows of her, while the rest of her is built. */
export function startCompiling(avatar: Avatar3D): void {
  void orWarn(async () => {
    await compileShown(avatar)
    // Asked for the first time, a program's inputs take as long as the program itself.
    for (const program of avatar.renderer.info.programs ?? []) {
      await turn()
      if (avatar.disposed) return
      program.getUniforms()
    }
  })
}

/** Lets whatever waits for the page's thread go first. */
const turn = (): Promise<unknown> => new Promise((done) => setTimeout(done))

/**
 * Compiles what her first frame is drawn with, and hands her textures to the graphics card, one at a time: all at
 * once they would hold the page up for most of a second. Settles when both are done. Never fails: what is missing
 * comes with the frame that needs it.
 * @param pause Lets the page do something else.
 */
export async function warmUp(avatar: Avatar3D, pause: Pause): Promise<void> {
  const { renderer } = avatar
  await orWarn(async () => {
    const compiled = compileShown(avatar)
    for (const texture of texturesOf(avatar)) {
      await pause()
      renderer.initTexture(texture)
    }
    await compiled
  })
}

/** Packs all that her face can do: her first picture was drawn with what it then did. */
export async function warmFace({ morphMeshes }: Avatar3D, pause: Pause): Promise<void> {
  for (const { geometry } of morphMeshes) {
    await pause()
    packShapes(geometry)
  }
}

/** Compiles what she may put on, one piece at a time: for once she is seen, so that no change of clothes stalls her. */
export async function warmWardrobe(avatar: Avatar3D, pause: Pause): Promise<void> {
  const hidden = new Set<Object3D>()
  avatar.model?.traverse((node) => {
    if ('isMesh' in node) hidden.add(node)
  })
  avatar.model?.traverseVisible((node) => hidden.delete(node))
  await orWarn(async () => {
    for (const mesh of hidden) {
      await pause()
      if (avatar.disposed) return
      await compile(avatar, async (scene, camera) => {
        // The passes over the whole picture have no lamps: it would get a program there that nothing draws with.
        if (scene === avatar.scene) await avatar.renderer.compileAsync(mesh, camera, scene)
      })
    }
  })
}

async function orWarn(act: () => Promise<void>): Promise<void> {
  try {
    await act()
  } catch (error) {
    console.warn('3D warm-up:', error)
  }
}

const compileShown = (avatar: Avatar3D): Promise<unknown> =>
  compile(avatar, (scene, camera) => avatar.renderer.compileAsync(whatShows(scene), camera))

/** Goes through the passes of a frame, and has each compiled instead of drawn. */
function compile(
  avatar: Avatar3D,
  pass: (scene: Scene, camera: Camera) => Promise<unknown>,
): Promise<unknown> {
  const { renderer } = avatar
  const { render } = renderer
  const passes: Promise<unknown>[] = []
  renderer.render = (scene, camera) => passes.push(pass(scene as Scene, camera))
  try {
    draw(avatar)
  } finally {
    renderer.render = render
  }
  return Promise.all(passes)
}

/** The same scene for the library's compiler, which would go through what is hidden as well. */
const whatShows = (scene: Scene): Scene =>
  Object.create(scene, { traverse: { value: scene.traverseVisible } })

function texturesOf({ model }: Avatar3D): Set<Texture> {
  const found = new Set<Texture>()
  model?.traverseVisible((node) => {
    for (const value of materialsOf(node).flatMap(Object.values)) {
      if (value instanceof Texture && value.image) found.add(value)
    }
  })
  return found
}
