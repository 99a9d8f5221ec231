/*
 * Moves feet in small steps to bring each leg's test balls out of the parts they are measured
 * against. Every round finds the deepest hit of each leg, tries a few directions for it and keeps
 * one move, so only one leg changes at a time. If the rounds run out, one leg is stepped forwards
 * and up instead. Both loops are bounded, so the pose handed back may still have a hit.
 */
import type { Vector3 } from 'three'
import { otherSide, outwards, SIDES, type Side } from '../../skeleton/sides'
import { type BodySurface, type ProbeSphere, SOLID, type Solved, type SurfaceHit } from '../body/body-surface'
import type { EditablePose } from '../body/turned-pose'
import { moveFoot } from './limb-moves'

const MARGIN = 0.003 // metres
const STEPS = 60
const STRIDES = 50
/** A leg gives way forwards or upwards, hardly ever back or down: cosines. */
const BACKWARDS = -0.2
/** What of a leg may not be in her seat. */
const FEET = ['toes', 'foot', 'heel', 'ankle']
/**
 * Fractions of the way from knee to ankle; no ball is centred higher than 0.45, which leaves knees
 * free to touch.
 */
const SHIN = [0.45, 0.65, 0.85]

interface Parting {
  readonly side: Side
  readonly pose: EditablePose
  /**
   * Metres by which the leg's deepest hit gets shallower; negative when the move makes it worse.
   */
  readonly gain: number
}

/** The pose with shins and feet out of each other and out of her seat, and which legs gave way. */
export function clearLegs(surface: BodySurface, given: EditablePose): { pose: EditablePose; moved: Side[] } {
  const { skeleton } = surface
  const moved = new Set<Side>()
  let pose = given
  let leader: Side | null = null
  const hits = () => SIDES.map((side) => ({ side, hit: legHit(surface, pose, side) }))
  for (let step = 0; step < STEPS; step++) {
    const partings = hits().flatMap(({ side, hit }) => (hit ? part(surface, pose, side, hit) : []))
    if (!partings.length) return { pose, moved: [...moved] }
    // The leg that moved last goes on while it still gains over 0.1 mm, even if the other would
    // gain more: 0.002 for the leader beats 0.005.
    const leads = ({ side, gain }: Parting) => (side === leader && gain > 1e-4 ? 1 : 0)
    const [best] = partings.sort((a, b) => leads(b) - leads(a) || b.gain - a.gain)
    pose = best.pose
    leader = best.side
    moved.add(best.side)
  }
  for (let stride = 0; stride < STRIDES; stride++) {
    const stuck = hits().find(({ hit }) => hit)
    if (!stuck) break
    // One of them steps up and over the other.
    leader ??= stuck.side
    const ahead = skeleton.forward.clone().applyQuaternion(skeleton.solve(pose).get('pelvis')!.q)
    const over = ahead.multiplyScalar(0.006).addScaledVector(skeleton.up, 0.012)
    // The same leg takes every stride, whichever is stuck; 50 strides ask for at most 0.3 m ahead
    // and 0.6 m up.
    pose = moveFoot(skeleton, pose, leader, over)
    moved.add(leader)
  }
  return { pose, moved: [...moved] }
}

function part(surface: BodySurface, pose: EditablePose, side: Side, hit: SurfaceHit): Parting[] {
  const { skeleton } = surface
  const { q } = skeleton.solve(pose).get('pelvis')!
  const ahead = skeleton.forward.clone().applyQuaternion(q)
  const out = skeleton.left.clone().multiplyScalar(outwards(side)).applyQuaternion(q)
  // Half the depth plus 3 mm, so 0.010 deep gives a step of 0.008; from 0.018 on the cap of 0.012
  // holds.
  const step = Math.min(0.012, hit.depth / 2 + 0.003)
  const ways = [ahead, out, skeleton.up, hit.out].filter(
    (way) => way.dot(ahead) > BACKWARDS && way.dot(skeleton.up) > BACKWARDS,
  )
  return ways
    .map((way: Vector3) => {
      const next = moveFoot(skeleton, pose, side, way.clone().multiplyScalar(step))
      // The leg is measured afresh, as another ball may now be deepest; no hit counts as depth 0.
      return { side, pose: next, gain: hit.depth - (legHit(surface, next, side)?.depth ?? 0) }
    })
    .sort((a, b) => b.gain - a.gain)
    .slice(0, 1)
}

function legHit(surface: BodySurface, pose: EditablePose, side: Side): SurfaceHit | null {
  const other = otherSide(side)
  const solved = surface.skeleton.solve(pose)
  // These sets name what a ball may pass through, so the parts left out are the ones tested.
  const allBut = (...names: string[]) => new Set([...SOLID].filter((name) => !names.includes(name)))
  const leg = allBut(`shin.${other}`, `foot.${other}`)
  const seat = allBut(`shin.${other}`, `foot.${other}`, 'pelvis')
  return surface.deepest(solved, legSamples(surface, solved, side), MARGIN, ({ name }) =>
    FEET.includes(name) ? seat : leg,
  )
}

/** The balls that a leg is tested by. Thighs and knees may lie on each other. */
function legSamples({ skeleton }: BodySurface, solved: Solved, side: Side): ProbeSphere[] {
  const foot = `foot.${side}`
  const { q, pivot: ankle } = solved.get(foot)!
  const knee = solved.get(`shin.${side}`)!.pivot
  const toes = skeleton.byName.get(foot)!.toes!.clone().applyQuaternion(q)
  const sole = skeleton.up.clone().applyQuaternion(q)
  const heel = ankle.clone().addScaledVector(toes, -0.3).addScaledVector(sole, -0.04)
  return [
    { name: 'ankle', at: ankle, radius: 0.034 },
    { name: 'toes', at: ankle.clone().add(toes), radius: 0.022 },
    { name: 'foot', at: ankle.clone().addScaledVector(toes, 0.5), radius: 0.028 },
    { name: 'heel', at: heel, radius: 0.026 },
    ...SHIN.map((t) => ({ name: 'shin', at: knee.clone().lerp(ankle, t), radius: 0.036 - 0.008 * t })),
  ]
}
