import { bodyPoses } from '../options/hand-behind-back'
import type { Avatar3D } from '../renderer/avatar3d'
import type { NamedClip } from './motion-names'
import type { Performances } from './performances'
import { isDestination } from './stage-destinations'

/**
 * What she is to do with her body: "motion:" and a clip, "pose:" and a body pose (her usual stance without one),
 * "walk:" and where to, or "stay".
 */
export type RigAction = string

/** What her moves are chosen from. */
export type MovingRig = Pick<Avatar3D, 'motion' | 'options'>

const WALKS: readonly string[] = ['closer', 'back', 'walk-around', 'run-around']
/** The dance she begins with. */
const FIRST_DANCE = 'joyful-sway'

/** Whether a clip is a dance. What merely sways may be a tail. */
export const isDance = ({ id, label = '', category = '' }: NamedClip): boolean =>
  /danc|groove/i.test(`${id} ${label} ${category}`)

/**
 * What a reaction comes to on this rig, or null. `reaction` is "action:" and a word or a clip, or a bare clip id;
 * `last` is the clip she must not play again.
 */
export function actionFor(
  reaction: string,
  { motion, options }: MovingRig,
  performances: Performances,
  last: string | null,
): RigAction | null {
  const clips: ReadonlyMap<string, NamedClip> | undefined = motion?.clips
  if (!clips) return null
  const action = reaction.startsWith('action:') ? reaction.slice('action:'.length) : ''
  if (action === 'stay') return action
  if (action === 'come') return 'walk:closer'
  if (WALKS.includes(action) || isDestination(action)) return `walk:${action}`

  const clip = reaction.replace(/^action:clip:/, '')
  if (clips.has(clip) && clip !== last) return `motion:${clip}`

  const pick = (fits: (clip: NamedClip) => boolean): RigAction | null => {
    const picked = performances.pickFresh([...clips.values()].filter(fits))
    return picked && `motion:${picked.id}`
  }
  const before = last === null ? undefined : clips.get(last)
  if (action === 'another' || clips.has(clip)) {
    if (!before || isDance(before)) return pick(isDance)
    return pick(({ category = '' }) => category === (before.category ?? ''))
  }
  if (action === 'random-motion') return pick(() => true)
  if (action === 'dance' && !last && clips.has(FIRST_DANCE)) return `motion:${FIRST_DANCE}`
  if (action === 'dance' || action === 'random-dance') return pick(isDance)
  return GESTURES.has(action) ? gesture(action, clips, options) : null
}

const GESTURES: ReadonlySet<string> = new Set(['wave', 'heart', 'sit', 'stand'])

/** The clip that has the word in its name, else the pose that does. */
function gesture(
  word: string,
  clips: ReadonlyMap<string, NamedClip>,
  options: MovingRig['options'],
): RigAction | null {
  const token = new RegExp(`(?:^|[- ])${word}(?:$|[- ])`, 'i')
  const clip = [...clips.values()].find(({ id, label = '' }) => token.test(`${id} ${label}`))
  if (clip) return `motion:${clip.id}`
  if (word === 'stand') return 'pose:'
  const named = (text: string) => text.toLowerCase().includes(word)
  const pose = options && bodyPoses(options).find(({ id, label = '' }) => named(`${id} ${label}`))
  return pose ? `pose:${pose.id}` : null
}
