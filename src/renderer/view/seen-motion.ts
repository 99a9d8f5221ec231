import { type Bone, type Camera, Matrix4, type Object3D } from 'three'

/**
 * What goes no farther than this in a frame of a 60 Hz display looks as smooth on every second one: points of the
 * window. A phone held as usual shows a point as a thirtieth of a degree.
 */
const UNSEEN = 1
const FRAME = 1000 / 60 // ms

/** How fast she goes across the picture, as her joints tell it. */
export class SeenMotion {
  /** Every second frame shows her as smoothly. */
  isSlow = false
  private model: Object3D | null = null
  private readonly joints: Object3D[] = []
  /** Where each joint was on the last picture, x and y; points. */
  private places = new Float32Array(0)
  private at = Number.NEGATIVE_INFINITY
  private wasSlow = false

  /** To be told of each picture once it is drawn. `now` in ms, the window in points. */
  see(model: Object3D, camera: Camera, now: number, window: { width: number; height: number }): void {
    if (model !== this.model) this.take(model)
    const { joints, places } = this
    const { elements: e } = seen.multiplyMatrices(camera.projectionMatrix, camera.matrixWorldInverse)
    let farthest = 0
    for (let i = 0; i < joints.length; i++) {
      const { elements: m } = joints[i].matrixWorld
      const [x, y, z] = [m[12], m[13], m[14]]
      const near = 0.5 / (e[3] * x + e[7] * y + e[11] * z + e[15])
      const right = (e[0] * x + e[4] * y + e[8] * z + e[12]) * near * window.width
      const up = (e[1] * x + e[5] * y + e[9] * z + e[13]) * near * window.height
      farthest = Math.max(farthest, (right - places[2 * i]) ** 2 + (up - places[2 * i + 1]) ** 2)
      places[2 * i] = right
      places[2 * i + 1] = up
    }
    const isSlow = Math.sqrt(farthest) * FRAME <= UNSEEN * (now - this.at)
    // Where she begins to hurry, one picture may stay for two frames.
    this.isSlow = isSlow && this.wasSlow
    this.wasSlow = isSlow
    this.at = now
  }

  private take(model: Object3D): void {
    this.model = model
    this.joints.length = 0
    model.traverse((node) => {
      if ((node as Bone).isBone) this.joints.push(node)
    })
    this.places = new Float32Array(2 * this.joints.length)
  }
}

const seen = new Matrix4()
