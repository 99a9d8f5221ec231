import type { ChannelWeights } from '../renderer/face/face-channels'
import { approach } from '../skeleton/easing'

/** The shape that takes her weight to her other leg. It is made for the stance she stands in by herself. */
const SHIFT = 'naturalShift'
/** Her hips are this slow to follow, ms. */
const FOLLOWS = 280
/** Less than this nobody sees, 0 to 1. */
const SETTLED = 0.004

/**
 * Lets idle gestures shift her weight at the pace of a body. A face drops a gesture within a tenth of a second when she
 * begins to speak: her hips would leap by 4 cm. Anywhere but in her natural stance she keeps her weight where it is.
 */
export class ShiftedWeight {
  private weight = 0
  private last = 0

  /** This frame's gesture (`now` in ms) with her weight where it has got to. */
  follow(gesture: ChannelWeights, now: number, natural: boolean): ChannelWeights {
    const { [SHIFT]: wanted = 0, ...others } = gesture
    const target = natural ? wanted : 0
    this.weight = approach(this.weight, target, now - this.last, FOLLOWS)
    this.last = now
    return this.weight < SETTLED && target === 0 ? others : { ...others, [SHIFT]: this.weight }
  }
}
