import { clipFiles } from '../motion/library'
import { perform } from '../person/acting/act'
import { touchFaults } from '../person/acting/touch'
import { bodyField } from '../person/body-field'
import { fullHips } from '../person/full-hips'
import type { MakePart } from '../recipe'
import { ACTOR, FLESH } from './actor'
import { SITTING } from './clips/floor'
import { CLIPS } from './clips/index'
import { IDLE_FACE } from './idle'
import { POSED_BONES } from './posed-joints'
import { BODY } from './shape'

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
