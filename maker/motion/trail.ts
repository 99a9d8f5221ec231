import type { Baked } from './bake'
import type { Figure, Posture } from './puppet'
import { Trailing } from './sway'

type Trailed = Omit<Figure, 'limbs'>

/** How finely trailing parts are worked out between keyframes, steps per second. */
const STEPS = 240
/** For so long they swing before the first keyframe: until a loop closes, or until they hang still. Seconds. */
const WARM_UP = 6

/** Keyframes that were made without what trails behind, and now with it. Chains must hang from posed joints. */
export function trail(figure: Trailed, { fps, frames }: Baked, loop: boolean): Baked {
  const trailing = new Trailing(figure)
  const trails = Object.values(figure.puppet.chains).flatMap(({ joints }) =>
    joints.map((name) => figure.find(name)),
  )
  const involved = [...new Set(trails.flatMap((joint) => [figure.parent[joint]!, joint]))]
  const steps = Math.max(1, Math.round(STEPS / fps))
  const dt = 1 / (fps * steps)
  /** Goes from one keyframe to the next and gives that one, with what trails where it came to be. */
  const pass = (from: Posture, to: Posture): Posture => {
    let posture = to
    for (let step = 1; step <= steps; step++) {
      posture = between(from, to, step / steps, involved)
      trailing.follow(posture, dt)
    }
    return posture
  }

  const first = frames[0]!
  const lap = loop ? frames : [first, first]
  const laps = Math.ceil((WARM_UP * fps) / (lap.length - 1))
  let still = first
  for (let i = 0; i < laps; i++) for (let k = 1; k < lap.length; k++) still = pass(lap[k - 1]!, lap[k]!)
  return { fps, frames: [still, ...frames.slice(1).map((frame, k) => pass(frames[k]!, frame))] }
}

/** A still posture in which everything hangs as it comes to rest. */
export const settled = (figure: Trailed, posture: Posture): Posture =>
  trail(figure, { fps: 30, frames: [posture, posture] }, true).frames[0]!

/** Only the joints that are `involved` are between the two; the others are the later posture's. */
function between(from: Posture, to: Posture, share: number, involved: readonly number[]): Posture {
  const posture = { ...to, at: [...to.at], turn: [...to.turn] }
  for (const joint of involved) {
    posture.at[joint] = from.at[joint]!.clone().lerp(to.at[joint]!, share)
    posture.turn[joint] = from.turn[joint]!.clone().slerp(to.turn[joint]!, share)
  }
  return posture
}
