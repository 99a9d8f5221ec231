import { MathUtils, Matrix4, Vector3 } from 'three'
import { SIDES } from '../../skeleton/sides'
import type { Leg } from './foot-reading'
import type { Footing } from './footing'
import { moveAbout } from './leg-solver'
import type { PoseDraft } from './pose-draft'

const TOES = Object.freeze({
  /** So deep they may sink into the floor: shoes are soft. Metres. */
  sunk: 0.003,
  /** A lifted foot holds them so high, metres, scaled. */
  clear: 0.01,
  /** Radians. */
  most: 1.8,
  /** A foot on its tips or on its back has them straight: how far its sole faces down, from none to all of the above. */
  faces: [-0.6, -0.25] as const,
  /** One that lies on its side has them straight too, as when she sits cross-legged: how far its hinge leaves the level. */
  lies: [0.3, 0.6] as const,
})

/** Bends toes that would go through the floor: in a pose whose joints end at the ankle, whoever is on tiptoe has them straight. */
export function bendToes({ draft, legs, natural, unit }: Footing): void {
  for (const side of SIDES) {
    const { ball } = natural.feet[side]
    if (ball) bend(draft, legs[side], ball.y, TOES.clear * unit)
  }
}

const SOLE = Object.freeze({
  /** So deep its edge may be in the floor: on its side or on its back a foot is flatter than that tells. Metres. */
  sunk: 0.03,
  /** Radians. */
  most: 0.6,
})

const ankle = new Vector3()
const deepest = new Vector3()

/** Turns a foot up that is still in the floor once its toes are bent: on its side it can't bend them. */
export function turnSoles({ draft, legs }: Footing): void {
  for (const side of SIDES) {
    const { edge, foot } = legs[side]
    const { world } = draft
    let sunk = 0
    for (const { bone, at, height } of edge) {
      point.copy(at).applyMatrix4(world[bone])
      const deep = height - SOLE.sunk - point.y
      if (deep <= sunk) continue
      sunk = deep
      deepest.copy(point)
    }
    if (sunk === 0) continue
    draft.touch(legs[side])
    ankle.setFromMatrixPosition(world[foot[0]])
    deepest.sub(ankle)
    const long = deepest.length()
    const up = Math.asin(Math.min(1, (deepest.y + sunk) / long)) - Math.asin(deepest.y / long)
    hinge.set(-deepest.z, 0, deepest.x).normalize()
    moveAbout(ankle, ankle, turn.makeRotationAxis(hinge, Math.min(up, SOLE.most)))
    for (const i of foot) world[i].premultiply(turn)
  }
}

const joint = new Vector3()
const hinge = new Vector3()
const point = new Vector3()
const turn = new Matrix4()

/** `standing`: how high the ball of a foot is that stands, metres. */
function bend(draft: PoseDraft, leg: Leg, standing: number, clear: number): void {
  const { world } = draft
  const { ball, foot, edge, heading } = leg
  if (ball === undefined || !heading) return
  joint.setFromMatrixPosition(world[ball])
  hinge.copy(heading.right).transformDirection(world[foot[0]])
  // Up from the sole.
  point.copy(heading.forward).transformDirection(world[foot[0]]).cross(hinge)
  const stands = 1 - MathUtils.smoothstep(Math.abs(hinge.y), ...TOES.lies)
  const free = TOES.most * stands * MathUtils.smoothstep(point.y, ...TOES.faces)
  if (free === 0) return
  const least = MathUtils.clamp(joint.y - standing, 0, clear) - TOES.sunk
  let most = 0
  for (const { bone, at, height } of edge) {
    if (bone !== ball) continue
    point.copy(at).applyMatrix4(world[bone])
    if (point.y - height >= least) continue
    point.sub(joint)
    const aside = hinge.y * hinge.dot(point)
    const ahead = point.y - aside
    const up = point.cross(hinge).y
    const wanted = (least + height - joint.y - aside) / Math.hypot(ahead, up)
    const bent = Math.atan2(up, ahead) - Math.acos(MathUtils.clamp(wanted, -1, 1))
    most = Math.max(most, MathUtils.euclideanModulo(bent, 2 * Math.PI))
  }
  if (most === 0) return
  draft.touch(leg)
  turn.makeRotationAxis(hinge, -Math.min(most, free))
  point.copy(joint).applyMatrix4(turn)
  turn.setPosition(joint.sub(point))
  for (const i of foot) if (i !== foot[0]) world[i].premultiply(turn)
}
