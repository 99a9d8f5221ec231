import { isChosen } from '../options/artist-gate'
import type { Avatar3DOptions } from '../options/avatar3d-options'
import { POSE_KEYS } from '../options/look-selection'
import type { Frames } from '../skeleton/frames'

/** Takes her arms to where Natural has them when she changes her clothes in it. */
export class RestingHands {
  /** Somebody has seen her: from then on her arms move there. */
  seen = false
  private shown: Frames | null = null

  /**
   * To be called while nothing but her stance has her body. What she puts on may arrive while she is on her way.
   * Answers whether it wrote her bones anew.
   */
  clear(options: Avatar3DOptions, now: number): boolean {
    const natural = isNatural(options) ? options.natural() : null
    if (natural === this.shown) return false
    this.shown = natural
    if (!natural) return false
    if (this.seen || options.transition) options.applyPose(options.restPose(), now)
    else options.show(options.stance(), now)
    this.seen = true
    return true
  }
}

/** She may have been taken to Natural for a conversation, out of a pose that was chosen for her. */
function isNatural({ selection, standing }: Avatar3DOptions): boolean {
  return !POSE_KEYS.some((key) => isChosen((standing ?? selection)[key]))
}
