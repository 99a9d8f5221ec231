import { isChosen } from '../options/artist-gate'
import type { Avatar3DOptions } from '../options/avatar3d-options'
import type { Frames } from '../options/frames'
import { POSE_KEYS } from '../options/look-selection'

/** Keeps her arms where Natural has them when she changes her clothes in it. */
export class RestingHands {
  private shown: Frames | null = null

  /** To be called while nothing but her stance has her body. */
  clear(options: Avatar3DOptions, now: number): void {
    // A change of stance goes to arms that are clear already, and what she wore before it says nothing after it.
    if (options.transition || !isNatural(options)) {
      this.shown = null
      return
    }
    const natural = options.natural()
    if (natural === this.shown) return
    this.shown = natural
    options.show(options.stance(), now)
  }
}

/** She may have been taken to Natural for a conversation, out of a pose that was chosen for her. */
function isNatural({ selection, standing }: Avatar3DOptions): boolean {
  return !POSE_KEYS.some((key) => isChosen((standing ?? selection)[key]))
}
