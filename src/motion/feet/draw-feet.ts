import { Vector3 } from 'three'
import { softLimit } from '../../hands/soft-limit'
import { smoothstep } from '../../skeleton/easing'
import { type Ankle, arc } from './foot-reading'
import type { FootState } from './foot-state'
import type { Footing } from './footing'
import { roomBelow } from './pelvis'
import { ankleFor, at } from './pins'
import { drawCarried, drawFollow, drawStep, elapsed } from './step'
import { flies } from './step-feet'
import { FOOTING } from './tuning'

/** So far an ankle stays from its hip, metres, scaled. */
const FOLDED = 0.16
/** By this share of its length a leg stays bent in the middle of a step: a knee that snaps straight leaps. */
const SOFT = 0.03
/** A step that her leg can't reach is raised by so much at most (metres, scaled), and else drawn near, until it can. */
const RAISED = 0.05

/** Her hip joint over the foot that is being drawn. */
const joint = new Vector3()

/** Where a foot is drawn at `t` (seconds): where its hold has it, as far as her leg gets there. */
export function drawFoot(footing: Footing, foot: FootState, t: number): Ankle {
  const drawn = held(foot, t)
  const { hold, leg } = foot
  // In a jump her hips may be below her feet.
  if (hold.mode === 'free' || hold.mode === 'carried' || flies(footing)) return drawn
  // Her hips are shifted and lowered only after this: by about as much as in the frame before.
  joint.setFromMatrixPosition(footing.draft.world[leg.thigh[0]]).add(footing.balance.off)
  joint.y -= Math.min(footing.lowering.x, roomBelow(footing))
  if (hold.mode === 'pin') return underHips(footing, foot, drawn)
  const up =
    hold.mode === 'step' ? arc(elapsed(hold, t)) : (1 - hold.k) * smoothstep((t - hold.t0) / FOOTING.FOLLOW)
  return underHips(footing, foot, inReach(footing, foot, drawn, up))
}

function held(foot: FootState, t: number): Ankle {
  const { hold, src } = foot
  if (hold.mode === 'pin') return at(ankleFor(foot, hold.pin), src.y)
  if (hold.mode === 'step') return drawStep(foot, hold, t)
  if (hold.mode === 'follow') return drawFollow(foot, hold, t)
  if (hold.mode === 'carried') return drawCarried(foot, hold, t)
  return src
}

/** A step keeps its leg bent in the air. */
function inReach({ natural, unit }: Footing, { side }: FootState, drawn: Ankle, up: number): Ankle {
  const [dx, dz] = [drawn.x - joint.x, drawn.z - joint.z]
  const beside = Math.hypot(dx, dz)
  const [thigh, shin] = natural.legs[side]
  const [soft, most] = [SOFT * up, FOOTING.REACH].map((share) => share * (thigh + shin))
  const longest = softLimit(Math.hypot(beside, joint.y - drawn.y), 0, most - soft, soft)
  const lowest = joint.y - Math.sqrt(Math.max(0, longest ** 2 - beside ** 2))
  if (drawn.y >= lowest) return drawn
  const y = Math.min(lowest, drawn.y + RAISED * unit)
  const near = Math.sqrt(Math.max(0, longest ** 2 - (joint.y - y) ** 2))
  const share = Math.min(1, near / beside)
  return { ...drawn, x: joint.x + dx * share, y, z: joint.z + dz * share }
}

/** Under low hips a foot goes no higher than they leave room for a folded leg: its knee would turn aside in a frame. */
function underHips({ natural, unit }: Footing, { src, dy }: FootState, drawn: Ankle): Ankle {
  const beside = Math.hypot(drawn.x - joint.x, drawn.z - joint.z)
  const folded = FOLDED * unit
  const room = joint.y + (beside < folded ? -Math.sqrt(folded ** 2 - beside ** 2) : 2 * (beside - folded))
  return { ...drawn, y: Math.min(drawn.y, Math.max(Math.min(src.y - dy, natural.ankle), room)) }
}
