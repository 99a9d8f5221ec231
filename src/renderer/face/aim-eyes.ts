import { Quaternion, Vector3 } from 'three'
import type { Avatar3D } from '../avatar3d'
import { setWorldTurn, worldRotation } from '../rig/world-turn'

/** The eyes' widest turn out of the middle of their sockets, radians. */
const COMFORT = 0.65

const STRAIGHT = new Quaternion()
const neutral = new Quaternion()
const turn = new Quaternion()
const from = new Vector3()
const to = new Vector3()

/**
 * Turns her eye bones to a world point. Beyond their comfortable range they look as far
 * as they can, and never flip over towards a point behind her. World matrices are the caller's to refresh.
 */
export function aimEyes(avatar: Avatar3D, point: Vector3): void {
  const { bones, baseQuaternions, eyeForward } = avatar
  for (const eye of [bones.eye.l, bones.eye.r]) {
    const base = eye && baseQuaternions.get(eye)
    const forward = eye && eyeForward.get(eye)
    if (!base || !forward) continue
    neutral.identity()
    if (eye.parent) worldRotation(eye.parent, neutral)
    from.copy(forward).applyQuaternion(neutral.multiply(base))
    eye.getWorldPosition(to)
    to.subVectors(point, to).normalize()
    turn.setFromUnitVectors(from, to)
    const angle = STRAIGHT.angleTo(turn)
    if (angle > COMFORT) turn.slerp(STRAIGHT, 1 - COMFORT / angle)
    setWorldTurn(eye, turn, base)
  }
}
