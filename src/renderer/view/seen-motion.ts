import { type Bone, Matrix4, type Object3D, Vector3 } from 'three'
import type { Avatar3D } from '../avatar3d'

/**
 * What goes no farther than this in a frame of a 60 Hz display looks as smooth on every second one: points of the
 * window. A phone held as usual shows a point as a thirtieth of a degree. With less, her hands were still drawn sixty times
 * a second as they came to rest between two words.
 */
const UNSEEN = 1.5
const FRAME = 1000 / 60 // ms
/** The next picture is so many frames away. Up to there she goes on speeding up: the start of a gesture would come late, with a jolt. */
const AHEAD = 2

type Host = Pick<Avatar3D, 'model' | 'camera' | 'clearance'>

/** How fast she goes across the picture, as her joints and the folds of her clothes tell it. */
export class SeenMotion {
  /** Every second frame shows her as smoothly. */
  isSlow = false
  private model: Object3D | null = null
  private joints: Object3D[] = []
  /** Where each of them is now: three numbers in the world, metres. */
  private readonly spots: number[] = []
  private count = 0
  /** Where it was on the last picture: two numbers, points. */
  private readonly places: number[] = []
  private at = Number.NEGATIVE_INFINITY
  /** How far the farthest spot went in a frame, points. */
  private pace = Number.POSITIVE_INFINITY
  private wasSlow = false

  /** To be told of each picture once it is drawn. `now` in ms, the window's sides in points. */
  see({ model, camera, clearance }: Host, now: number, width: number, height: number): void {
    if (model !== this.model) this.take(model)
    const { joints, spots } = this
    this.count = 0
    for (let i = 0; i < joints.length; i++) this.note(spot.setFromMatrixPosition(joints[i].matrixWorld))
    clearance?.forEachFold(this.note)
    onPicture.multiplyMatrices(camera.projectionMatrix, camera.matrixWorldInverse)
    const gone = this.gone(spots, onPicture.elements, width / 2, height / 2)
    const pace = (gone * FRAME) / (now - this.at)
    const isSlow = pace + AHEAD * Math.max(0, pace - this.pace) <= UNSEEN
    this.isSlow = isSlow && this.wasSlow
    this.wasSlow = isSlow
    if (this.at > 0) this.pace = pace
    this.at = now
  }

  private take(model: Object3D | null): void {
    this.model = model
    this.joints = []
    model?.traverse((node) => {
      if ((node as Bone).isBone) this.joints.push(node)
    })
  }

  private readonly note = ({ x, y, z }: Vector3): void => {
    const { spots } = this
    const i = 3 * this.count++
    spots[i] = x
    spots[i + 1] = y
    spots[i + 2] = z
  }

  /** How far the farthest spot has gone since the last picture, points. One that is new has gone nowhere. */
  private gone(spots: readonly number[], e: readonly number[], wide: number, high: number): number {
    const { places } = this
    let farthest = 0
    for (let i = 0, at = 0; i < this.count; i++, at += 2) {
      const x = spots[3 * i]
      const y = spots[3 * i + 1]
      const z = spots[3 * i + 2]
      const near = 1 / (e[3] * x + e[7] * y + e[11] * z + e[15])
      const right = (e[0] * x + e[4] * y + e[8] * z + e[12]) * near * wide
      const up = (e[1] * x + e[5] * y + e[9] * z + e[13]) * near * high
      const way = (right - places[at]) ** 2 + (up - places[at + 1]) ** 2
      if (way > farthest) farthest = way
      places[at] = right
      places[at + 1] = up
    }
    return Math.sqrt(farthest)
  }
}

const spot = new Vector3()
const onPicture = new Matrix4()
