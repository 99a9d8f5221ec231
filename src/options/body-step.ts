import { smoothstep, unit } from '../skeleton/easing'
import type { Avatar3DOptions } from './avatar3d-options'
import { heldProp } from './held-prop'
import { withoutPose } from './look-selection'
import { applyPose, type StanceTransition, show, stepping } from './stance'

/** When her idle cycle changes her stance (ms): the least time, and what chance may add. */
const PACE = Object.freeze({
  first: [2500, 5000],
  next: [4000, 5000],
  onStage: [9000, 9000],
} as const)

/** How long her idle cycle waits after anything else moved her (ms). */
export const IDLE_PAUSE = 4000

/** Moves her body for one frame: a clip first, then a made pose, then her stance. */
export function stepBody(options: Avatar3DOptions, now: number, reduce: boolean): void {
  const { avatar } = options
  if (avatar.motion?.update(now, reduce)) return
  if (avatar.poseDirector?.update(now, reduce)) return
  cycleStance(options, now, reduce)
  // Until she is measured for such a way she stays as she is.
  const waits = options.transition?.unguided && !reduce && avatar.poseDirector?.guide(now) === false
  if (options.transition && !waits) blendStance(options, options.transition, now, reduce)
  else settleFeet(options, now)
}

/** Now and then, while nothing else moves her, takes her from one standing pose to another. */
function cycleStance(options: Avatar3DOptions, now: number, reduce: boolean): void {
  const { avatar, nextPlaybackAt, playback } = options
  const clipComing = (avatar.motion?.pending ?? null) !== null
  if (reduce || heldProp(options) || !options.running('playTransitions') || clipComing) {
    options.nextPlaybackAt = now + IDLE_PAUSE
    return
  }
  if (nextPlaybackAt === null) {
    options.nextPlaybackAt = now + after(PACE.first, options.random)
    return
  }
  if (now < nextPlaybackAt || !playback.length) return
  const standing = options.standing ? options.standing.body : options.selection.body
  const others = playback.filter(({ id }) => id !== standing)
  const next = others[Math.floor(options.random() * others.length)] ?? playback[0]
  applyPose(options, { ...withoutPose(options.selection), body: next.id }, now, 'idle')
  const calm = Math.max(1, avatar.renderProfile.idlePoses ?? 1)
  options.nextPlaybackAt = now + after(options.stageMode ? PACE.onStage : PACE.next, options.random) * calm
}

function after([least, spread]: readonly [number, number], random: () => number): number {
  return least + random() * spread
}

/** Shows her last frames again while her feet are still moving, or while she is being turned. */
function settleFeet(options: Avatar3DOptions, now: number): void {
  const { footing, source, feet } = options
  if (!footing || !source) return
  if (footing.busy() || (feet.facing !== undefined && feet.facing !== footing.facing))
    show(options, source, now)
}

function blendStance(options: Avatar3DOptions, blend: StanceTransition, now: number, reduce: boolean): void {
  const { avatar } = options
  const { from, target, start, duration, lifts, fromBounds, targetBounds } = blend
  const t = reduce ? 1 : unit((now - start) / duration)
  const u = smoothstep(t)
  const goal = { id: blend, target, from, start, duration, u, lifts, drawn: true }
  // Where guided steps have ended, her feet only finish the last one.
  const stepped = t === 1 ? {} : blend.steps && stepping(blend.steps, now)
  show(options, t === 1 ? target : blend.sample(u), now, blend.steps ? stepped : { goal })
  if (fromBounds && targetBounds) {
    avatar.bounds.min.lerpVectors(fromBounds.min, targetBounds.min, u)
    avatar.bounds.max.lerpVectors(fromBounds.max, targetBounds.max, u)
  }
  if (t === 1) options.transition = null
  avatar.layoutCache = null
}
