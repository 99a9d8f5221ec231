import type { Vector3 } from 'three'
import { SIDES, type Side, type Sides } from '../../skeleton/sides'
import type { BodySurface, SurfaceHit } from '../body/body-surface'
import { DEG } from '../body/joint-angles'
import type { EditablePose } from '../body/turned-pose'
import { carryHand, moveHand, swivelArm, turnHand } from './limb-moves'

/** The air that stays between her and her hands (metres). */
export const MARGIN = 0.003
const STEPS = 70
const PULLS = 90

/** Small corrections are taken before a hand is carried off: each has a price, and the first two an end. */
const TILT = Object.freeze({ angle: 4 * DEG, cost: 1, most: 14 })
const SWIVEL = Object.freeze({ angle: 5 * DEG, cost: 1.4, most: 12 })
const AWAY = Object.freeze({ cost: 3, most: 0.012, beyond: 0.002 })
const NO_GAIN = 1e-5

type Kind = 'tilt' | 'swivel' | 'away'

interface Step {
  readonly kind: Kind
  readonly pose: EditablePose
  readonly cost: number
}

/** A pressed hand may come so much deeper before it gives way (metres). */
const GIVES = 0.004

/**
 * The pose with hands and forearms out of her skin and clothes, and which sides had to give way.
 * @param pressed How deep each of them may stay (metres).
 */
export function clearHands(
  surface: BodySurface,
  given: EditablePose,
  pressed: Sides<number> = { l: 0, r: 0 },
): { pose: EditablePose; moved: Side[] } {
  let pose = given
  const moved: Side[] = []
  for (const side of SIDES) {
    const worst = (at: EditablePose) => surface.worst(at, side, MARGIN)
    let hit = worst(pose)
    if (!hit || (pressed[side] && hit.depth < pressed[side] + GIVES)) continue
    moved.push(side)
    const taken: Record<Kind, number> = { tilt: 0, swivel: 0, away: 0 }
    for (let step = 0; hit && step < STEPS; step++) {
      const next: Step = bestStep(surface, pose, side, hit, taken)
      taken[next.kind]++
      pose = next.pose
      hit = worst(pose)
    }
    for (let pull = 0; hit && pull < PULLS; pull++) {
      pose = pullOut(surface, pose, side, hit)
      hit = worst(pose)
    }
  }
  return { pose, moved }
}

function bestStep(
  surface: BodySurface,
  pose: EditablePose,
  side: Side,
  hit: SurfaceHit,
  taken: Readonly<Record<Kind, number>>,
): Step {
  const { skeleton } = surface
  const away = (by: number): Step => {
    const offset = hit.out.clone().multiplyScalar(by)
    return {
      kind: 'away',
      cost: AWAY.cost,
      pose: { ...moveHand(skeleton, pose, side, offset), contacts: pose.contacts },
    }
  }
  const steps: Step[] = []
  if (!['forearm', 'elbow', 'upperArm'].includes(hit.part) && taken.tilt < TILT.most)
    for (const axis of handAxes(surface, pose, side))
      for (const angle of [TILT.angle, -TILT.angle])
        steps.push({ kind: 'tilt', cost: TILT.cost, pose: turnHand(skeleton, pose, side, axis, angle) })
  if (taken.swivel < SWIVEL.most)
    for (const angle of [SWIVEL.angle, -SWIVEL.angle])
      steps.push({ kind: 'swivel', cost: SWIVEL.cost, pose: swivelArm(skeleton, pose, side, angle) })
  steps.push(away(Math.min(AWAY.most, hit.depth + AWAY.beyond)))
  let best: Step | null = null
  let most = NO_GAIN
  for (const step of steps) {
    const left = surface.worst(step.pose, side, MARGIN)?.depth ?? -MARGIN
    const gain = (hit.depth - left) / step.cost
    if (gain <= most) continue
    most = gain
    best = step
  }
  return best ?? away(AWAY.most)
}

/** The directions that a hand can be tilted about: its fingers, its knuckles and square to both. */
function handAxes({ skeleton }: BodySurface, pose: EditablePose, side: Side): Vector3[] {
  const { fingers, across } = skeleton.byName.get(`hand.${side}`)!
  const { q } = skeleton.solve(pose).get(`hand.${side}`)!
  const knuckles = across ?? skeleton.forward
  return [fingers!, knuckles, knuckles.clone().cross(fingers!)].map((axis) => axis.clone().applyQuaternion(q))
}

/** The last resort: the wrist goes straight out, or back towards the shoulder where the arm is too short for that. */
function pullOut(surface: BodySurface, pose: EditablePose, side: Side, hit: SurfaceHit): EditablePose {
  const { skeleton } = surface
  const out = carryHand(skeleton, pose, side, hit.out.clone().multiplyScalar(0.015))
  const left = surface.worst(out, side, MARGIN)
  if (!left || left.depth < hit.depth - 0.002) return out
  const solved = skeleton.solve(pose)
  const back = solved
    .get(`upperArm.${side}`)!
    .pivot.clone()
    .sub(solved.get(`hand.${side}`)!.pivot)
  return carryHand(skeleton, pose, side, back.setLength(0.02).addScaledVector(hit.out, 0.008))
}
