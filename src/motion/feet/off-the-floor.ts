import { MathUtils, Vector3 } from 'three'
import type { LimbBones } from '../torso-rig'
import type { Footing } from './footing'
import { kneeSide, solveLeg } from './leg-solver'
import type { PoseDraft } from './pose-draft'

/** How low a joint's middle may be over the floor, metres. */
const LOWEST = Object.freeze({
  /** Scaled. */
  knee: 0.042,
  /** One that bears her sinks in a little. */
  elbow: -0.01,
  /** For hands and feet: half as high as a finger is thick. */
  end: 0.005,
})

/** She gets over it no faster, m/s, scaled. */
const RISE = 1

/** Where a straight limb bends. */
const AHEAD = Object.freeze(new Vector3(0, 0, 1))

const end = new Vector3()

/** Raises her over a knee or an elbow that would be in the floor. `dt` in seconds. */
export function riseOver({ draft, legs, rig, rise, unit }: Footing, dt: number): void {
  const { world } = draft
  const under = ({ shin }: LimbBones, lowest: number) => lowest - world[shin[0]].elements[13]
  rise.want = Math.max(0, under(legs.l, LOWEST.knee * unit), under(legs.r, LOWEST.knee * unit))
  for (const arm of rig.reaches) rise.want = Math.max(rise.want, under(arm, LOWEST.elbow))
  const most = dt > 0 ? RISE * unit * dt : Number.POSITIVE_INFINITY
  rise.x = MathUtils.clamp(rise.want, rise.x - most, rise.x + most)
  if (rise.x > 0) draft.move(0, rise.x, 0)
}

/**
 * Keeps her limbs out of the floor, whatever moves them: one whose knee or elbow is still in it turns about its ends,
 * and it bends until its hand or foot lies on the floor.
 */
export function offTheFloor({ draft, legs, rig, unit }: Footing): void {
  turnUp(draft, legs.l, LOWEST.knee * unit)
  turnUp(draft, legs.r, LOWEST.knee * unit)
  for (const arm of rig.reaches) turnUp(draft, arm, LOWEST.elbow)

  layDown(draft, legs.l)
  layDown(draft, legs.r)
  for (const arm of rig.reaches) layDown(draft, arm)
}

/** Bends a limb until its hand or foot lies on the floor. */
function layDown(draft: PoseDraft, limb: LimbBones): void {
  const { world } = draft
  let lowest = Number.POSITIVE_INFINITY
  for (const i of limb.foot) lowest = Math.min(lowest, world[i].elements[13])
  if (lowest >= LOWEST.end) return
  draft.touch(limb)
  end.setFromMatrixPosition(world[limb.foot[0]])
  end.y += LOWEST.end - lowest
  solveLeg(world, limb, end, kneeSide(world, limb) ?? AHEAD)
}

const top = new Vector3()
const bottom = new Vector3()
const middle = new Vector3()
const axis = new Vector3()
const up = new Vector3()
const aside = new Vector3()

/** Turns a limb about the line between its ends until its middle joint is so high, or as high as it gets. Metres. */
function turnUp(draft: PoseDraft, limb: LimbBones, lowest: number): void {
  const { world } = draft
  middle.setFromMatrixPosition(world[limb.shin[0]])
  if (middle.y >= lowest) return
  top.setFromMatrixPosition(world[limb.thigh[0]])
  bottom.setFromMatrixPosition(world[limb.foot[0]])
  axis.subVectors(bottom, top).normalize()
  middle.sub(top)
  const along = middle.dot(axis)
  middle.addScaledVector(axis, -along)
  up.set(0, 1, 0).addScaledVector(axis, -axis.y).normalize()
  const highest = middle.length() * up.y
  if (highest < 1e-6) return
  const share = MathUtils.clamp((lowest - top.y - along * axis.y) / highest, -1, 1)
  aside.copy(middle).addScaledVector(up, -middle.dot(up)).normalize()
  up.multiplyScalar(share).addScaledVector(aside, Math.sqrt(1 - share * share))
  draft.touch(limb)
  solveLeg(world, limb, bottom, up)
}
