import type { Avatar3D } from '../avatar3d'
import { VISEMES } from './face-channels'

/**
 * Shuts her mouth at once and ends a laugh, for a picture taken between the stage's frames: by itself it takes several.
 * After `resume` mouth and head go on as if there had been no picture.
 */
export function holdFace({
  visemeWeights,
  smooth,
  appearance,
}: Pick<Avatar3D, 'visemeWeights' | 'smooth' | 'appearance'>): {
  resume(): void
} {
  const sculpts = appearance?.face?.hold()
  const weights = { ...visemeWeights }
  const eased = { ...smooth }
  for (const viseme of VISEMES) visemeWeights[viseme] = 0
  smooth.intensity = 0
  return {
    resume() {
      sculpts?.resume()
      Object.assign(visemeWeights, weights)
      Object.assign(smooth, eased)
    },
  }
}
