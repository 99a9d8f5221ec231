import type { Lifts } from '../motion/feet/footing'
import type { Stops } from '../motion/feet/stops'
import type { RigBones } from '../renderer/rig/rig'
import { easedAt } from '../skeleton/easing'
import { type BoneRecord, type FrameSource, type Frames, LASTING } from '../skeleton/frames'
import { PACES } from '../skeleton/paces'
import type { Avatar3DOptions } from './avatar3d-options'
import { createPoseTransition, type PoseTransition, poseBetween } from './avatar3d-pose-transition'
import type { FeetOnStage } from './stance'

/** From this part of the shorter leg before a stop she turns towards the next one. */
const CORNER = 0.45

/** Why her pose changes: she takes a stance, because somebody asked or by herself, a made pose lets go of her, or a clip begins. */
export type ChangeReason = 'asked' | 'idle' | 'let go' | 'clip'

/**
 * Who leads her from one pose to another. Her feet do between her own stances, and while she is on them; her body blends
 * over them. Else her joints do, round herself and over what bears her on the floor. Nothing else decides it.
 */
export function leaderOf(
  options: Pick<Avatar3DOptions, 'footingFor' | 'transition'>,
  from: Frames,
  target: Frames,
  occasion: ChangeReason,
): 'feet' | 'joints' {
  // On her feet too she has limbs to lead round herself.
  if (occasion === 'let go') return 'joints'
  const { transition } = options
  const feet = options.footingFor()
  if (!feet) return 'feet'
  const inStance = feet.key === 'pose' && !transition?.unguided && !transition?.steps
  if ((occasion === 'clip' || !inStance) && !feet.stands(from)) return 'joints'
  // Straight onto a seat, or up from it, she would hang in the air.
  const ends = [from, target].map((frames) => feet.bearing(frames))
  const sits = ends.some((on) => on !== 'stance' && on !== 'knees')
  return sits && ends.includes('stance') ? 'joints' : 'feet'
}

type Rigs = readonly { readonly bones: Pick<RigBones, 'hips'> }[]

/** A blend that may lead over other poses. */
export interface Way extends PoseTransition {
  /** When each foot takes its step; null when her feet see to it. */
  readonly lifts: Lifts | null
}

/** From one pose to the next, between two parts of the whole way (0 to 1). */
interface Leg extends PoseTransition {
  readonly begin: number
  readonly end: number
}

/**
 * The way from one pose to another with her feet in the lead: straight, or over the poses that they need.
 * @param source Where the poses on the way get their frames.
 */
export function wayBetween(
  bones: readonly BoneRecord[],
  rigs: Rigs,
  feet: Pick<FeetOnStage, 'stops' | 'stepsTime'> | null,
  from: Frames,
  target: Frames,
  source: FrameSource = LASTING,
): Way {
  const mixFrom = (source: FrameSource) => (a: Frames, b: Frames, t: number) =>
    poseBetween(bones, a, b, t, rigs, source)
  const mix = mixFrom(source)
  const stops = feet?.stops(from, target, mixFrom(LASTING))
  if (!stops) {
    const blend = createPoseTransition(bones, from, target, rigs, source)
    const steps = PACES.stepRoom * (feet?.stepsTime(from, target) ?? 0)
    return { ...blend, duration: Math.max(blend.duration, steps), lifts: null }
  }
  const { lasts, steps, settle } = stops
  const poses = [from, ...stops.poses, target]
  const duration = lasts.reduce((sum, ms) => sum + ms, 0)
  const passes = [0]
  for (const ms of lasts) passes.push(passes.at(-1)! + ms / duration)
  const legs = lasts.map((_, i) => ({
    ...createPoseTransition(bones, poses[i], poses[i + 1], rigs, source),
    begin: passes[i],
    end: passes[i + 1],
  }))
  return {
    duration,
    turnAngle: Math.max(...legs.map(({ turnAngle }) => turnAngle)),
    lifts: liftsOf(steps, passes),
    sample(e) {
      if (e <= 0) return from
      if (e >= 1) return target
      return settle(sample(legs, mix, e), e)
    },
  }
}

/** A pose on the way. She stops at none of those that she passes: she turns into the next leg before its end. */
function sample(legs: readonly Leg[], mix: (a: Frames, b: Frames, t: number) => Frames, e: number): Frames {
  for (const [i, leg] of legs.entries()) {
    const next = legs[i + 1]
    if (!next) break
    const radius = CORNER * Math.min(leg.end - leg.begin, next.end - next.begin)
    const past = e - leg.end + radius
    if (past <= 0) return on(leg, e)
    if (past < 2 * radius)
      return mix(on(leg, leg.end - radius + past / 2), on(next, next.begin + past / 2), past / (2 * radius))
  }
  return on(legs.at(-1)!, e)
}

const on = ({ begin, end, sample }: Leg, e: number): Frames => sample((e - begin) / (end - begin))

/** When each foot is on its way, told from where it is then. */
function liftsOf({ l, r }: Stops['steps'], passes: readonly number[]): Lifts {
  const timeOf = (place: number) => {
    const i = Math.min(Math.floor(place), passes.length - 2)
    return easedAt(passes[i] + (passes[i + 1] - passes[i]) * (place - i))
  }
  const timed = (step: Lifts['l']) => ({ ...step, from: timeOf(step.from), to: timeOf(step.to) })
  return { l: timed(l), r: timed(r) }
}
