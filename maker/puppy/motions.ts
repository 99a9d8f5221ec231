import { motionFiles } from '../motion/library'
import type { MakePart } from '../recipe'
import { CLIPS } from './clips/index'
import { FLESH, PICTURE, PUPPET } from './puppet'
import { EYES, SKELETON } from './skeleton'

const SMALL_SMILE = { mouthSmileLeft: 0.2, mouthSmileRight: 0.2 }

/** The faces she makes when nobody asks: seconds between them, and each one's length and peak weights. */
const IDLE_FACE = {
  every: [5, 10],
  gestures: [
    {
      id: 'pant',
      weight: 3,
      seconds: 2.6,
      channels: { jawOpen: 0.3, tongueOut: 0.6, ...SMALL_SMILE },
      pulse: { hz: 3.2, depth: 0.45, channels: ['jawOpen'] },
    },
    { id: 'lick', weight: 2, seconds: 0.9, channels: { tongueOut: 1, jawOpen: 0.16 } },
    {
      id: 'yawn',
      weight: 1,
      seconds: 2.4,
      channels: { jawOpen: 1, eyeBlinkLeft: 0.7, eyeBlinkRight: 0.7, browInnerUp: 0.3 },
      attack: 0.8,
      release: 0.6,
    },
    {
      id: 'grin',
      weight: 2,
      seconds: 1.6,
      channels: {
        mouthSmileLeft: 0.8,
        mouthSmileRight: 0.8,
        cheekSquintLeft: 0.4,
        cheekSquintRight: 0.4,
        jawOpen: 0.1,
      },
    },
    {
      id: 'blep',
      weight: 1,
      seconds: 3,
      channels: { tongueOut: 0.55, jawOpen: 0.02, mouthSmileLeft: 0.1, mouthSmileRight: 0.1 },
    },
    {
      id: 'sniff',
      weight: 2,
      seconds: 1.4,
      channels: { noseSneerLeft: 0.35, noseSneerRight: 0.35 },
      pulse: { hz: 5, depth: 0.9, channels: ['noseSneerLeft', 'noseSneerRight'] },
    },
  ],
}

/** Her motion library: every clip, and her idle faces. */
export const make: MakePart = async (progress) =>
  motionFiles(
    {
      puppet: PUPPET,
      picture: PICTURE,
      bones: SKELETON.map((joint) => joint.name).filter((name) => !EYES.includes(name)),
      flesh: FLESH,
      clips: CLIPS,
      idleFace: IDLE_FACE,
    },
    progress,
  )
