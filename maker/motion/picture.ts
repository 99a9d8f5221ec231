import { Vector3 } from 'three'
import type { Baked } from './bake'
import { type Flesh, fleshOf, place } from './flesh'
import type { PuppetRig } from './puppet'
import { Watching } from './watching'

/** The narrowest picture that she is shown in: a phone held upright. */
export interface Picture {
  /** Where it is taken from, degrees to her left. */
  readonly from: number
  /** The picture's left and right edge, from the spot that she stands on, and how far away it is taken. Metres. */
  readonly edges: readonly [left: number, right: number]
  readonly distance: number
  /** How far she reaches, ears and tail as broad as they are drawn. */
  readonly outline: readonly Flesh[]
}

/** What is left free at each side, metres. */
const MARGIN = 0.003

/** Clips in which something of her is cut off at the side of the picture; each line names clip, part and keyframe. */
export function cutOff(
  id: string,
  rig: PuppetRig,
  { frames, fps }: Baked,
  { from, edges: [left, right], distance, outline }: Picture,
): string[] {
  const balls = fleshOf(rig, outline)
  const watching = new Watching(rig, rig.puppet, from, 0)
  const middle = new Vector3()
  let worst = { metres: 0, joint: '', frame: 0 }
  frames.forEach((posture, frame) => {
    watching.next(posture, 1000 / fps)
    for (const ball of balls) {
      const { x, z } = watching.place(place(ball, posture, middle), ball.index)
      const larger = distance / (distance - z)
      const beyond = Math.max(left - (x - ball.radius) * larger, (x + ball.radius) * larger - right)
      const metres = beyond + MARGIN
      if (metres > worst.metres) worst = { metres, joint: ball.joint, frame }
    }
  })
  if (worst.metres <= 0) return []
  const far = `${(worst.metres * 100).toFixed(1)} cm`
  return [`${id}: ${worst.joint} is ${far} too near the picture's edge, keyframe ${worst.frame}`]
}
