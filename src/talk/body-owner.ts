import { inMadePose, isChosen, talkingStance } from '../options/artist-gate'
import { HAND_KEYS, POSE_KEYS } from '../options/look-selection'
import { ONE_STEP } from '../options/stance'
import type { AvatarTalk } from './avatar-talk'

/** Whether she keeps a pose, a prop or a hand as it is, so that talking only moves her head. */
export function nodOnly({ avatar, options }: AvatarTalk): boolean {
  const { selection } = options
  if (options.heldProp() || inMadePose(avatar)) return true
  return !talkingStance(options) || HAND_KEYS.some((key) => isChosen(selection[key]))
}

/** Somebody else's clip is on its way. */
export function otherPending({ avatar: { motion }, pending }: AvatarTalk): boolean {
  return motion?.pending != null && !pending
}

/** A clip that isn't talking plays or is on its way. */
export function otherClip(talk: AvatarTalk): boolean {
  const active = talk.avatar.motion?.active
  return (active != null && !active.talk) || otherPending(talk)
}

/**
 * Whether she is on her way to a stance. One that only brings her home, without a step, gives way to her words: out of
 * a clip it takes two thirds of a second, and her arms hung as long.
 */
function changesStance({ options }: AvatarTalk): boolean {
  const { transition, footing } = options
  if (!transition) return false
  const stands = options.restPose()
  if (transition.unguided || !footing || POSE_KEYS.some((key) => isChosen(stands[key]))) return true
  return footing.stepsTime(options.current, transition.target) >= ONE_STEP
}

/** Whether something else has her body, so that the talk layer has neither her arms nor her hands. */
export function isBusy(talk: AvatarTalk): boolean {
  return talk.yielded !== null || changesStance(talk) || otherClip(talk) || nodOnly(talk)
}

/** Takes her to Natural, from which she talks. False when she stays as she is. */
export function enterNatural(talk: AvatarTalk, now: number): boolean {
  if (!talk.active() || talk.yielded !== null || nodOnly(talk) || otherClip(talk)) return false
  return talk.options.enterNatural(now)
}

/** Brings back the pose she was in before a conversation. False when there is none to go back to. */
export function leaveNatural({ avatar, options }: AvatarTalk, now: number): boolean {
  const { motion } = avatar
  // With idle poses on she finds her way back by herself.
  if (options.enabled('playTransitions') || options.inMood) return false
  if (motion?.active || motion?.pending != null || inMadePose(avatar)) return false
  const { selection } = options
  const stands = options.restPose()
  if (POSE_KEYS.every((key) => (stands[key] || '') === (selection[key] || ''))) return false
  options.applyPose(selection, now)
  return true
}
