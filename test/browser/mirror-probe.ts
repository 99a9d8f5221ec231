/*
 * Renders one metal ball twice for each roughness, lit first by surroundings that three.js
 * prefilters from the half-float picture, then by those that `mirroredLight` makes from a second
 * file, and gives back both sets of pixels to compare.
 */
import {
  DataTexture,
  EquirectangularReflectionMapping,
  HalfFloatType,
  LinearFilter,
  Mesh,
  MeshStandardMaterial,
  OrthographicCamera,
  PMREMGenerator,
  RGBAFormat,
  Scene,
  SphereGeometry,
  type Texture,
  WebGLRenderer,
} from 'three'
import { ENVIRONMENT } from '../../maker/sarah/pack/environment'
import { mirroredLight } from '../../src/renderer/view/mirrored-light'

declare global {
  interface Window {
    /** Pixels of metal balls in her studio, as the library draws that, and as it comes ready-made. */
    mirrorBalls(roughnesses: readonly number[]): Promise<{ drawn: number[]; readyMade: number[] }[]>
  }
}

const SIDE = 48 // px

const bytesOf = async (file: string): Promise<ArrayBuffer> => (await fetch(`/${file}`)).arrayBuffer()

window.mirrorBalls = async (roughnesses) => {
  const renderer = new WebGLRenderer()
  renderer.setSize(SIDE, SIDE, false)
  const { file, width, height, mirrored } = ENVIRONMENT
  const picture = new DataTexture(
    new Uint16Array(await bytesOf(file)),
    width,
    height,
    RGBAFormat,
    HalfFloatType,
  )
  picture.mapping = EquirectangularReflectionMapping
  picture.magFilter = LinearFilter
  // Puts the file's first row at the top of the texture, v = 1; a DataTexture isn't flipped by
  // default.
  picture.flipY = true
  picture.needsUpdate = true
  const drawn = new PMREMGenerator(renderer).fromEquirectangular(picture).texture
  const readyMade = mirroredLight(new Uint16Array(await bytesOf(mirrored)))
  const scene = new Scene()
  // Full metal has no diffuse part, so without lamps the ball shows nothing but its mirrored
  // surroundings.
  const material = new MeshStandardMaterial({ metalness: 1 })
  scene.add(new Mesh(new SphereGeometry(), material))
  // The ball of radius 1 just fills the frame, and from z = 2 it lies at depths 1 to 3.
  const camera = new OrthographicCamera(-1, 1, 1, -1, 0, 4)
  camera.position.z = 2
  const look = (surroundings: Texture) => {
    // Dark enough that its brightest lamp keeps a colour.
    scene.environmentIntensity = 0.06
    scene.environment = surroundings
    renderer.render(scene, camera)
    const gl = renderer.getContext()
    const pixels = new Uint8Array(4 * SIDE ** 2)
    // Has to follow the render in the same task, as the drawing buffer isn't preserved once the
    // browser composites.
    gl.readPixels(0, 0, SIDE, SIDE, gl.RGBA, gl.UNSIGNED_BYTE, pixels)
    return [...pixels]
  }
  return roughnesses.map((roughness) => {
    material.roughness = roughness
    return { drawn: look(drawn), readyMade: look(readyMade) }
  })
}
