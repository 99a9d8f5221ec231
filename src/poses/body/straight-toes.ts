import type { BoneRecord, Frames } from '../../skeleton/frames'
import { landmarkOf, splitName } from './bone-roles'

/**
 * Frames with her toes as at rest, for a pose that takes all it says nothing of from them. The floor bends toes anew
 * in every frame; those that a clip or a tiptoe had bent would stay up in a shoe that stands flat.
 */
export function withStraightToes(bones: readonly BoneRecord[], frames: Frames): Frames {
  return frames.map((frame, i) => {
    const { name, rest } = bones[i]
    return landmarkOf(splitName(name).name)?.landmark === 'toe' ? rest : frame
  })
}
