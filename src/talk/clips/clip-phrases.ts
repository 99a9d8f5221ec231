import type { ClipFeatures, Stretch } from './clip-features'

/** Her arms at one moment: places and speeds, 12 numbers each as `ClipFeatures` has them. */
export interface ArmMoment {
  readonly P: ArrayLike<number>
  readonly V: ArrayLike<number>
}

/** One phrase of a talking clip. Times are clip seconds, lengths arms of hers. */
export interface ClipSegment {
  /** The clip's id, "#" and `k`. */
  readonly key: string
  readonly clip: string
  /** Its place among the clip's phrases. */
  readonly k: number
  /** First and last keyframe. Neighbours share one. */
  readonly f0: number
  readonly f1: number
  readonly t0: number
  readonly t1: number
  /** How fast her hands move in it on average. */
  readonly energy: number
  readonly peaks: readonly number[]
  readonly start: ArmMoment
  readonly end: ArmMoment
  /** The phrase that the clip runs on into. */
  readonly next: string | null
  /** How far her feet go over the ground. */
  readonly travel: number
  readonly travels: boolean
}

export const SEGMENT = Object.freeze({
  /** Lengths of a phrase, seconds: the least, the most, and the one aimed at. */
  min: 1,
  max: 2.4,
  target: 1.5,
  /** The crossfade from one phrase into another, seconds. */
  blendMin: 0.22,
  blendMax: 0.38,
  /** A phrase in which her feet go further than this travels, arms. */
  travel: 0.1,
})

interface Cut {
  readonly f0: number
  readonly f1: number
  readonly t0: number
  readonly t1: number
}

/** The stretches of a clip outside the blocked ones, a keyframe away from each. */
export function freeStretches(blocked: readonly Stretch[], duration: number, fps = 30): Stretch[] {
  const free: Stretch[] = []
  let from = 0
  const add = (to: number) => {
    const start = from > 0 ? from + 1 / fps : 0
    const end = to < duration ? to - 1 / fps : duration
    if (end > start) free.push([start, end])
  }
  for (const [start, end] of [...blocked].sort((a, b) => a[0] - b[0])) {
    if (start > from) add(Math.min(start, duration))
    from = Math.max(from, end)
  }
  if (duration > from) add(duration)
  return free
}

/** Cuts a clip's free stretches into phrases where her hands are quietest. */
export function segmentClip(features: ClipFeatures, options: Partial<typeof SEGMENT> = {}): Cut[] {
  const { fps, duration, blocked, speed } = features
  const { min, max, target } = { ...SEGMENT, ...options }
  const mean = speed.reduce((sum, value) => sum + value, 0) / speed.length || 1
  return freeStretches(blocked, duration, fps).flatMap(([a, b]) => {
    const first = Math.ceil(a * fps - 1e-6)
    const count = Math.floor(b * fps + 1e-6) - first
    const pieces = cheapestCuts(count, Math.round(min * fps), Math.round(max * fps), {
      length: (keyframes) => 0.3 * ((keyframes / fps - target) / target) ** 2,
      cut: (at) => speed[first + at] / mean,
    })
    return pieces.map(([from, to]) => ({
      f0: first + from,
      f1: first + to,
      t0: (first + from) / fps,
      t1: (first + to) / fps,
    }))
  })
}

/** The cheapest way to cut 0 to `count` into pieces of `least` to `most`; nothing when there is none. */
function cheapestCuts(
  count: number,
  least: number,
  most: number,
  cost: { length(keyframes: number): number; cut(at: number): number },
): [from: number, to: number][] {
  if (count < least) return []
  const total = new Float64Array(count + 1).fill(Number.POSITIVE_INFINITY)
  const before = new Int32Array(count + 1).fill(-1)
  total[0] = 0
  for (let i = least; i <= count; i++) {
    const here = i === count ? 0 : cost.cut(i)
    for (let j = Math.max(0, i - most); j <= i - least; j++) {
      const sum = total[j] + cost.length(i - j) + here
      if (sum < total[i]) {
        total[i] = sum
        before[i] = j
      }
    }
  }
  const pieces: [number, number][] = []
  for (let i = count; i > 0; i = before[i]) {
    if (before[i] < 0) return []
    pieces.unshift([before[i], i])
  }
  return pieces
}

/** Her arms at a keyframe. */
export function poseAt({ P, V }: Pick<ClipFeatures, 'P' | 'V'>, keyframe: number): ArmMoment {
  const at = keyframe * 12
  return { P: P.slice(at, at + 12), V: V.slice(at, at + 12) }
}

/** How far her feet go over the ground between two keyframes, arms. */
export function phraseTravel({ feet, up }: ClipFeatures, f0: number, f1: number): number {
  let most = 0
  for (let i = f0; feet && i <= f1; i++) {
    for (const foot of [0, 3]) {
      const move = [0, 1, 2].map((axis) => feet[i * 6 + foot + axis] - feet[f0 * 6 + foot + axis])
      const rise = move[0] * up[0] + move[1] * up[1] + move[2] * up[2]
      most = Math.max(most, Math.hypot(...move.map((value, axis) => value - rise * up[axis])))
    }
  }
  return most
}

/** A clip's phrases, ready to be chosen from. */
export function clipSegments(clip: string, features: ClipFeatures): ClipSegment[] {
  const cuts = segmentClip(features)
  return cuts.map((cut, k) => {
    const { f0, f1, t0, t1 } = cut
    const speeds = features.speed.subarray(f0, f1 + 1)
    const travel = phraseTravel(features, f0, f1)
    return {
      ...cut,
      key: `${clip}#${k}`,
      clip,
      k,
      energy: speeds.reduce((sum, value) => sum + value, 0) / speeds.length,
      peaks: features.peaks.filter((t) => t >= t0 && t <= t1),
      start: poseAt(features, f0),
      end: poseAt(features, f1),
      next: cuts[k + 1]?.f0 === f1 ? `${clip}#${k + 1}` : null,
      travel,
      travels: travel > SEGMENT.travel,
    }
  })
}

/** Where to let a clip play on: from one phrase to the end of a run that keeps her in place, clip seconds. */
export function clipWindow(
  phrases: readonly ClipSegment[],
  random: () => number,
): { offset: number; until: number } | null {
  const runs: ClipSegment[][] = []
  for (const phrase of phrases) {
    if (phrase.travels) continue
    const run = runs.at(-1)
    if (run?.at(-1)?.next === phrase.key) run.push(phrase)
    else runs.push([phrase])
  }
  const run = pickBySpan(runs, random)
  if (!run) return null
  const first = run[Math.floor(random() * Math.ceil(run.length / 2))]
  return { offset: first.t0, until: run.at(-1)!.t1 }
}

const spanOf = (run: readonly ClipSegment[]) => run.at(-1)!.t1 - run[0].t0

function pickBySpan(runs: readonly ClipSegment[][], random: () => number): ClipSegment[] | undefined {
  let left = random() * runs.reduce((sum, run) => sum + spanOf(run), 0)
  for (const run of runs) {
    left -= spanOf(run)
    if (left <= 0) return run
  }
  return runs.at(-1)
}
