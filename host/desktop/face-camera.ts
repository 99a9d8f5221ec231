import { talkingStance } from '../../src/options/artist-gate'
import type { Avatar3D } from '../../src/renderer/avatar3d'
import type { ViewRect } from '../../src/renderer/view/camera'
import { zoomScale } from '../../src/stage/window-zoom'

const ZOOM = Object.freeze({ least: 0.2, most: 5 })

/** A camera that comes to her face step by step and goes back, while she stays where she is. */
export class FaceCamera {
  private magnified = 1

  constructor(private readonly avatar: Avatar3D) {}

  get on(): boolean {
    return this.avatar.cameraApproach !== null
  }

  get moving(): boolean {
    return this.avatar.cameraApproach?.moving === true
  }

  /** False when there is no further step that way, or when her face isn't where she stands. */
  step(way: 'closer' | 'back', now: number): boolean {
    const { avatar } = this
    const { options } = avatar
    if (options && !talkingStance(options)) return false
    if (!avatar.approachCamera(way, now, avatar.currentView)) return false
    // She would step out of the picture, or turn away.
    options?.hold('playTransitions', true)
    options?.applyPose(options.selection, now)
    return true
  }

  zoom(factor: number): void {
    this.magnified = zoomScale(this.magnified, factor, ZOOM.least, ZOOM.most)
  }

  leave(): void {
    this.magnified = 1
    this.avatar.resetCameraApproach()
    this.avatar.options?.hold('playTransitions', false)
  }

  /** What the camera shows now on a stage of this shape; null while it is where it always is. */
  view(now: number, aspect: number, reduce: boolean): ViewRect | null {
    const { width, height } = this.avatar
    const frame = this.avatar.approachFrame(now, { aspect, reduce, zoom: this.magnified })
    return frame && { ...frame.view, pixelWidth: width, pixelHeight: height }
  }
}
