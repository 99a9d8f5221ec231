import type { HeadTurn } from '../../src/poses/held-pose'
import type { Avatar3D } from '../../src/renderer/avatar3d'

const LASTS = 1200 // ms
const DEPTH = 0.2 // radians

/** Nods with her head alone while she holds a pose: her clip of it moves all of her, and would cost her the pose. */
export class HeadNod {
  private began = Number.NEGATIVE_INFINITY
  /** How the pose has her head; null between nods. */
  private head: HeadTurn | null = null

  constructor(private readonly avatar: Pick<Avatar3D, 'poseDirector'>) {}

  get busy(): boolean {
    return this.head !== null
  }

  /** False for her who holds no pose, or is still on her way to it. */
  begin(now: number): boolean {
    const { poseDirector: director } = this.avatar
    if (!director?.held || director.transition) return false
    this.head ??= director.head
    this.began = now
    return true
  }

  /** Once a frame, before it is drawn. */
  apply(now: number): void {
    const { head } = this
    const { poseDirector: director } = this.avatar
    if (!head || !director) return
    const done = Math.max(0, (now - this.began) / LASTS)
    if (done >= 1 || director.transition) this.head = null
    // Another pose has her head from where it is.
    if (director.transition) return
    director.head = done >= 1 ? head : { ...head, pitch: head.pitch - depthAt(done) }
  }
}

/** How far down her head is, radians: twice, the second time less. */
const depthAt = (done: number): number => DEPTH * (1 - 0.6 * done) * Math.sin(2 * Math.PI * done) ** 2
