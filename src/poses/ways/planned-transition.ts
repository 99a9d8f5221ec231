import { planArmPath } from '../../hands/rest/arm-path'
import { headBallOf } from '../../hands/rest/clear-resting-hands'
import { createPoseTransition } from '../../options/avatar3d-pose-transition'
import type { Avatar3D } from '../../renderer/avatar3d'
import type { Frames } from '../../skeleton/frames'
import type { PosePath } from '../held-pose'

/**
 * The way to frames for a character whose joints can't be read: her body blends, and her arms keep clear of it.
 * Throws, in words for the user, when they can't.
 */
export function plannedTransition(avatar: Avatar3D, target: Frames): PosePath {
  const { bones, current: from } = avatar.options!
  const body = createPoseTransition(bones, from, target, [avatar, ...avatar.secondaryBoneRigs])
  const { duration, sample } = planArmPath(bones, from, target, body.sample, headBallOf(avatar))
  return { from, target, duration: Math.max(duration, body.duration), sample }
}
