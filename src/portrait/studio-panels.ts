/*
 * Builds a small scene of glowing sheets, renders it from its middle into a prefiltered
 * environment map, and frees everything but that map. The scene lives only as long as the call.
 */
import {
  Color,
  DoubleSide,
  Mesh,
  MeshBasicMaterial,
  PlaneGeometry,
  PMREMGenerator,
  Scene,
  type WebGLRenderer,
  type WebGLRenderTarget,
} from 'three'

const BACKGROUND = new Color(0.055, 0.06, 0.075)
/** Radians by which reflections are softened. */
const BLUR = 0.03

interface Panel {
  readonly colour: string
  readonly power: number
  readonly from: readonly [x: number, y: number, z: number]
  readonly size: readonly [width: number, height: number]
}

const PANELS: readonly Panel[] = Object.freeze([
  { colour: '#fff1e5', power: 12, from: [-2.2, 2.8, 3], size: [3.5, 4] },
  { colour: '#e5efff', power: 5, from: [2.5, 1.5, 2], size: [2, 3] },
  { colour: '#ffffff', power: 16, from: [0.7, 2, -2.4], size: [2, 3] },
])

/** Three bright sheets in a dark room, as light and reflections for every roughness. The caller owns it. */
export function studioPanels(renderer: WebGLRenderer): WebGLRenderTarget {
  const room = new Scene()
  room.background = BACKGROUND
  for (const { colour, power, from, size } of PANELS) {
    // Tone mapping would squeeze values above one, which the sheets need to count as lamps.
    const light = new MeshBasicMaterial({ color: colour, side: DoubleSide, toneMapped: false })
    // Goes far past white: a full channel at power 12 becomes 12.
    light.color.multiplyScalar(power)
    const panel = new Mesh(new PlaneGeometry(...size), light)
    panel.position.set(...from)
    // Turns the sheet's face to the middle, from where the room is captured; its position has to
    // be set before.
    panel.lookAt(0, 0, 0)
    room.add(panel)
  }
  const prefilter = new PMREMGenerator(renderer)
  try {
    return prefilter.fromScene(room, BLUR)
  } finally {
    // Runs after the map is rendered, and also when rendering fails, so neither way leaves the
    // sheets' buffers or the generator's own on the graphics card.
    prefilter.dispose()
    room.traverse((node) => {
      if (!(node instanceof Mesh)) return
      node.geometry.dispose()
      node.material.dispose()
    })
  }
}
