import { type Bone, type DirectionalLight, type Object3D, Vector3 } from 'three'
import type { Avatar3D } from '../renderer/avatar3d'

/**
 * How far any part of her may go before her shadow follows, metres: its edge is five times as soft. And how long it
 * may stay (ms), for her face moves without her joints.
 */
const STAYS = Object.freeze({ metres: 0.002, ms: 200 })
/** Beside each joint, in its own space, a point that goes along when it only turns; metres. */
const BESIDE = 0.05

type Host = Pick<Avatar3D, 'model' | 'options' | 'clearance'>

/**
 * Tells when her shadow has to be drawn anew. That takes a quarter of her frame, and at rest she hardly moves from one
 * to the next.
 */
export class StillShadow {
  private readonly joints: Object3D[] = []
  /** Where the light, her joints and the folds of her clothes are now, and where they were when it was last drawn. */
  private places: Vector3[] = []
  private drawn: Vector3[] = []
  private count = 0
  private hasMoved = false
  private look: unknown
  private drawnAt = Number.NEGATIVE_INFINITY

  constructor(private readonly avatar: Host) {
    avatar.model?.traverse((node) => {
      if ((node as Bone).isBone) this.joints.push(node)
    })
  }

  /** To be asked in every frame, in which the shadow of this light is then drawn if it says so. `now` in ms. */
  isStale({ position, shadow }: DirectionalLight, now: number): boolean {
    const { joints, avatar } = this
    const look = avatar.options?.selection
    this.hasMoved = !shadow.map || look !== this.look || now - this.drawnAt >= STAYS.ms
    this.count = 0
    this.see(position)
    for (const { matrixWorld } of joints) this.see(point.setScalar(BESIDE).applyMatrix4(matrixWorld))
    avatar.clearance?.forEachFold(this.see)
    if (!this.hasMoved) return false
    ;[this.places, this.drawn] = [this.drawn, this.places]
    this.look = look
    this.drawnAt = now
    return true
  }

  private readonly see = (at: Vector3): void => {
    const i = this.count++
    this.places[i] ??= new Vector3()
    this.places[i].copy(at)
    this.hasMoved ||= !this.drawn[i] || at.distanceToSquared(this.drawn[i]) > STAYS.metres ** 2
  }
}

const point = new Vector3()
