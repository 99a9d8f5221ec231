import { Vector3 } from 'three'
import type { Vec3 } from '../rig/skeleton'
import type { Baked } from './bake'
import { type Flesh, fleshOf, type HungFlesh, place } from './flesh'
import type { PuppetRig } from './puppet'
import { Watching } from './watching'

/** Her eyes, and what may come before them. Metres, at rest. */
export interface Eyes {
  /** The joint that carries them. */
  readonly joint: string
  readonly middles: readonly Vec3[]
  /** Which way each looks out of her head. */
  readonly ahead: readonly Vec3[]
  readonly radius: number
  readonly iris: number
  /** Limbs as strings of balls: from one to the next their flesh goes on. */
  readonly limbs: readonly (readonly Flesh[])[]
}

/** A viewer may turn his view of her: she is looked at from the front and from both sides, degrees. */
const ORBITS = [0, 60, -60] as const
/** So much of an iris may be covered, and more of it only in passing: so many seconds of a clip. */
const HIDDEN = { share: 0.5, seconds: 0.4 } as const
/** An eye that looks farther away from the viewer isn't missed: the cosine of the angle between. */
const TURNED_AWAY = 0.35
/** How finely a limb is followed from one ball to the next. */
const STEPS = [0.2, 0.4, 0.6, 0.8, 1] as const
/** Places on an iris, evenly spread, as shares of its radius. */
const SPOTS = Array.from({ length: 19 }, (_, i) => {
  const [far, turn] = [Math.sqrt((i + 0.5) / 19), i * Math.PI * (3 - Math.sqrt(5))]
  return { x: far * Math.cos(turn), y: far * Math.sin(turn) }
})

/** Clips in which a limb hides an eye, and not only in passing; each line names clip, side and keyframe. */
export function hiddenEyes(
  id: string,
  rig: PuppetRig,
  { frames, fps }: Baked,
  from: number,
  eyes: Eyes,
): string[] {
  const fleshAt = (at: Vec3) => fleshOf(rig, [{ joint: eyes.joint, at, radius: eyes.radius }])[0]!
  const sockets = eyes.middles.map((at, i) => ({
    middle: fleshAt(at),
    ahead: fleshAt(at.map((v, k) => v + eyes.ahead[i]![k]!) as unknown as Vec3),
  }))
  const limbs = eyes.limbs.map((balls) => fleshOf(rig, balls))
  return ORBITS.flatMap((orbit) => {
    const watching = new Watching(rig, rig.puppet, from + orbit, orbit)
    const hidden = sockets.map(() => ({ count: 0, frame: 0 }))
    frames.forEach((posture, frame) => {
      watching.next(posture, 1000 / fps)
      const seen = (ball: HungFlesh) => watching.place(place(ball, posture, new Vector3()), ball.index)
      const flesh = limbs.flatMap((balls) =>
        filled(balls.map((ball) => ({ at: seen(ball), radius: ball.radius }))),
      )
      sockets.forEach(({ middle, ahead }, i) => {
        const at = seen(middle)
        if (seen(ahead).z - at.z < TURNED_AWAY) return
        // She looks at the viewer, whichever way her head is turned.
        at.z += eyes.radius
        if (shareHidden(at, eyes.iris, flesh) > HIDDEN.share)
          hidden[i] = { count: hidden[i].count + 1, frame }
      })
    })
    return hidden
      .filter(({ count }) => count / fps > HIDDEN.seconds)
      .map(
        ({ count, frame }) =>
          `${id}: from ${orbit}°, an eye is hidden for ${(count / fps).toFixed(1)} s, keyframe ${frame}`,
      )
  })
}

interface Ball {
  readonly at: Vector3
  readonly radius: number
}

const filled = (balls: readonly Ball[]): Ball[] =>
  balls.slice(1).flatMap((ball, i) =>
    STEPS.map((t) => ({
      at: balls[i]!.at.clone().lerp(ball.at, t),
      radius: balls[i]!.radius + (ball.radius - balls[i]!.radius) * t,
    })),
  )

/** Of an iris in the picture, the share that has flesh before it. The viewer is so far ahead that sight lines are level. */
function shareHidden(iris: Vector3, radius: number, flesh: readonly Ball[]): number {
  const near = flesh.filter(({ at, radius: thick }) => at.z + thick > iris.z)
  const covered = ({ x, y }: (typeof SPOTS)[number]) =>
    near.some(
      ({ at, radius: thick }) => Math.hypot(at.x - iris.x - x * radius, at.y - iris.y - y * radius) < thick,
    )
  return SPOTS.filter(covered).length / SPOTS.length
}
