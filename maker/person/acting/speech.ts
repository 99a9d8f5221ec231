import type { Vec3 } from '../../forms/vec3'
import type { Layer } from '../../motion/pose'
import { type Beat, type Beats, type HandTo, mirrored } from './act'
import type { Fingers } from './fingers'

/** A hand that says something, as the left one would: the right one takes it mirrored. */
export interface Gesture {
  readonly to: HandTo
  readonly fingers: Fingers
}

/** How her trunk and head stand to a thought; see `actor.ts` for parts and channels. */
export type Attitude = {
  readonly [Part in 'body' | 'spine' | 'chest' | 'head' | 'shoulderL' | 'shoulderR']?: Readonly<
    Partial<Record<keyof NonNullable<Beat[Part]>, number>>
  >
}

/** What she does on one stressed word. A hand that isn't named stays where it is; `null` lets it hang. */
export interface Stroke extends Attitude {
  readonly left?: Gesture | null
  readonly right?: Gesture | null
  /** How hard the word is struck: 1 for a plain nod. */
  readonly hit?: number
  /** How far she nods to it, degrees: not for the word's sake, but to say yes. */
  readonly nod?: number
}

export type Strokes = readonly (readonly [time: number, stroke: Stroke])[]

/** How hands travel between two words. */
const TRAVEL = {
  /** Seconds, and seconds more a metre. */
  least: 0.17,
  each: 0.62,
  /** A hand that is let go of sinks slowly. */
  letGo: 0.7,
  /** The second hand comes after the first. */
  second: 0.05,
  /** The share of the way that a hand draws back before it goes, and how far it goes past; at most so far, metres. */
  drawsBack: 0.1,
  goesPast: 0.1,
  most: 0.022,
  settles: 0.17,
  /** A held hand grows heavy, metres. */
  sinks: 0.012,
}
/** Her trunk is on its way this long, and there a little before the hands; until then it drifts, seconds. */
const LEANS = { takes: 0.5, ahead: 0.06, drifts: 0.16 }

/** Where her hands wait to speak; `null` lets one hang. */
export type Waiting = Readonly<Record<'left' | 'right', Gesture | null>>

/** The beats of a body that speaks for so many seconds, to be played with `struck` on top. */
export function spoken(strokes: Strokes, waits: Waiting, seconds: number, loose: Fingers): Beats {
  const hands = (['left', 'right'] as const).flatMap((side) =>
    handBeats(strokes, side, waits, seconds, loose),
  )
  return [...leaning(strokes), ...hands]
}

/** Every struck word goes through her: the head nods, the chest gives, the knees take it. */
export function struck(strokes: Strokes): Layer {
  const each = (of: 'hit' | 'nod') =>
    strokes.flatMap(([time, { [of]: size = 0 }]) => (size ? [[time, size] as const] : []))
  const [hits, nods] = [each('hit'), each('nod')]
  const bell = (x: number) => Math.exp(-x * x)
  /** Up a little to gather for it, then down; `slow` times as long as for a word. */
  const down = (moves: typeof hits, time: number, slow = 1) =>
    moves.reduce((sum, [when, size]) => {
      const t = (time - when) / slow
      return sum + size * (bell(t / 0.12) - 0.4 * bell((t + 0.24) / 0.13))
    }, 0)
  return (time) => {
    const at = (late: number) => down(hits, time - late)
    const nod = down(nods, time, 1.3)
    return {
      head: { pitch: 6.5 * at(0.03) + nod },
      spine: { pitch: 0.3 * nod },
      chest: { pitch: 2.6 * at(0) },
      body: { y: -0.55 * at(0), pitch: 0.5 * at(0) },
      shoulderL: { up: -1.1 * at(0.02) },
      shoulderR: { up: -1.1 * at(0.02) },
    }
  }
}

function leaning(strokes: Strokes): [number, Beat][] {
  const before = new Map<string, { value: number; time: number }>()
  return strokes.flatMap(([time, { left, right, hit, nod, ...attitude }]) => {
    const there = time - LEANS.ahead
    const drifted: Record<string, Record<string, number>> = {}
    for (const [part, channels] of Object.entries(attitude)) {
      for (const [channel, value] of Object.entries(channels)) {
        const last = before.get(`${part}.${channel}`) ?? { value: 0, time: 0 }
        before.set(`${part}.${channel}`, { value, time: there })
        if (there - LEANS.takes <= last.time + 0.1) continue
        drifted[part] = { ...drifted[part], [channel]: last.value + (value - last.value) * LEANS.drifts }
      }
    }
    return [
      [there - LEANS.takes, drifted],
      [there, attitude],
    ] satisfies [number, Beat][]
  })
}

function handBeats(
  strokes: Strokes,
  side: 'left' | 'right',
  waits: Waiting,
  seconds: number,
  loose: Fingers,
): [number, Beat][] {
  const other = side === 'left' ? 'right' : 'left'
  let held = waits[side]
  const still = (gesture: Gesture | null) => beatOf(side, gesture?.to ?? null, gesture?.fingers ?? null)
  // Wrists and fingers follow late: they have to be there before the first keyframe.
  const beats: [number, Beat][] = [[-0.2, still(held)]]
  let free = 0
  for (const [word, stroke] of strokes) {
    const next = stroke[side]
    if (next === undefined) continue
    const follows = side === 'left' && stroke[other] !== undefined
    const time = word + (follows ? TRAVEL.second : 0)
    const way = wayBetween(held, next)
    const leaves = time - (next ? TRAVEL.least + TRAVEL.each * Math.hypot(...way) : TRAVEL.letGo)
    if (leaves > free) {
      const away = held && moved(held.to, way, -TRAVEL.drawsBack, TRAVEL.sinks)
      beats.push([leaves, beatOf(side, away, held && loose)])
    }
    beats.push([time, beatOf(side, next && moved(next.to, way, TRAVEL.goesPast), next?.fingers ?? null)])
    free = time + TRAVEL.settles
    const rests = upcoming(strokes, word, side) - free > TRAVEL.least
    if (next && rests) beats.push([free, beatOf(side, next.to)])
    held = next
  }
  return [...beats, [seconds, still(held)]]
}

const upcoming = (strokes: Strokes, after: number, side: 'left' | 'right') =>
  strokes.find(([time, stroke]) => time > after && stroke[side] !== undefined)?.[0] ??
  Number.POSITIVE_INFINITY

/** From the hanging hand to one that speaks it is about half a metre. */
const RAISED: Vec3 = [0, 0.4, 0.25]

function wayBetween(from: Gesture | null, to: Gesture | null): Vec3 {
  if (!from || !to) return RAISED
  const [a, b] = [from.to.at, to.to.at]
  return [b[0] - a[0], b[1] - a[1], b[2] - a[2]]
}

/** A place a share of the way further on, never farther than a hand swings. One that is held on to stays. */
function moved(to: HandTo, way: Vec3, share: number, lower = 0): HandTo {
  if (to.on && to.on !== 'chest') return to
  const by = share * Math.min(1, TRAVEL.most / Math.max(1e-6, Math.abs(share) * Math.hypot(...way)))
  const [x, y, z] = to.at
  return { ...to, at: [x + way[0] * by, y + way[1] * by - lower, z + way[2] * by] }
}

function beatOf(side: 'left' | 'right', to: HandTo | null, fingers?: Fingers | null): Beat {
  if (side === 'left') return { handL: to, ...(fingers !== undefined && { fingersL: fingers }) }
  return { handR: to && mirrored(to), ...(fingers !== undefined && { fingersR: fingers }) }
}
