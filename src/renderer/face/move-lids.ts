import { Quaternion, Vector3 } from 'three'
import { swingTwist } from '../../options/joint-curves'
import type { Avatar3D } from '../avatar3d'

const across = new Vector3()
const turn = new Quaternion()
const swing = new Quaternion()
const nod = new Quaternion()

/**
 * Takes her lids up and down with her eyes. Aside they stay: carried along, they bared the ball, and her lashes sank into it.
 */
export function moveLids({ bones, eyelids, baseQuaternions }: Avatar3D): void {
  const { l, r } = bones.eye
  if (!l || !r || eyelids.size === 0) return
  across.subVectors(l.position, r.position)
  for (const [eye, lids] of eyelids) {
    const base = baseQuaternions.get(eye)
    if (!base) continue
    turn.copy(base).invert().premultiply(eye.quaternion)
    swingTwist(turn, across, swing, nod)
    lids.quaternion.copy(nod).multiply(base)
  }
}
