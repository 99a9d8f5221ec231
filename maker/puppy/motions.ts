import { motionFiles } from '../motion/library'
import type { MakePart } from '../recipe'
import { CLIPS } from './clips/index'
import { IDLE_FACE } from './idle'
import { FLESH, PICTURE, PUPPET, SIGHT } from './puppet'
import { EYES, SKELETON } from './skeleton'

/** Her motion library: every clip, and her idle faces. */
export const make: MakePart = async (progress) =>
  motionFiles(
    {
      puppet: PUPPET,
      picture: PICTURE,
      eyes: SIGHT,
      bones: SKELETON.map((joint) => joint.name).filter((name) => !EYES.includes(name)),
      flesh: FLESH,
      clips: CLIPS,
      idleFace: IDLE_FACE,
    },
    progress,
  )
