import { Quaternion, Vector3 } from 'three'
import { swingTwist } from '../../skeleton/joint-curves'
import type { Avatar3D } from '../avatar3d'

const STRAIGHT = new Quaternion()
const across = new Vector3()
const turn = new Quaternion()
const swing = new Quaternion()
const nod = new Quaternion()

/** How much less a shut lid moves: hers would sink her lashes into her cheeks when she blinks looking down. */
const SHUT = 0.45

/**
 * Takes her lids up and down with her eyes, less the more they are shut (`blink`, 0..1). Aside they stay: carried along,
 * they bared the ball, and her lashes sank into it.
 */
export function moveLids({ bones, eyelids, baseQuaternions }: Avatar3D, blink: number): void {
  const { l, r } = bones.eye
  if (!l || !r || eyelids.size === 0) return
  across.subVectors(l.position, r.position)
  for (const [eye, lids] of eyelids) {
    const base = baseQuaternions.get(eye)
    if (!base) continue
    turn.copy(base).invert().premultiply(eye.quaternion)
    swingTwist(turn, across, swing, nod)
    nod.slerp(STRAIGHT, SHUT * blink)
    lids.quaternion.copy(nod).multiply(base)
  }
}
