/*
 * Draws poses of a glTF character into one PNG contact sheet inside a browser page, driven through
 * two functions on `window`. One renderer, scene and set of lights serve every picture.
 * `openModel` must have resolved before `drawStrip` is called, since it fills the node map and the
 * face list that posing reads. For each moment the sheet sets the face, poses the bones, then
 * renders one picture per view and copies it from the WebGL canvas onto a 2D canvas.
 */
import { MeshoptDecoder } from 'meshoptimizer'
import {
  Box3,
  Color,
  DirectionalLight,
  GridHelper,
  HemisphereLight,
  type Object3D,
  PerspectiveCamera,
  Scene,
  type SkinnedMesh,
  Vector3,
  WebGLRenderer,
} from 'three'
import { GLTFLoader } from 'three/addons/loaders/GLTFLoader.js'
import type { CharacterLibrary } from '../src/options/character-library'
import { FloorShade } from '../src/renderer/rig/floor-shade'
import { createKtx2Loader } from '../src/renderer/textures/ktx2'

/** What `strip.ts` asks for. */
export interface StripOrder {
  readonly title: string
  readonly clip: {
    readonly fps: number
    readonly bones: readonly string[]
    /**
     * Each frame is flat: 12 numbers for each bone, in the order of `bones`.
     */
    readonly frames: readonly (readonly number[])[]
    readonly retargeting?: { readonly forwardSpeed?: number }
  }
  /** Face channels at full effect, by morph name. */
  readonly face: Readonly<Record<string, number>>
  /** Seconds into the clip, and how much of its face shows then, 0..1. */
  readonly moments: readonly { readonly time: number; readonly face: number }[]
  /** Directions to look from, degrees to her left from straight ahead. */
  readonly views: readonly number[]
  /** Edge of one picture, pixels. */
  readonly size: number
  /** Height that fills a picture, metres. */
  readonly height: number
  /** A picture's width as a share of its height. */
  readonly width: number
  /** Moments side by side, before the next row. */
  readonly columns: number
}

declare global {
  interface Window {
    openModel(url: string): Promise<void>
    drawStrip(order: StripOrder): string
  }
}

const renderer = new WebGLRenderer({ antialias: true, preserveDrawingBuffer: true })
const scene = new Scene()
scene.background = new Color('#dfe9ec')
scene.add(new HemisphereLight('#ffffff', '#b59a86', 2.2))
const sun = new DirectionalLight('#fff3e4', 2.4)
const floor = new GridHelper(4, 40, '#8fa3ab', '#b7c7cc')
scene.add(sun, floor)
const nodes = new Map<string, Object3D>()
const faces: SkinnedMesh[] = []
let shade: FloorShade | null = null

window.openModel = async (url) => {
  const { scene: model, parser } = await new GLTFLoader()
    .setMeshoptDecoder(MeshoptDecoder)
    .setKTX2Loader(await createKtx2Loader(renderer, 2))
    .loadAsync(url)
  model.traverse((node) => {
    // GLTFLoader strips some characters from node names and keeps the original in `userData.name`,
    // which is what clips and the library refer to.
    nodes.set(node.userData.name ?? node.name, node)
    // Culling would test bounds that aren't recomputed for each pose, so a mesh could vanish while
    // still in view.
    node.frustumCulled = false
    if ('morphTargetDictionary' in node) faces.push(node as SkinnedMesh)
  })
  for (const name of unworn(parser.json.extras?.pellitonAvatar)) nodes.get(name)!.visible = false
  scene.add(model)
  shade = FloorShade.of({ model, bounds: new Box3().setFromObject(model) })
}

/** The nodes of clothes she doesn't usually wear, and of all that she could carry. */
function unworn(library: CharacterLibrary | undefined): string[] {
  const { outfits = [], props = [], defaultOutfit } = library ?? {}
  // With no matching default outfit this set is empty, and the nodes of all outfits are hidden.
  const worn = new Set(outfits.find(({ id }) => id === defaultOutfit)?.nodes)
  return [...outfits, ...props].flatMap(({ nodes }) => nodes).filter((name) => !worn.has(name))
}

window.drawStrip = ({ title, clip, face, moments, views, size, height, width, columns }) => {
  const sheet = document.createElement('canvas')
  const wide = Math.round(size * width)
  sheet.width = wide * Math.min(columns, moments.length)
  // Ten moments in 8 columns with 2 views of 220 pixels take 2 rows: 220 * 2 * 2, plus 20 for the
  // title, is 900.
  sheet.height = size * views.length * Math.ceil(moments.length / columns) + 20
  const paper = sheet.getContext('2d')!
  paper.fillStyle = '#fff'
  paper.fillRect(0, 0, sheet.width, sheet.height)
  paper.fillStyle = '#234'
  paper.font = '14px sans-serif'
  paper.fillText(title, 6, 15)
  renderer.setSize(wide, size)
  moments.forEach(({ time, face: share }, i) => {
    wear(face, share)
    const x = (i % columns) * wide
    const y = 20 + Math.floor(i / columns) * views.length * size
    pose(clip, time)
    // The grid's cells are 0.1 m, so only the remainder matters: 0.65 m walked shifts the floor
    // back by 0.05.
    floor.position.z = -((time * (clip.retargeting?.forwardSpeed ?? 0)) % 0.1)
    views.forEach((view, row) => {
      renderer.render(scene, camera(view, height, width))
      paper.drawImage(renderer.domElement, x, y + row * size)
    })
    // Written after the pictures, which would otherwise cover it.
    paper.fillText(`${time.toFixed(2)} s`, x + 6, y + 16)
  })
  return sheet.toDataURL('image/png')
}

function wear(face: StripOrder['face'], share: number): void {
  for (const mesh of faces) {
    for (const [name, target] of Object.entries(mesh.morphTargetDictionary ?? {})) {
      // Channels that the order doesn't name go to 0, so nothing stays from an earlier moment.
      mesh.morphTargetInfluences![target] = (face[name] ?? 0) * share
    }
  }
}

function pose(clip: StripOrder['clip'], time: number): void {
  // Takes the nearest frame without blending, and holds the last one for times beyond the end.
  const frame = clip.frames[Math.min(clip.frames.length - 1, Math.round(time * clip.fps))]
  clip.bones.forEach((name, i) => {
    const node = nodes.get(name)
    if (!node) throw new Error(`The model has no bone "${name}"`)
    // Three matrix rows, each ending in its part of the translation; the bone at index 2 starts at
    // number 24.
    const [a, b, c, x, d, e, f, y, g, h, j, z] = frame.slice(i * 12, i * 12 + 12) as [
      ...[number, number, number, number],
      ...[number, number, number, number],
      ...[number, number, number, number],
    ]
    // Otherwise three would rebuild the matrix from position, rotation and scale, and lose the
    // pose.
    node.matrixAutoUpdate = false
    node.matrix.set(a, b, c, x, d, e, f, y, g, h, j, z, 0, 0, 0, 1)
  })
  // Forced, because writing `matrix` directly doesn't mark the node as changed.
  scene.updateMatrixWorld(true)
  shade?.follow(null)
}

function camera(view: number, height: number, width: number): PerspectiveCamera {
  const lens = new PerspectiveCamera(20, width, 0.05, 20)
  const middle = new Vector3(0, height * 0.42, 0)
  const angle = (view * Math.PI) / 180
  // Half the lens's 20 degrees spans half the height: 0.75 m gives about 2.13 m.
  const distance = height / 2 / Math.tan((10 * Math.PI) / 180)
  lens.position.set(Math.sin(angle), 0.16, Math.cos(angle)).multiplyScalar(distance).add(middle)
  lens.lookAt(middle)
  // The sun turns with the camera, so every view is lit from the same side.
  sun.position.set(Math.sin(angle - 0.6), 1.3, Math.cos(angle - 0.6))
  return lens
}
