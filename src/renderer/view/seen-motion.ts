import { type Bone, Matrix4, type Object3D, type Vector3 } from 'three'
import type { Avatar3D } from '../avatar3d'

/**
 * What goes no farther than this in a frame of a 60 Hz display looks as smooth on every second one: points of the
 * window. A phone held as usual shows a point as a thirtieth of a degree.
 */
const UNSEEN = 1
const FRAME = 1000 / 60 // ms

type Host = Pick<Avatar3D, 'model' | 'camera' | 'clearance'>

/** How fast she goes across the picture, as her joints and the folds of her clothes tell it. */
export class SeenMotion {
  /** Every second frame shows her as smoothly. */
  isSlow = false
  private model: Object3D | null = null
  private joints: Object3D[] = []
  /** Where each of them was on the last picture, x and y; points. */
  private readonly places: number[] = []
  private count = 0
  /** How far the farthest has gone since, squared. */
  private farthest = 0
  private readonly window = { width: 0, height: 0 }
  private at = Number.NEGATIVE_INFINITY
  private wasSlow = false

  /** To be told of each picture once it is drawn. `now` in ms, the window's sides in points. */
  see({ model, camera, clearance }: Host, now: number, width: number, height: number): void {
    if (model !== this.model) this.take(model)
    onPicture.multiplyMatrices(camera.projectionMatrix, camera.matrixWorldInverse)
    Object.assign(this.window, { width, height })
    this.count = this.farthest = 0
    for (const { matrixWorld } of this.joints) {
      const { elements } = matrixWorld
      this.follow(elements[12], elements[13], elements[14])
    }
    clearance?.forEachFold(this.followFold)
    const isSlow = Math.sqrt(this.farthest) * FRAME <= UNSEEN * (now - this.at)
    // Where she begins to hurry, one picture may stay for two frames.
    this.isSlow = isSlow && this.wasSlow
    this.wasSlow = isSlow
    this.at = now
  }

  private take(model: Object3D | null): void {
    this.model = model
    this.joints = []
    model?.traverse((node) => {
      if ((node as Bone).isBone) this.joints.push(node)
    })
  }

  private readonly followFold = ({ x, y, z }: Vector3): void => this.follow(x, y, z)

  private follow(x: number, y: number, z: number): void {
    const { places, window } = this
    const { elements: e } = onPicture
    const near = 0.5 / (e[3] * x + e[7] * y + e[11] * z + e[15])
    const right = (e[0] * x + e[4] * y + e[8] * z + e[12]) * near * window.width
    const up = (e[1] * x + e[5] * y + e[9] * z + e[13]) * near * window.height
    const i = 2 * this.count++
    const gone = (right - places[i]) ** 2 + (up - places[i + 1]) ** 2
    // What is seen for the first time has gone nowhere.
    if (gone > this.farthest) this.farthest = gone
    places[i] = right
    places[i + 1] = up
  }
}

const onPicture = new Matrix4()
