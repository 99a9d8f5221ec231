import {
  AnimationMixer,
  DirectionalLight,
  HemisphereLight,
  NeutralToneMapping,
  PerspectiveCamera,
  PMREMGenerator,
  Scene,
  WebGLRenderer,
} from 'three'
import { RoomEnvironment } from 'three/addons/environments/RoomEnvironment.js'
import type { Deed } from './deeds'
import { makeFigure } from './figure'

const FRAME = 1 / 60 // seconds

const renderer = new WebGLRenderer({ alpha: true, antialias: true })
renderer.setSize(innerWidth, innerHeight)
renderer.toneMapping = NeutralToneMapping
document.body.append(renderer.domElement)
const { figure, clips } = makeFigure()
const scene = new Scene().add(figure, new HemisphereLight())
for (let lamp = 0; lamp < 3; lamp++) scene.add(new DirectionalLight())
scene.environment = new PMREMGenerator(renderer).fromScene(new RoomEnvironment()).texture
const camera = new PerspectiveCamera(30, innerWidth / innerHeight, 0.01, 50)
camera.position.set(0, 0.85, 3.6)
const mixer = new AnimationMixer(figure)

/** What the benchmark asks of this page. */
export interface Yardstick {
  /** So many seconds of a life, drawn on every frame of a 60 Hz display, as fast as the machine can. */
  live(deed: Deed, seconds: number): void
  /** Draws one picture. */
  draw(): void
  renderer: WebGLRenderer
}

const yardstick: Yardstick = {
  live(deed, seconds) {
    mixer.stopAllAction()
    mixer.clipAction(clips[deed]).play()
    for (let at = 0; at < seconds; at += FRAME) {
      mixer.update(FRAME)
      renderer.render(scene, camera)
    }
  },
  draw: () => renderer.render(scene, camera),
  renderer,
}
yardstick.draw()
Object.assign(window, { yardstick })
