import { Quaternion } from 'three'
import { type BodyAngles, DEG } from './joint-angles'
import { compose3, decompose3, type JointAxes } from './joint-turns'
import type { PoseBody } from './pose-body'

const from = new Quaternion()
const to = new Quaternion()

/**
 * How her whole body is turned a part of the way from one pose to another, by the shortest turn. Angle by angle she
 * would sit up on the way from her back onto her side.
 */
export function turnBetween({ byName }: PoseBody, a: BodyAngles, b: BodyAngles, t: number): BodyAngles {
  const { axes } = byName.get('pelvis')!
  const [turn, lean, tilt] = decompose3(turnOf(axes, a, from).slerp(turnOf(axes, b, to), t), axes)
  return { turn: turn / DEG, lean: lean / DEG, tilt: tilt / DEG }
}

/** How far that turn goes (degrees). */
export function turnAngle({ byName }: PoseBody, a: BodyAngles, b: BodyAngles): number {
  const { axes } = byName.get('pelvis')!
  return turnOf(axes, a, from).angleTo(turnOf(axes, b, to)) / DEG
}

const turnOf = (axes: JointAxes, { turn, lean, tilt }: BodyAngles, out: Quaternion): Quaternion =>
  compose3(axes, turn * DEG, lean * DEG, tilt * DEG, out)
