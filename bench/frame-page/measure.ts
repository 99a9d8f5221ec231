import {
  DirectionalLight,
  HemisphereLight,
  NeutralToneMapping,
  type Object3D,
  PerspectiveCamera,
  PMREMGenerator,
  Scene,
  WebGLRenderer,
} from 'three'
import { RoomEnvironment } from 'three/addons/environments/RoomEnvironment.js'
import { MeshoptDecoder } from 'three/addons/libs/meshopt_decoder.module.js'
import { GLTFLoader } from 'three/addons/loaders/GLTFLoader.js'
import { Avatar3D } from '../../src/renderer/avatar3d'
import type { RenderPhases } from '../../src/renderer/frame-order'
import type { FrameState } from '../../src/renderer/frame-state'
import { LAYERS } from '../../src/renderer/layers'
import { createKtx2Loader } from '../../src/renderer/textures/ktx2'

/** Mean milliseconds on the page's own thread. */
export interface FrameCosts {
  plain: number
  whole: number
  phases: RenderPhases
}

const FRAMES = 2000
/** So many until the browser has compiled all of it: she lives for hours, not for seconds. */
const WARM_UP = 1200
const INTERVAL = 1000 / 60 // ms
/** Share of the frames that count: the slowest were disturbed by something else. */
const CALM = 0.6
const SIZE = { width: 390, height: 700 }

/** She talks, looks at the viewer and breathes, fitted to her whole figure, as on the phone. */
const stateAt = (now: number): FrameState => ({
  reduce: false,
  gaze: { x: 0, y: 0 },
  audienceContact: true,
  breathe: 1 + 0.0012 * Math.sin(now / 250),
  speaking: true,
  intensity: 0.8,
  visemeWeights: { aa: 0.5 + 0.5 * Math.sin(now / 60), oh: 0.3 },
  fitContent: true,
  stableFitContent: true,
})

/** Draws her frame by frame, in turns with the same model in a scene of plain three.js. */
export async function measure(address: string): Promise<FrameCosts> {
  const avatar = await new Avatar3D(LAYERS, SIZE).load(address)
  const plain = await plainScene(address)
  const drawPlainly = () => {
    plain.speak()
    plain.renderer.render(plain.scene, plain.camera)
  }
  avatar.render(0, stateAt(0))
  drawPlainly()
  for (const { renderer } of [avatar, plain]) sparePixels(renderer)

  const frames: FrameCosts[] = []
  for (let frame = 1; frame <= WARM_UP + FRAMES; frame++) {
    const now = frame * INTERVAL
    const drawHer = () => avatar.render(now, stateAt(now))
    // By turns first: the second finds the shared code warm.
    const herFirst = frame % 2 === 0
    const first = timed(herFirst ? drawHer : drawPlainly)
    const second = timed(herFirst ? drawPlainly : drawHer)
    const [whole, against] = herFirst ? [first, second] : [second, first]
    if (frame > WARM_UP) frames.push({ plain: against, whole, phases: { ...avatar.renderPhases! } })
  }
  frames.sort((a, b) => a.plain + a.whole - b.plain - b.whole)
  return meanOf(frames.slice(0, CALM * FRAMES))
}

/**
 * From now on everything is done up to the draw calls themselves: without a graphics card
 * the browser would draw on the same cores, and hold the page up by as much as it likes.
 */
function sparePixels(renderer: WebGLRenderer): void {
  Object.assign(renderer.getContext(), { drawElements: () => {}, drawArrays: () => {} })
}

/** The browser's clock is coarser than most phases: only their mean tells. */
function meanOf(frames: readonly FrameCosts[]): FrameCosts {
  const mean = (cost: (frame: FrameCosts) => number): number =>
    frames.reduce((sum, frame) => sum + cost(frame), 0) / frames.length
  const names = Object.keys(frames[0].phases) as (keyof RenderPhases)[]
  const phases = Object.fromEntries(names.map((name) => [name, mean((frame) => frame.phases[name])]))
  return {
    plain: mean((frame) => frame.plain),
    whole: mean((frame) => frame.whole),
    phases: phases as unknown as RenderPhases,
  }
}

interface PlainScene extends Pick<Avatar3D, 'renderer' | 'scene' | 'camera'> {
  /** Moves a face shape: three.js sends to the graphics card only what changed. */
  speak(): void
}

/** Lit alike and moving too, so that only her layers make the difference. */
async function plainScene(address: string): Promise<PlainScene> {
  const renderer = new WebGLRenderer({ alpha: true, antialias: true })
  renderer.setSize(SIZE.width, SIZE.height)
  const loader = new GLTFLoader()
    .setMeshoptDecoder(MeshoptDecoder)
    .setKTX2Loader(await createKtx2Loader(renderer, 2))
  const { scene: model } = await loader.loadAsync(address)
  const faces: number[][] = []
  model.traverse((node: Object3D & { morphTargetInfluences?: number[] }) => {
    node.frustumCulled = false
    if (node.morphTargetInfluences) faces.push(node.morphTargetInfluences)
  })
  let open = 0
  const speak = () => {
    open = (open + 0.01) % 1
    for (const face of faces) face[0] = open
  }
  const scene = new Scene().add(model, new HemisphereLight())
  for (let lamp = 0; lamp < 3; lamp++) scene.add(new DirectionalLight())
  scene.environment = new PMREMGenerator(renderer).fromScene(new RoomEnvironment()).texture
  renderer.toneMapping = NeutralToneMapping
  const camera = new PerspectiveCamera(30, SIZE.width / SIZE.height, 0.01, 50)
  camera.position.set(0, 0.8, 4)
  return { renderer, scene, camera, speak }
}

function timed(work: () => void): number {
  const from = performance.now()
  work()
  return performance.now() - from
}

Object.assign(window, { measureFrame: measure })
document.title = 'ready'
