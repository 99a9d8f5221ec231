import { Vector3 } from 'three'
import { Spring } from '../../skeleton/talk-smooth'
import type { ForearmFollow } from '../wrists/forearm-turn'

/** One pass of the forearm guard over one hand. Degrees. */
export interface ForearmGuardState {
  /** The last reading; null to read afresh. */
  before: ForearmFollow | null
  /** The correction last wanted; null before the first. */
  wanted: number | null
  /** The correction last made. */
  made: number
  /** What still eases out after a leap of the wanted one, and its speed a second. */
  off: number
  speed: number
}

/** What the guards of one arm remember from frame to frame. */
export interface ArmMemory {
  /** The forearm's turn as the body has it, before she gestures on top of it. */
  readonly body: ForearmGuardState
  /** The forearm's turn at the end of the frame. */
  readonly shown: ForearmGuardState
  /** How far the wrist is moved out of her trunk, along the model's axes, metres. */
  readonly push: readonly Spring[]
  /** How far the guards moved the wrist in the last frame, in the world, metres. */
  readonly moved: Vector3
}

/** How fast a hand leaves her trunk, radians a second. */
const PUSH = 40

export const newMemory = (): ArmMemory => ({
  body: newForearmGuard(),
  shown: newForearmGuard(),
  push: [0, 1, 2].map(() => {
    const spring = new Spring(PUSH)
    spring.reset(0)
    return spring
  }),
  moved: new Vector3(),
})

const newForearmGuard = (): ForearmGuardState => ({ before: null, wanted: null, made: 0, off: 0, speed: 0 })
