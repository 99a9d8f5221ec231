import {
  type Camera,
  type CompressedTexture,
  type Material,
  type Object3D,
  type Scene,
  Texture,
  type WebGLProgram,
} from 'three'
import { materialsOf } from '../skin/materials-of'
import { packShapes } from '../skin/shape-textures'
import type { Avatar3D } from './avatar3d'
import { draw } from './draw'

type Pause = () => Promise<void>

/**
 * Sets the graphics card to compiling what shows of her, while the rest of her is built. Nothing asks for a program
 * meanwhile: some browsers would hold the page up until it is ready. Textures go first, or they would wait behind them all.
 */
export function startCompiling(avatar: Avatar3D): void {
  void orWarn(async () => {
    for (const texture of texturesOf(avatar)) avatar.renderer.initTexture(texture)
    await compileShown(avatar)
  })
}

/** Asked for the first time, a program's inputs take as long as the program itself. */
async function readInputs(avatar: Avatar3D, pause: Pause): Promise<void> {
  for (const program of avatar.renderer.info.programs ?? []) {
    await pause()
    if (avatar.disposed) return
    program.getUniforms()
  }
}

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
    const handOver = async () => {
      for (const texture of texturesOf(avatar)) {
        await pause()
        renderer.initTexture(texture)
      }
    }
    await handOver()
    await compiled
    await readInputs(avatar, pause)
    // The colours of her look may have come meanwhile.
    await handOver()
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
  const hidden = new Set(meshesOf(avatar))
  avatar.scene.traverseVisible((node) => hidden.delete(node))
  await orWarn(async () => {
    for (const mesh of hidden) {
      await pause()
      if (avatar.disposed) return
      await compileMesh(avatar, mesh)
      await avatar.clothOcclusion?.compile(mesh)
    }
    await readInputs(avatar, pause)
  })
}

/**
 * Takes her over to another level of quality: compiles all of her for it, and lets go of what she was drawn with before.
 * Each change had left thirty programs on the graphics card.
 * @param left The programs of the level before.
 */
export async function changePrograms(
  avatar: Avatar3D,
  left: ReadonlySet<WebGLProgram>,
  pause: Pause,
): Promise<void> {
  const users = new Map<Material, Object3D[]>()
  for (const mesh of meshesOf(avatar))
    for (const material of materialsOf(mesh)) users.set(material, [...(users.get(material) ?? []), mesh])
  await orWarn(async () => {
    for (const [material, meshes] of users) {
      await pause()
      if (avatar.disposed) return
      await Promise.all(meshes.map((mesh) => compileMesh(avatar, mesh)))
      letGo(avatar, material, meshes, left)
    }
  })
}

/** The library lets go of all programs of a material or of none: those that stay are held meanwhile, and found again. */
function letGo(
  avatar: Avatar3D,
  material: Material,
  meshes: readonly Object3D[],
  left: ReadonlySet<WebGLProgram>,
): void {
  const { programs, currentProgram } = avatar.renderer.properties.get(material) as MaterialPrograms
  const all = [...(programs?.values() ?? [])]
  const stay = all.filter((program) => program === currentProgram || !left.has(program))
  if (stay.length === all.length) return
  for (const program of stay) program.usedTimes++
  material.dispose()
  for (const mesh of meshes) void compileMesh(avatar, mesh)
  for (const program of stay) program.usedTimes--
}

/** What the library notes of a material. */
interface MaterialPrograms {
  readonly programs?: ReadonlyMap<string, WebGLProgram>
  readonly currentProgram?: WebGLProgram
}

function meshesOf({ scene }: Avatar3D): Object3D[] {
  const meshes: Object3D[] = []
  scene.traverse((node) => {
    if ('isMesh' in node) meshes.push(node)
  })
  return meshes
}

const compileMesh = (avatar: Avatar3D, mesh: Object3D): Promise<unknown> =>
  compile(avatar, async (scene, camera) => {
    // The passes over the whole picture have no lamps: it would get a program there that nothing draws with.
    if (scene === avatar.scene) await avatar.renderer.compileAsync(mesh, camera, scene)
  })

async function orWarn(act: () => Promise<unknown>): Promise<void> {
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
      if (value instanceof Texture && hasPixels(value)) found.add(value)
    }
  })
  return found
}

/** A compressed picture that is still to come has its texture already, without a single level. */
const hasPixels = (texture: Texture | CompressedTexture): boolean =>
  Boolean(texture.image) &&
  !('isCompressedTexture' in texture && texture.isCompressedTexture && texture.mipmaps.length === 0)
