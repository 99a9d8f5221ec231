import { inMadePose, isChosen } from '../../options/artist-gate'
import type { Avatar3D } from '../../renderer/avatar3d'
import type { Side } from '../../skeleton/sides'

/** What a clip's entry may call a hand, and the shape it means. The first that fits counts. */
const NAMED: readonly (readonly [name: RegExp, shape: string])[] = [
  [/fist/i, 'fist'],
  [/point/i, 'softPoint'],
  [/thumbs ?up/i, 'thumbsUp'],
  [/spread|flat/i, 'openPalm'],
  [/peace/i, 'count2'],
  [/ok$/i, 'pinch'],
]
const SIDE_KEYS = Object.freeze({ l: 'leftHand', r: 'rightHand' } as const)

type Body = Pick<Avatar3D, 'options' | 'motion' | 'poseDirector'>

/** The shape that a hand takes by itself, or null when its fingers keep what the body gave them. */
export function handSource(avatar: Body, side: Side): string | null {
  if (choosesHand(avatar, side)) return null
  const { motion } = avatar
  const clip = motion?.active
  if (!clip) return inMadePose(avatar) ? null : 'relaxed'
  if (clip.clip.animatesFingers) return null
  const entry = motion.clips.get(clip.id)
  const name = entry?.[SIDE_KEYS[side]] ?? entry?.hands ?? ''
  const named = NAMED.find(([pattern]) => pattern.test(name))
  if (named) return named[1]
  // A curled hand would sink its fingertips into her hip; an arm at rest isn't there.
  const atRest = clip.talk && (clip.restShare?.[side] ?? 0) > 0.01
  return clip.id.includes('on-hip') && !atRest ? 'handOnChest' : 'relaxed'
}

/** Whether a prop was chosen, or a hand pose for both hands or for one of these. */
export function choosesHand({ options }: Pick<Avatar3D, 'options'>, ...sides: readonly Side[]): boolean {
  const look = options?.selection ?? {}
  return isChosen(look.prop) || isChosen(look.hands) || sides.some((side) => isChosen(look[SIDE_KEYS[side]]))
}
