import { clipFiles } from '../motion/library'
import { perform } from '../person/acting/act'
import { touchFaults } from '../person/acting/touch'
import { bodyField } from '../person/body-field'
import { fullHips } from '../person/full-hips'
import type { MakePart } from '../recipe'
import { ACTOR, FLESH } from './actor'
import { SITTING } from './clips/floor'
import { CLIPS } from './clips/index'
import { BODY } from './shape'
import { POSED_BONES } from './skeleton'

/** The faces she makes when nobody asks: seconds between them, and each one's length and peak weights. */
const IDLE_FACE = {
  every: [6, 13],
  gestures: [
    {
      id: 'smile',
      weight: 4,
      seconds: 2.6,
      channels: { mouthSmileLeft: 0.4, mouthSmileRight: 0.34, cheekSquintLeft: 0.25, cheekSquintRight: 0.22 },
      attack: 0.5,
      release: 0.8,
    },
    {
      id: 'press',
      weight: 2,
      seconds: 1.3,
      channels: { mouthPressLeft: 0.45, mouthPressRight: 0.45, mouthRollLower: 0.25 },
      attack: 0.25,
      release: 0.4,
    },
    {
      id: 'wonder',
      weight: 2,
      seconds: 1.8,
      channels: { browInnerUp: 0.35, browOuterUpLeft: 0.3, browOuterUpRight: 0.2 },
      attack: 0.3,
      release: 0.6,
    },
    {
      id: 'smirk',
      weight: 1,
      seconds: 1.9,
      channels: { mouthSmileLeft: 0.45, cheekSquintLeft: 0.25, mouthPressRight: 0.15 },
      attack: 0.35,
      release: 0.6,
    },
    {
      id: 'sigh',
      weight: 1,
      seconds: 2,
      channels: { jawOpen: 0.07, mouthFunnel: 0.12, browInnerUp: 0.12 },
      attack: 0.5,
      release: 0.8,
    },
  ],
}

/** When she rests on her heels in the clip in which she sits, seconds. */
const SEATED = 3.4

/** Her motion library: every clip, and her idle faces. */
export const make: MakePart = async (progress) => {
  const body = bodyField(BODY)
  return clipFiles(
    {
      figure: ACTOR,
      play: (act) => perform(ACTOR, act),
      bones: POSED_BONES,
      flesh: FLESH,
      clips: CLIPS,
      idleFace: IDLE_FACE,
      compact: true,
      inspect: (id, baked) => touchFaults(id, ACTOR, baked, body),
      hips: (id, { fps, frames }) =>
        id === SITTING.id ? fullHips(ACTOR, body, frames[Math.round(SEATED * fps)]!) : undefined,
    },
    progress,
  )
}
