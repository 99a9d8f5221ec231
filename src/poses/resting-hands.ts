import { isChosen } from '../options/artist-gate'
import type { Avatar3DOptions } from '../options/avatar3d-options'
import type { BoneRecord, Frames } from '../options/frames'
import { type LookSelection, POSE_KEYS } from '../options/look-selection'
import type { Avatar3D } from '../renderer/avatar3d'

/** Keeps arms that hang at rest out of her hips and thighs. */
export interface RestingArms<Config extends { readonly key: string } = { readonly key: string }> {
  /** What she is measured with; another key means other clothes or another body. */
  restConfig(avatar: Avatar3D): Config
  /** The stance with both hands clear; the very frames when they are. Throws when they can't be cleared. */
  restingStance(bones: readonly BoneRecord[], frames: Frames, rest: Config): Frames
}

/** Clears her hands once for every stance that she is shown in. */
export class RestingHands {
  private cleared: Frames | null = null
  private key = ''

  constructor(
    private readonly avatar: Avatar3D,
    private readonly arms: RestingArms,
  ) {}

  /** To be called while nothing but her stance has her body. */
  clear(options: Avatar3DOptions): void {
    if (isPosed(options)) return
    const rest = this.arms.restConfig(this.avatar)
    if (options.current === this.cleared && rest.key === this.key) return
    this.key = rest.key
    try {
      const safe = this.arms.restingStance(options.bones, options.current, rest)
      options.current = safe
      options.write(safe)
    } catch {
      // A stance whose own hands can't be cleared shows as it is, and isn't tried again.
    }
    this.cleared = options.current
  }
}

/** A pose that was chosen for her keeps its hands. Natural, taken for a conversation, has none of its own. */
function isPosed({ selection, standing }: Avatar3DOptions): boolean {
  const names = (look: LookSelection) => POSE_KEYS.some((key) => isChosen(look[key]))
  return names(selection) && (!standing || names(standing))
}
