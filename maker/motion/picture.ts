import { Vector3 } from 'three'
import type { Baked } from './bake'
import { type Flesh, fleshOf, place, trailing } from './flesh'
import type { Figure } from './puppet'

/** The narrowest picture that she is shown in: a phone held upright. */
export interface Picture {
  /** Where it is taken from, degrees to her left. */
  readonly from: number
  /** How much of the stage is seen from side to side where she stands, and from how far, metres. */
  readonly width: number
  readonly distance: number
}

/** What is left free at each side, metres. What trails, like the tip of an ear, may swing through it. */
const MARGIN = 0.01

/** Clips in which something of her is cut off at the side of the picture; each line names clip, part and keyframe. */
export function cutOff(
  id: string,
  figure: Figure,
  { frames }: Baked,
  flesh: readonly Flesh[],
  { from, width, distance }: Picture,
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
      const metres =
        ((Math.abs(x) + ball.radius) * distance) / (distance - z) -
        width / 2 +
        (trails.has(ball.joint) ? 0 : MARGIN)
      if (metres > worst.metres) worst = { metres, joint: ball.joint, frame }
    }
  })
  if (worst.metres <= 0) return []
  const beyond = `${(worst.metres * 100).toFixed(1)} cm`
  return [`${id}: ${worst.joint} is ${beyond} too near the picture's edge, keyframe ${worst.frame}`]
}
