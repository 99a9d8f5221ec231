import { footingFor } from '../../options/stance'
import { type Frames, kept, PoseScratch } from '../../skeleton/frames'
import type { Side } from '../../skeleton/sides'
import type { Avatar3DMotion, MotionAction } from '../avatar3d-motion'
import { clipSeconds, type PreparedClip } from '../clip'
import { keyframeAt, rawFrame } from '../keyframes'
import type { FootingGoal } from './footing'
import { worldOf } from './leg-solver'
import { lengthsOf, walks } from './measures'
import { FOOTING } from './tuning'

/** A foot this much higher than the other is lifted, metres for legs of `FOOTING.LEG`. */
const LIFTED = 0.02

/**
 * What her feet step towards while an untouched clip fades in: where the clip has them when her steps
 * land, not where it had them when the fade began. `seconds` is clip time.
 */
export function landing(player: Avatar3DMotion, action: MotionAction, seconds: number): FootingGoal {
  const { clip, from, start, span, rate } = action
  const at = (time: number) => {
    const nearest = Math.round(Math.min(clipSeconds(clip), Math.max(0, time)) * clip.fps)
    return rawFrame(player, clip, nearest)
  }
  const steps = footingFor(player.options)?.stepsTime(from, at(seconds)) ?? 0
  const target = kept(at(seconds + (steps / 1000) * (rate || 1)))
  return { id: action, target, from, start, duration: span ?? 0, drawn: true }
}

/** The foot that is off the floor in a pose, or null. */
export function liftedFoot(player: Avatar3DMotion, pose: Frames): Side | null {
  const rig = player.torsoRig()
  if (!rig || !walks(rig)) return null
  const world = worldOf(rig, pose)
  const { l, r } = rig.legs
  const higher = world[l.foot[0]].elements[13] - world[r.foot[0]].elements[13]
  const lengths = [...lengthsOf(world, l), ...lengthsOf(world, r)]
  const least = (LIFTED * lengths.reduce((sum, length) => sum + length)) / 2 / FOOTING.LEG
  if (Math.abs(higher) <= least) return null
  return higher > 0 ? 'l' : 'r'
}

/** Whether a clip has her sit, kneel or lie anywhere. */
export function getsDown({ options }: Avatar3DMotion, clip: PreparedClip): boolean {
  const footing = footingFor(options)
  if (!footing) return false
  const scratch = new PoseScratch()
  const everySecond = Math.round(clip.fps)
  return clip.frames.some(
    (_, i) => i % everySecond === 0 && footing.sits(keyframeAt(clip, i, scratch.begin())),
  )
}
