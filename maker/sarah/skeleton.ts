import { personSkeleton } from '../person/skeleton'
import type { Joint } from '../rig/skeleton'
import { HAIR_STYLE } from './hair'
import { LANDMARKS } from './landmarks'
import { EARRING_JOINTS, HAIR_RESTS, strandJoints } from './strands'

/** Her bones in node order: 44 body bones, then fingers, toes, eyes and lids, strands of hair, and earrings. */
export const SKELETON: readonly Joint[] = [
  ...personSkeleton(LANDMARKS).map((joint) => {
    const avatarHairRests = HAIR_RESTS[joint.name]
    return avatarHairRests ? { ...joint, extras: { avatarHairRests } } : joint
  }),
  ...strandJoints(HAIR_STYLE.chains),
  ...EARRING_JOINTS,
]
