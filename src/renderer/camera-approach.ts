import type { PerspectiveCamera, Vector3 } from 'three'
import type { ImageRect, Orbit } from './camera'

/** A camera that comes nearer to her, or steps back, by levels from -3 to 4. */
export interface CameraApproach {
  /** The camera and the rectangle before the first step. */
  origin: { camera: PerspectiveCamera; view: ImageRect }
  /** The world point that it approaches. */
  focus: Vector3
  level: number
  fromCamera: PerspectiveCamera
  targetCamera: PerspectiveCamera
  fromView: ImageRect
  targetView: ImageRect
  started: number
  duration: number
  moving: boolean
  baseOrbit: Orbit
  camera: PerspectiveCamera
  view: ImageRect
}
