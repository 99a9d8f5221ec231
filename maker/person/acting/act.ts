import { mix3, type Vec3 } from '../../forms/vec3'
import type { Baked } from '../../motion/bake'
import { type Curve, ramp } from '../../motion/curve'
import { type KeyPose, type Layer, type PoseValue, poseCurves, valuesAt } from '../../motion/pose'
import type { Reach } from '../reach'
import type { Actor } from './actor'
import type { Grip, Held } from './arm'
import { weightOver } from './balance'
import { type Fingers, fingerChannels } from './fingers'
import { armsInPicture } from './in-picture'
import { SIDES } from './sides'

/** Where a hand goes: a place that goes along with her chest, or one that it holds on to: on the stage, or on her hips. */
export type HandTo = Reach & { readonly on?: 'chest' | Held }

/** The same place for the other hand. */
export function mirrored({ facing, ...to }: HandTo): HandTo {
  const flip = ([x, y, z]: Vec3): Vec3 => [-x, y, z]
  return {
    ...to,
    at: flip(to.at),
    bend: flip(to.bend),
    ...(facing && { facing: [flip(facing[0]), flip(facing[1])] as const }),
  }
}

type Channels<Name extends string> = Readonly<Partial<Record<Name, PoseValue>>>
type Place = 'x' | 'y' | 'z'
type Turn = 'pitch' | 'turn' | 'tilt'
type Foot = Place | Turn | 'carry' | 'free' | 'toes' | 'out' | 'low' | 'kneel'

/** What a person does at one moment; see `actor.ts` for parts and channels. What isn't said passes by. */
export interface Beat {
  readonly body?: Channels<Place | Turn>
  readonly spine?: Channels<Turn>
  readonly chest?: Channels<Turn>
  readonly head?: Channels<Turn | 'follow'>
  readonly shoulderL?: Channels<'up' | 'ahead'>
  readonly shoulderR?: Channels<'up' | 'ahead'>
  readonly armL?: Channels<Turn | 'twist' | 'elbow'>
  readonly armR?: Channels<Turn | 'twist' | 'elbow'>
  readonly wristL?: Channels<'bend' | 'side' | 'roll'>
  readonly wristR?: Channels<'bend' | 'side' | 'roll'>
  readonly footL?: Channels<Foot>
  readonly footR?: Channels<Foot>
  readonly kneeL?: Channels<Place | 'aim'>
  readonly kneeR?: Channels<Place | 'aim'>
  /** `null` lets the arm hang. */
  readonly handL?: HandTo | null
  readonly handR?: HandTo | null
  /** `null` eases the fingers. */
  readonly fingersL?: Fingers | null
  readonly fingersR?: Fingers | null
}

/** Seconds into the motion, in any order. */
export type Beats = readonly (readonly [time: number, beat: Beat])[]

/** A person's motion as its author writes it. */
export interface Act {
  readonly seconds: number
  readonly loop?: boolean
  readonly fps?: number
  readonly beats?: Beats
  readonly layers?: readonly Layer[]
  /** Metres per second that her steps carry her; she stays on her spot and the floor passes below her. */
  readonly speed?: number
  /** How the clip's hands were calibrated, where the page is to fit them and the posture to her. */
  readonly wristReference?: string
}

const FPS = 30
/** How long before and after it holds on to something a hand is led there, seconds. */
const LED = 0.12

interface Hold {
  readonly time: number
  readonly reach: HandTo | null
}

/** Plays an act and takes a keyframe every 1/fps seconds, the last one at its very end. */
export function perform(actor: Actor, act: Act): Baked {
  const { seconds, loop = false, fps = FPS, beats = [], layers = [] } = act
  const count = Math.round(seconds * fps)
  if (Math.abs(count / fps - seconds) > 1e-6)
    throw new Error(`${seconds} s aren't whole keyframes at ${fps}/s`)
  const trunk = poseCurves(
    beats.map(([time, beat]) => [time, bodyPart(beat)]),
    seconds,
    loop,
  )
  const hands = poseCurves(
    beats.map(([time, beat]) => [time, handPart(actor, beat, valuesAt(trunk, [], time))]),
    seconds,
    loop,
  )
  const curves: ReadonlyMap<string, Curve> = new Map([...trunk, ...hands])
  const holds = { l: holdsOf(beats, 'handL'), r: holdsOf(beats, 'handR') }
  const play = (layers: readonly Layer[]) => {
    const cache = new Map<number, ReturnType<typeof valuesAt>>()
    const values = (time: number) => {
      const known = cache.get(time)
      if (known) return known
      const made = valuesAt(curves, layers, time)
      cache.set(time, made)
      return made
    }
    return Array.from({ length: count + 1 }, (_, frame) => {
      cache.clear()
      const time = frame / fps
      return actor.pose({ time, values, grip: (side) => gripAt(holds[side], time) })
    })
  }
  const posed = play(layers)
  // Her steps on the spot are a gait's, in which the floor moves.
  if (act.speed) return { fps, frames: posed }
  const balanced = [...layers, weightOver(actor, posed, fps, loop)]
  return { fps, frames: play([...balanced, armsInPicture(actor, play(balanced), fps, loop)]) }
}

function bodyPart({ handL, handR, fingersL, fingersR, ...rest }: Beat): KeyPose {
  return rest
}

function handPart(actor: Actor, beat: Beat, now: ReturnType<typeof valuesAt>): KeyPose {
  const pose: Record<string, Record<string, number>> = {}
  for (const side of SIDES) {
    const letter = side.toUpperCase() as 'L' | 'R'
    const hand = beat[`hand${letter}`]
    if (hand)
      Object.assign(pose, actor.arms[side].to(hand, heldOn(hand) && { on: heldOn(hand)!, values: now }))
    else if (hand === null) Object.assign(pose, actor.arms[side].down())
    const shape = beat[`fingers${letter}`]
    if (shape !== undefined) pose[`fingers${letter}`] = fingerChannels(actor.body.relaxed, shape)
  }
  return pose
}

function holdsOf(beats: Beats, part: 'handL' | 'handR'): Hold[] {
  return beats
    .flatMap(([time, beat]) => {
      const reach = beat[part]
      return reach === undefined ? [] : [{ time, reach }]
    })
    .sort((a, b) => a.time - b.time)
}

const heldOn = (to: HandTo | null): Held | undefined => (to?.on === 'chest' ? undefined : to?.on)

/** A hand holds on between two beats that both put it on the stage, or both on her hips. */
function gripAt(holds: readonly Hold[], time: number): Grip | null {
  let best: Grip | null = null
  for (let i = 0; i + 1 < holds.length; i++) {
    const [from, to] = [holds[i]!, holds[i + 1]!]
    const on = heldOn(from.reach)
    if (!on || on !== heldOn(to.reach)) continue
    const joinsBefore = i > 0 && heldOn(holds[i - 1]!.reach) === on
    const joinsAfter = i + 2 < holds.length && heldOn(holds[i + 2]!.reach) === on
    if (time < from.time - (joinsBefore ? 0 : LED) || time > to.time + (joinsAfter ? 0 : LED)) continue
    const weight = ramp(time, from.time - LED, from.time) * (1 - ramp(time, to.time, to.time + LED))
    const reach = between(from.reach!, to.reach!, ramp(time, from.time, to.time))
    const sure = { weight: joinsBefore && time >= from.time && time <= to.time ? 1 : weight, reach, on }
    if (!best || sure.weight > best.weight) best = sure
  }
  return best && best.weight > 0 ? best : null
}

function between(a: Reach, b: Reach, t: number): Reach {
  return {
    at: mix3(a.at, b.at, t),
    bend: mix3(a.bend, b.bend, t),
    ...(a.facing && b.facing
      ? { facing: [mix3(a.facing[0], b.facing[0], t), mix3(a.facing[1], b.facing[1], t)] as const }
      : {}),
  }
}
