import {
  DoubleSide,
  Mesh,
  MeshBasicMaterial,
  PerspectiveCamera,
  PlaneGeometry,
  Scene,
  WebGLRenderer,
} from 'three'
import { AvatarClothOcclusion } from '../../src/skin/cloth/avatar3d-cloth-occlusion'

declare global {
  interface Window {
    /** Which of the patches of skin before and behind a coat show, by name. */
    showPatches(coat: 'worn' | 'seen from within' | 'off'): string[]
    /** What shows where a knee comes through her skirt, and where the skirt comes through the coat over it. */
    showLayers(): string[]
    /** What shows where her thigh comes through her swimwear, whose ties are of the same cloth. */
    showSwimwear(): string | undefined
  }
}

const CHEST = 1.2 // metres
const HIP = 1 // metres
const EDGE = 200 // pixels

/** Skin about a point of the rest pose, moved from there by the pose; metres. */
const PATCHES = Object.freeze({
  'just before it': { x: -0.15, rest: -0.15, z: 0.01 },
  'well before it': { x: -0.05, rest: -0.05, z: 0.03 },
  behind: { x: 0.05, rest: 0.05, z: -0.01 },
  'a raised hand': { x: 0.15, rest: 0.7, z: 0.01 },
})

window.showPatches = (wear) => {
  const scene = new Scene()
  const coat = new Mesh(
    new PlaneGeometry(0.5, 0.5),
    new MeshBasicMaterial({ color: 'blue', side: DoubleSide }),
  )
  coat.name = 'Coat'
  coat.position.y = CHEST
  coat.visible = wear !== 'off'
  if (wear === 'seen from within') coat.rotation.y = Math.PI
  const skin = Object.assign(new MeshBasicMaterial({ color: 'red' }), { name: 'Skin' })
  scene.add(coat)
  for (const { x, rest, z } of Object.values(PATCHES)) {
    const patch = new Mesh(new PlaneGeometry(0.06, 0.06).translate(rest, CHEST, 0), skin)
    patch.position.set(x - rest, 0, z)
    scene.add(patch)
  }
  const colourAt = draw('hugh', scene)
  const shows = ({ x }: { x: number }) => colourAt(x)[0] > 200
  return Object.entries(PATCHES).flatMap(([name, patch]) => (shows(patch) ? [name] : []))
}

window.showLayers = () => {
  const scene = new Scene()
  const add = (mesh: string, material: string, color: string, x: number, z: number) => {
    const cloth = Object.assign(new MeshBasicMaterial({ color, side: DoubleSide }), { name: material })
    const patch = new Mesh(new PlaneGeometry(0.2, 0.2).translate(x, HIP, 0), cloth)
    patch.name = mesh
    patch.position.set(0, CHEST - HIP, z)
    scene.add(patch)
  }
  const [knee, hip] = [-0.12, 0.12]
  for (const x of [knee, hip]) add('Fem-A_Whl_Ac_VDress', 'Whl_Ac_VDress', 'lime', x, 0)
  add('Base_Body', 'Top_Sara01A_M.001', 'red', knee, 0.01)
  add('Fem-A_Top_Ac_ChnCt', 'Top_Ac_ChnCt', 'blue', hip, -0.01)
  const colourAt = draw('sarah', scene)
  return [knee, hip].map((x) => ['skin', 'skirt', 'coat'][colourAt(x).findIndex((part) => part > 200)])
}

window.showSwimwear = () => {
  const scene = new Scene()
  const cloth = Object.assign(new MeshBasicMaterial({ color: 'lime' }), { name: 'Bot_Ac_BknBrzl' })
  const skin = Object.assign(new MeshBasicMaterial({ color: 'red' }), { name: 'Top_Sara01A_M.001' })
  const patches = [
    { name: 'Fem-A_Bot_Ac_BknBrzl_1', material: cloth, x: 0, z: 0 },
    { name: 'Fem-A_Bot_Ac_BknBrzl_2', material: cloth, x: 0.2, z: 0 },
    { name: 'Base_Body', material: skin, x: 0, z: 0.01 },
  ]
  for (const { name, material, x, z } of patches) {
    const patch = new Mesh(new PlaneGeometry(0.2, 0.2).translate(0, HIP, 0), material)
    patch.name = name
    patch.position.set(x, CHEST - HIP, z)
    scene.add(patch)
  }
  return ['skin', 'swimwear'][draw('sarah', scene)(0).findIndex((part) => part > 200)]
}

/** Draws a character's patches; answers what reads the colour so far from the middle, metres. */
function draw(clothes: string, scene: Scene): (x: number) => Uint8Array {
  const renderer = new WebGLRenderer({ preserveDrawingBuffer: true })
  renderer.setSize(EDGE, EDGE)
  const camera = new PerspectiveCamera(20, 1, 0.1, 10)
  camera.position.set(0, CHEST, 2)
  const avatar = {
    traits: { clothes },
    model: scene,
    scene,
    camera,
    renderer,
    renderProfile: { clothPass: 0.5 },
  }
  const layer = new AvatarClothOcclusion(avatar)
  // A second frame finds everything as the first one left it.
  for (let frame = 0; frame < 2; frame++) {
    layer.beforeRender()
    renderer.render(scene, camera)
  }
  const gl = renderer.getContext()
  return (x) => {
    const pixel = new Uint8Array(4)
    const across = EDGE * (0.5 + x / (4 * Math.tan((10 * Math.PI) / 180)))
    gl.readPixels(Math.round(across), EDGE / 2, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, pixel)
    return pixel
  }
}
