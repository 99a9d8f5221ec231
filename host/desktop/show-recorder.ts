import { type Backdrop, mimeTypesFor } from '../../src/stage/backdrops'
import { type Actor, Compositor, type Scene } from '../../src/stage/compositor'
import { withLength } from './film-length'

const FRAME = Object.freeze({ width: 864, height: 1080 })
const RATE = 30 // frames a second, at most
const BITS = 6_000_000 // a second

/** Records what she does as a film, composed apart from the live stage. */
export class ShowRecorder {
  private readonly begun = performance.now()
  private readonly compositor: Compositor
  private readonly recorder: MediaRecorder
  private readonly pieces: Blob[] = []

  /** `sound` is her voice. */
  constructor(backdrop: Backdrop, sound: MediaStream) {
    const canvas = document.createElement('canvas')
    Object.assign(canvas, FRAME)
    this.compositor = new Compositor(canvas.getContext('2d')!, { ...FRAME, backdrop })
    const tracks = [...canvas.captureStream(RATE).getTracks(), ...sound.getTracks()]
    const mimeType = mimeTypesFor(backdrop).find((type) => MediaRecorder.isTypeSupported(type))
    this.recorder = new MediaRecorder(new MediaStream(tracks), { mimeType, videoBitsPerSecond: BITS })
    this.recorder.ondataavailable = ({ data }) => this.pieces.push(data)
    this.recorder.start(1000)
  }

  /** How long the film is, whole seconds. Null until her first picture is in it, which takes a slow machine a while. */
  get seconds(): number | null {
    // Nothing is written before there are both pictures and sound.
    const exists = this.pieces.some(({ size }) => size > 0)
    return exists ? Math.floor((performance.now() - this.begun) / 1000) : null
  }

  /** Takes her picture of this moment into the film. She stands on a stage of this size in points. */
  frame(actor: Actor, { width, height }: { width: number; height: number }, scene: Scene): void {
    // Beside a narrow window the film's set goes on: a picture as narrow as that would cut off her head and feet.
    const set = { width: Math.max(width, (height * FRAME.width) / FRAME.height), height }
    this.compositor.draw([{ ...actor, x: actor.x + (set.width - width) / 2 }], set, scene)
  }

  /** Ends the film and gives it. */
  stop(): Promise<Blob> {
    const { recorder, pieces } = this
    return new Promise((resolve) => {
      const length = performance.now() - this.begun
      recorder.onstop = () => resolve(withLength(new Blob(pieces, { type: recorder.mimeType }), length))
      recorder.stop()
      for (const track of recorder.stream.getVideoTracks()) track.stop()
    })
  }
}
