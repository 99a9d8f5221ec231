import type { Arm } from '../../hands/arm'
import { emptyShape, type ShapeAngles, type ShapeName } from '../../hands/fingers/hand-shapes'
import { isCollarbone } from '../../hands/wrists/twist-chains'
import type { Side } from '../../skeleton/sides'
import { Spring } from '../../skeleton/talk-smooth'
import type { TalkHost } from '../avatar-talk'
import { GestureReach } from './arm-reach'
import { type Shoulder, shoulderOf } from './beat-arm'
import type { QueuedGesture } from './gesture-entry'
import type { GestureId } from './meaning-gestures'

/** A count is held by its hand until its weight has gone below this. */
export const GONE = 0.002

/** One of her hands while she talks: the gesture it makes, and the shape it has. */
export class TalkingHand {
  /** Null where the rig has no arm that can be read. */
  readonly arm: Arm | null
  readonly shoulder: Shoulder | null
  readonly reach = new GestureReach()
  /** How far it is in its gesture, 0 to 1. */
  readonly weight = new Spring()

  /** The gesture that this frame gives it, and how far that one is. */
  claim: QueuedGesture | null = null
  claimed = 0
  /** The gesture it served in the last frame. */
  served: QueuedGesture | null = null
  /** The place it keeps to while its weight runs down, and the shape it had there. */
  last: GestureId | null = null
  shape: ShapeName | null = null
  /** Its shape from word to word. */
  talking: ShapeName = 'relaxed'
  /** The hand layer has a request of ours. */
  asked = false
  readonly angles: ShapeAngles = emptyShape()

  constructor(
    { handLayer, options }: TalkHost,
    readonly side: Side,
  ) {
    this.arm = handLayer?.arms.find(({ hand }) => hand.side === side) ?? null
    const collarbone = options?.bones.find(({ name }) => isCollarbone(name, side))?.node
    this.shoulder = this.arm && collarbone ? shoulderOf(this.arm, collarbone) : null
  }

  /** It still shows a number, or comes down from one. */
  get stillCounts(): boolean {
    return this.last === 'count' && this.weight.x > GONE
  }

  /** Gives the hand back to the hand layer. */
  letGo({ handLayer }: TalkHost): void {
    if (this.asked) handLayer?.request(this.side, null)
    this.asked = false
  }

  /** Forgets all that it did. */
  clear(avatar: TalkHost): void {
    this.letGo(avatar)
    this.reach.clear()
    this.weight.ready = false
    this.weight.x = 0
    this.claim = null
    this.served = null
    this.last = null
    this.shape = null
  }
}
