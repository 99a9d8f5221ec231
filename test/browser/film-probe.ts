import {
  type BufferAttribute,
  CustomToneMapping,
  DirectionalLight,
  Mesh,
  MeshBasicMaterial,
  MeshPhysicalMaterial,
  PerspectiveCamera,
  PlaneGeometry,
  Scene,
  WebGLRenderer,
} from 'three'
import { AvatarDiffusion } from '../../src/portrait/avatar3d-diffusion'
import { portraitSettings } from '../../src/portrait/portrait-settings'
import type { Avatar3D } from '../../src/renderer/avatar3d'

/** Red, green, blue and alpha of some pixels of a picture, and the graphics card's complaint, if any. */
export interface Developed {
  readonly pixels: readonly (readonly number[])[]
  readonly error: number
}

type Way = 'direct' | 'composite' | 'full'

declare global {
  interface Window {
    /** A grey card that covers the middle of the picture, and a corner that nothing covers. */
    greyCard(way: Way): Promise<Developed>
    /** Pixels of a skin from the last lit one into its dark half, with a floor beneath that the portrait doesn't know. */
    shadowEdge(way: Way): Promise<Developed>
  }
}

const SIZE = 128
const MIDDLE = SIZE / 2

async function studio() {
  const renderer = new WebGLRenderer({ alpha: true, antialias: true, preserveDrawingBuffer: true })
  renderer.setSize(SIZE, SIZE, false)
  renderer.setClearColor(0x000000, 0)
  const scene = new Scene()
  const camera = new PerspectiveCamera(20, 1, 0.1, 10)
  camera.position.z = 1
  const avatar = {
    renderer,
    scene,
    camera,
    canvas: renderer.domElement,
    headRadius: 0,
    bones: {},
    renderProfile: {},
    model: scene,
  }
  const chain = new AvatarDiffusion(avatar as unknown as Avatar3D, portraitSettings.get('sarah')!, {
    value: null,
  })
  await chain.load()
  const take = (way: Way, at: readonly (readonly [x: number, y: number])[]): Developed => {
    scene.updateMatrixWorld()
    if (way === 'direct') {
      renderer.toneMapping = CustomToneMapping
      renderer.render(scene, camera)
    } else chain.render(way === 'full')
    const gl = renderer.getContext()
    const pixels = at.map(([x, y]) => {
      const pixel = new Uint8Array(4)
      gl.readPixels(x, y, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, pixel)
      return [...pixel]
    })
    return { pixels, error: gl.getError() }
  }
  return { scene, chain, take }
}

window.greyCard = async (way) => {
  const { scene, chain, take } = await studio()
  const card = new MeshBasicMaterial()
  card.color.setRGB(0.18, 0.18, 0.18)
  scene.add(new Mesh(new PlaneGeometry(0.1, 0.1), card))
  chain.bind(card, undefined, way === 'full')
  return take(way, [
    [MIDDLE, MIDDLE],
    [2, 2],
  ])
}

window.shadowEdge = async (way) => {
  const { scene, chain, take } = await studio()
  const geometry = new PlaneGeometry(0.3, 0.3, 2, 1)
  // Its right half faces away from the lamp: as sharp an edge as any shadow's.
  const faces = geometry.toNonIndexed()
  const { position, normal } = faces.attributes
  for (let first = 0; first < position.count; first += 3) {
    const dark = position.getX(first) + position.getX(first + 1) + position.getX(first + 2) > 0
    for (let v = first; v < first + 3; v++) (normal as BufferAttribute).setXYZ(v, 0, 0, dark ? -1 : 1)
  }
  const skin = new MeshPhysicalMaterial({ color: '#bbbbbb', roughness: 1, specularIntensity: 0 })
  scene.add(new Mesh(faces, skin))
  const floor = new Mesh(new PlaneGeometry(1, 1), new MeshBasicMaterial({ transparent: true, opacity: 0.5 }))
  floor.position.set(0, -0.1, 0.01)
  floor.rotation.x = -Math.PI / 2
  const lamp = new DirectionalLight('#ffffff', 2)
  lamp.position.z = 1
  scene.add(floor, lamp)
  chain.bind(skin, 'skin', way === 'full')
  return take(
    way,
    [-2, 1, 2, 3].map((step) => [MIDDLE + step, MIDDLE]),
  )
}
