import {
  DoubleSide,
  Mesh,
  MeshBasicMaterial,
  PerspectiveCamera,
  PlaneGeometry,
  Scene,
  WebGLRenderer,
} from 'three'
import { AvatarClothOcclusion } from '../../src/skin/avatar3d-cloth-occlusion'

declare global {
  interface Window {
    /** Which of the patches of skin before and behind a coat show, by name. */
    showPatches(coat: 'worn' | 'seen from within' | 'off'): string[]
  }
}

const CHEST = 1.2 // metres
const EDGE = 200 // pixels

/** Skin about a point of the rest pose, moved from there by the pose; metres. */
const PATCHES = Object.freeze({
  'just before it': { x: -0.15, rest: -0.15, z: 0.01 },
  'well before it': { x: -0.05, rest: -0.05, z: 0.03 },
  behind: { x: 0.05, rest: 0.05, z: -0.01 },
  'a raised hand': { x: 0.15, rest: 0.7, z: 0.01 },
})

window.showPatches = (wear) => {
  const renderer = new WebGLRenderer({ preserveDrawingBuffer: true })
  renderer.setSize(EDGE, EDGE)
  const scene = new Scene()
  const camera = new PerspectiveCamera(20, 1, 0.1, 10)
  camera.position.set(0, CHEST, 2)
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
  const avatar = {
    characterId: 'hugh',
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
  const pixel = new Uint8Array(4)
  const shows = ({ x }: { x: number }) => {
    const across = EDGE * (0.5 + x / (4 * Math.tan((10 * Math.PI) / 180)))
    gl.readPixels(Math.round(across), EDGE / 2, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, pixel)
    return pixel[0] > 200
  }
  return Object.entries(PATCHES).flatMap(([name, patch]) => (shows(patch) ? [name] : []))
}
