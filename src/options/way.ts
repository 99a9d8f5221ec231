import type { Lifts } from '../motion/feet/footing'
import type { Stops } from '../motion/feet/stops'
import type { RigBones } from '../renderer/rig/rig'
import { easedAt } from '../skeleton/easing'
import type { BoneRecord, Frames } from '../skeleton/frames'
import { PACES } from '../skeleton/paces'
import { createPoseTransition, type PoseTransition } from './avatar3d-pose-transition'
import type { FeetOnStage } from './stance'

/** From this part of the shorter leg before a stop she turns towards the next one. */
const CORNER = 0.45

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

/** The way from one stance to another: straight, or over the poses that her feet need. */
export function wayBetween(
  bones: readonly BoneRecord[],
  rigs: Rigs,
  feet: Pick<FeetOnStage, 'stops' | 'stepsTime'> | null,
  from: Frames,
  target: Frames,
): Way {
  const mix = (a: Frames, b: Frames, t: number) => createPoseTransition(bones, a, b, rigs).sample(t)
  const stops = feet?.stops(from, target, mix)
  if (!stops) {
    const blend = createPoseTransition(bones, from, target, rigs)
    const steps = PACES.stepRoom * (feet?.stepsTime(from, target) ?? 0)
    return { ...blend, duration: Math.max(blend.duration, steps), lifts: null }
  }
  const { lasts, steps, settle } = stops
  const poses = [from, ...stops.poses, target]
  const duration = lasts.reduce((sum, ms) => sum + ms, 0)
  const passes = [0]
  for (const ms of lasts) passes.push(passes.at(-1)! + ms / duration)
  const legs = lasts.map((_, i) => ({
    ...createPoseTransition(bones, poses[i], poses[i + 1], rigs),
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
