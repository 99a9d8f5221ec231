import type { ScreenPoints } from '../options/screen-points'
import type { Avatar3D } from './avatar3d'

/** How the logical image lies on a surface: a point p shows at (x + p.x scale, y + p.y scale). */
export interface SurfaceFit {
  readonly scale: number
  readonly x: number
  readonly y: number
}

/** The part of the surface that she must stay in. */
export interface SurfaceRect {
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
}

/** The damped follow of a moving character. Offsets in surface units, velocities per second. */
export interface ViewportFollow extends SurfaceFit {
  readonly vx: number
  readonly vy: number
  /** Names the surface, the scale and the orbit it was made for. */
  readonly key: string
  readonly at: number
  /** The offsets that the caller gave then. */
  readonly input: { readonly x: number; readonly y: number }
}

export interface FollowOptions {
  /** The user placed her. */
  manual?: boolean
  visiblePoints?: ScreenPoints
}

export function keepMotionInViewport(
  _avatar: Avatar3D,
  fit: SurfaceFit,
  _surface: SurfaceRect,
  _options: FollowOptions = {},
): SurfaceFit {
  return fit
}
