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
import { createKtx2Loader } from '../../src/renderer/ktx2'
import type { FrameState } from '../../src/stage/frame-state'

/** Mean milliseconds on the page's own thread. */
export interface FrameCosts {
  plain: number
  whole: number
  phases: RenderPhases
}

const FRAMES = 120
const WARM_UP = 30
/** Share of the frames that count: the slowest were disturbed by something else. */
const CALM = 0.8
/** Small, so that the software drawing behind the browser doesn't hold up the page. */
const SIZE = { width: 96, height: 160 }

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
  const avatar = await new Avatar3D(SIZE).load(address)
  const drawPlainly = await plainScene(address)
  const frames: FrameCosts[] = []
  for (let frame = 0; frame < WARM_UP + FRAMES; frame++) {
    const now = await new Promise(requestAnimationFrame)
    const drawHer = () => avatar.render(now, stateAt(now))
    // By turns first: whoever draws first in a frame pays for waking up.
    const [first, second] = frame % 2 ? [drawHer, drawPlainly] : [drawPlainly, drawHer]
    const costs = [timed(first), timed(second)]
    const [whole, plain] = frame % 2 ? costs : costs.reverse()
    if (frame >= WARM_UP) frames.push({ plain, whole, phases: { ...avatar.renderPhases! } })
  }
  frames.sort((a, b) => a.plain + a.whole - b.plain - b.whole)
  return meanOf(frames.slice(0, CALM * FRAMES))
}

/** The browser's clock is coarser than most phases: only their mean tells. */
function meanOf(frames: readonly FrameCosts[]): FrameCosts {
  const mean = (cost: (frame: FrameCosts) => number): number =>
    frames.reduce((sum, frame) => sum + cost(frame), 0) / frames.length
  const names = Object.keys(frames[0]!.phases) as (keyof RenderPhases)[]
  const phases = Object.fromEntries(names.map((name) => [name, mean((frame) => frame.phases[name])]))
  return {
    plain: mean((frame) => frame.plain),
    whole: mean((frame) => frame.whole),
    phases: phases as unknown as RenderPhases,
  }
}

/** Lit alike, so that only her layers make the difference. */
async function plainScene(address: string): Promise<() => void> {
  const renderer = new WebGLRenderer({ alpha: true, antialias: true })
  renderer.setSize(SIZE.width, SIZE.height)
  const loader = new GLTFLoader()
    .setMeshoptDecoder(MeshoptDecoder)
    .setKTX2Loader(await createKtx2Loader(renderer))
  const { scene: model } = await loader.loadAsync(address)
  model.traverse((node: Object3D) => {
    node.frustumCulled = false
  })
  const scene = new Scene().add(model, new HemisphereLight())
  for (let lamp = 0; lamp < 3; lamp++) scene.add(new DirectionalLight())
  scene.environment = new PMREMGenerator(renderer).fromScene(new RoomEnvironment()).texture
  renderer.toneMapping = NeutralToneMapping
  const camera = new PerspectiveCamera(30, SIZE.width / SIZE.height, 0.01, 50)
  camera.position.set(0, 0.8, 4)
  return () => renderer.render(scene, camera)
}

function timed(work: () => void): number {
  const from = performance.now()
  work()
  return performance.now() - from
}

Object.assign(window, { measureFrame: measure })
document.title = 'ready'
