import { Vector3 } from 'three'
import type { Arm } from '../arm'
import { moveWrist } from '../move-wrist'

/** m/s. */
const FASTEST = 2

const move = new Vector3()

/**
 * Lets the guards move a hand no faster than a person does. Where an arm sweeps through her trunk the way out of it
 * changes sides from one frame to the next, and the hand leapt round her.
 * @param from Where the wrist was before the guards of this frame, `dt` seconds after the last one.
 */
export function paceGuards(arm: Arm, from: Vector3, to: Vector3, dt: number): void {
  const { moved } = arm.memory
  move.subVectors(to, from).sub(moved)
  const isLeap = move.length() > FASTEST * dt
  moved.add(move.clampLength(0, FASTEST * dt))
  if (isLeap) moveWrist(arm, move.addVectors(from, moved))
}
