import type { Side } from '../../skeleton/sides'
import type { SomeAngles } from '../body/joint-angles'

/** A part of her that is to touch something. */
export interface PoseContact {
  /** Such as "hand.l", "foot.r", "seat" (her bottom), "trunk" (her back or side, lying) or "head". */
  readonly part: string
  /** "floor", "seat" (a chair's), "wall", or a spot on her own body such as "knee.l". */
  readonly on: string
  /** How far it stays off a spot of her body (metres of a 1.7 m body). */
  readonly gap?: number
  /** A foot's "toes", "heel" or "flat"; a hand's "fist" or "tips". */
  readonly style?: string
}

/** A pose as the solver takes it. Lengths are metres of a 1.7 m body. */
export interface PoseSpec {
  readonly version?: 1
  /** "none" when the words it was made from asked for no pose. */
  readonly mode?: 'new' | 'none'
  readonly name?: string
  /** What she says about it. */
  readonly reply?: string
  /** What bears her weight: "stand" (also when absent), "sit_floor", "kneel", "air" and so on. */
  readonly support?: string
  /** The expression that goes with it. */
  readonly face?: string
  /** What isn't named stays relaxed. */
  readonly angles?: SomeAngles
  readonly contacts?: readonly PoseContact[]
  /** "toes" on its toes, "off" or "free" without the floor; else flat. */
  readonly feet?: Readonly<Partial<Record<Side, string>>>
  /** A finger shape's name, or five curls from 0 to 1. */
  readonly fingers?: Readonly<Partial<Record<Side, string | readonly number[]>>>
  /** Only her arms and her face do it, over the seat that she was in. */
  readonly ofArms?: true
  /** In the air: how far her lowest point is off the floor. */
  readonly airborne?: number
}
