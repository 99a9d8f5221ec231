import type { Avatar3D } from '../renderer/avatar3d'
import type { PoseChange } from './standing-place'

/** A clip plays, or is about to. */
export function hasClip({ motion }: Pick<Avatar3D, 'motion'>): boolean {
  return motion?.active != null || motion?.pending != null
}

/** Her body is on its way, or still settles: her feet and hands do so after everything else. */
export function isMoving(avatar: Avatar3D, now: number): boolean {
  const { options } = avatar
  return (
    hasClip(avatar) ||
    options?.transition != null ||
    options?.footing?.busy() === true ||
    avatar.poseDirector?.transition != null ||
    avatar.handLayer?.fading(now) === true
  )
}

/** Her change from one pose to another, if that moves her: also to where a clip begins when she has to get up for it. */
export function poseChange({ motion, options, poseDirector }: Avatar3D): PoseChange | null {
  if (!motion?.active) return poseDirector?.transition ?? options?.transition ?? null
  const { goal, way } = motion.active
  return goal && way?.passes ? { ...goal, passes: way.passes } : null
}
