import type { Vector3 } from 'three'
import { apart, type Baked, type Motion, travelled } from './bake'
import { deepest, type Flesh, fleshOf } from './flesh'
import type { Figure } from './puppet'

const LIMITS = {
  /** An end that bears weight may slide this far, metres. */
  drift: 0.01,
  /** How deep any part may go below the floor, metres. */
  depth: 0.01,
  /** How far a loop's last keyframe may be from its first: metres and degrees. */
  seam: { metres: 0.001, degrees: 0.5 },
  frames: [2, 900],
} as const

/** Finds what a viewer would see as a mistake; each line names the clip, the part and the keyframe. */
export function faults(
  id: string,
  rig: Figure,
  motion: Pick<Motion, 'loop' | 'speed' | 'heading'>,
  baked: Baked,
  flesh: readonly Flesh[],
): string[] {
  return [
    ...countFaults(id, baked),
    ...driftFaults(id, rig, motion, baked),
    ...floorFaults(id, rig, baked, flesh),
    ...(motion.loop ? seamFaults(id, rig, baked) : []),
  ]
}

function countFaults(id: string, { frames }: Baked): string[] {
  const [least, most] = LIMITS.frames
  if (frames.length >= least && frames.length <= most) return []
  return [`${id}: ${frames.length} keyframes, not ${least} to ${most}`]
}

function driftFaults(
  id: string,
  rig: Figure,
  motion: Pick<Motion, 'loop' | 'speed' | 'heading'>,
  { frames, fps }: Baked,
): string[] {
  return rig.limbs.flatMap(({ name }) => {
    let since: Vector3 | null = null
    let worst = { metres: 0, frame: 0 }
    frames.forEach((posture, frame) => {
      const standing = posture.standing[name]
      if (!standing) {
        since = null
        return
      }
      // On her spot the floor passes below her: what stands still on it moves back with it.
      const onFloor = standing.clone().add(travelled(motion, frame / fps))
      since ??= onFloor
      const metres = onFloor.distanceTo(since)
      if (metres > worst.metres) worst = { metres, frame }
    })
    if (worst.metres <= LIMITS.drift) return []
    return [
      `${id}: ${name} slides ${centimetres(worst.metres)} while it bears weight, keyframe ${worst.frame}`,
    ]
  })
}

function floorFaults(id: string, rig: Figure, { frames }: Baked, flesh: readonly Flesh[]): string[] {
  const balls = fleshOf(rig, flesh)
  let worst = { depth: 0, joint: '', frame: 0 }
  frames.forEach((posture, frame) => {
    const { depth, joint } = deepest(balls, posture)
    if (depth > worst.depth) worst = { depth, joint, frame }
  })
  if (worst.depth <= LIMITS.depth) return []
  return [`${id}: ${worst.joint} is ${centimetres(worst.depth)} below the floor, keyframe ${worst.frame}`]
}

function seamFaults(id: string, rig: Figure, { frames }: Baked): string[] {
  const far = apart(frames[0], frames.at(-1)!)
  const name = (joint: number) => rig.puppet.joints[joint].name
  const found: string[] = []
  if (far.metres > LIMITS.seam.metres) {
    found.push(`${id}: ${name(far.movedJoint)} ends ${centimetres(far.metres)} from where the loop began`)
  }
  if (far.degrees > LIMITS.seam.degrees) {
    found.push(`${id}: ${name(far.turnedJoint)} ends ${far.degrees.toFixed(1)}° from where the loop began`)
  }
  return found
}

function centimetres(metres: number): string {
  return `${(metres * 100).toFixed(1)} cm`
}
