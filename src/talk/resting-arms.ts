import type { RestHook } from '../motion/slots'
import type { Frames } from '../options/frames'

/** Keeps her resting arms clear of her hips and of what she wears while she talks. */
export interface RestingArms {
  /** Natural with her arms opened as far as that needs. */
  stance(): Frames
  /** Holds an arm at rest that a talking clip leaves hanging. */
  readonly hold: RestHook
}
