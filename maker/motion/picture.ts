import { Vector3 } from 'three'
import type { Baked } from './bake'
import { type Flesh, fleshOf, place, trailing } from './flesh'
import type { Figure } from './puppet'

/** The narrowest picture that she is shown in: a phone held upright. */
export interface Picture {
  /** Where it is taken from, degrees to her left. */
  readonly from: number
  /** The picture's left and right edge, from the spot that she stands on, and how far away it is taken. Metres. */
  readonly edges: readonly [left: number, right: number]
  readonly distance: number
}

/** What is left free at each side, metres. What trails, like the tip of an ear, may swing closer. */
const MARGIN = { body: 0.01, trailing: 0.003 } as const

/** Clips in which something of her is cut off at the side of the picture; each line names clip, part and keyframe. */
export function cutOff(
  id: string,
  figure: Figure,
  { frames }: Baked,
  flesh: readonly Flesh[],
  { from, edges: [left, right], distance }: Picture,
): string[] {
  const trails = trailing(figure)
  const balls = fleshOf(figure, flesh)
  const middle = new Vector3()
  const up = new Vector3(0, 1, 0)
  const angle = (-from * Math.PI) / 180
  let worst = { metres: 0, joint: '', frame: 0 }
  frames.forEach((posture, frame) => {
    for (const ball of balls) {
      const { x, z } = place(ball, posture, middle).applyAxisAngle(up, angle)
      const larger = distance / (distance - z)
      const beyond = Math.max(left - (x - ball.radius) * larger, (x + ball.radius) * larger - right)
      const metres = beyond + (trails.has(ball.joint) ? MARGIN.trailing : MARGIN.body)
      if (metres > worst.metres) worst = { metres, joint: ball.joint, frame }
    }
  })
  if (worst.metres <= 0) return []
  const far = `${(worst.metres * 100).toFixed(1)} cm`
  return [`${id}: ${worst.joint} is ${far} too near the picture's edge, keyframe ${worst.frame}`]
}
