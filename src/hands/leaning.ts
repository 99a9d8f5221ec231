import { MathUtils } from 'three'
import type { HandModel } from './fingers/hand-anatomy'

/** Height of the wrist over the floor, metres: a hand that lies flat, and one that is about to. */
const WRIST = Object.freeze({ down: 0.08, near: 0.2 })

/**
 * How much she leans on a hand, 0 to 1. Her weight bends a wrist further back than it goes by itself, and holds its
 * fingers flat: brought into a free hand's range, they would go through the floor.
 */
export function leaning({ hand }: HandModel): number {
  return 1 - MathUtils.smoothstep(hand.matrixWorld.elements[13], WRIST.down, WRIST.near)
}
