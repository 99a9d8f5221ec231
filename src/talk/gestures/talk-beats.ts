import type { Side } from '../../skeleton/sides'
import { smoother } from '../../skeleton/talk-smooth'
import type { RhythmAnalysis, SpeechPause } from '../rhythm/talk-rhythm'
import {
  type BeatSample,
  type BeatStroke,
  type BeatVariant,
  sampleStrokes,
  stillSample,
  TRAIL,
  VARIANTS,
} from './beat-strokes'

interface Profile {
  /** Size of the strokes. */
  readonly amp: number
  /** How often a full stress nods. */
  readonly nod: number
  /** How much a strong one leans. */
  readonly lean: number
}

const SUBTLE: Profile = { amp: 0.55, nod: 0.45, lean: 0.4 }
const PROFILE: ReadonlyMap<string, Profile> = new Map([
  ['subtle', SUBTLE],
  ['expressive', { amp: 1, nod: 0.6, lean: 1 }],
])

type Range = readonly [least: number, most: number]

/** Drawn afresh for every stroke, seconds. */
const TIMING = Object.freeze({
  /** The apex comes this much ahead of the stressed syllable. */
  lead: [0.02, 0.06] as Range,
  /** The same where the syllable has only just begun to be heard. */
  liveLead: [0.015, 0.045] as Range,
  prep: [0.12, 0.22] as Range,
  recoil: [0.26, 0.45] as Range,
})

/** A stroke with less time to prepare is left out, never rushed, seconds. */
const SHORTEST = Object.freeze({ prep: 0.085, livePrep: 0.065 })
/** Between two apexes, seconds. */
const APART = 0.26
/** This near either end of a phrase rest a stroke may still peak, seconds. */
const REST_EDGE = 0.05
/** Two strokes in a row differ in size by at least this share. */
const UNLIKE = 0.12
const DOMINANT_SHARE = 0.62
const MADE_KEPT = 200

export interface BeatOptions {
  /** The stroke's preparation may not start before, seconds. */
  readonly earliest?: number
  /** One of `VARIANTS`, whatever the last stroke was. */
  readonly forceVariant?: string
  /** The syllable has only just begun; its nucleus is some 0.1 s away. */
  readonly live?: boolean
}

/** Plans the small movements that mark stressed syllables. Times are seconds on the caller's clock. */
export class BeatPlanner {
  readonly random: () => number
  readonly dominant: Side
  style: string
  /** Those not yet over. */
  strokes: BeatStroke[] = []
  /** The latest ones since `clear`, for a look at what she did. */
  made: BeatStroke[] = []
  last: BeatStroke | null = null
  rests: SpeechPause[] = []
  lastApex = Number.NEGATIVE_INFINITY
  private readonly before = stillSample()
  private readonly planned: ((stroke: BeatStroke) => void) | undefined

  constructor({
    random = Math.random,
    style = 'subtle',
    dominant = 'r',
    planned,
  }: {
    random?: () => number
    style?: string
    dominant?: Side
    /** Hears of every stroke. */
    planned?: (stroke: BeatStroke) => void
  } = {}) {
    this.planned = planned
    this.random = random
    this.style = style
    this.dominant = dominant
  }

  /** "subtle" or "expressive"; anything else is subtle. */
  setStyle(style: string): void {
    this.style = PROFILE.has(style) ? style : 'subtle'
  }

  clear(): void {
    this.strokes = []
    this.made = []
    this.rests = []
    this.last = null
    this.lastApex = Number.NEGATIVE_INFINITY
  }

  /** Her voice was cut off at `t`: what she would still have said moves nothing, and holds up no stroke of the next words. */
  cutOff(t: number): void {
    drop(this.strokes, ({ apex, prep }) => apex - prep > t)
    drop(this.rests, ({ start }) => start > t)
    this.lastApex = this.strokes.at(-1)?.apex ?? Number.NEGATIVE_INFINITY
  }

  /** Forgets what no longer moves her at `t`. */
  prune(t: number): void {
    drop(this.strokes, ({ apex, recoil }) => apex + recoil <= t - 0.05 - TRAIL.lag)
    drop(this.rests, ({ end }) => end <= t - 1)
  }

  /** Keeps a pause. Her arms calm down in one that closes a phrase. */
  rest(pause: SpeechPause): void {
    this.rests.push(pause)
  }

  /** How much a phrase rest calms her at `t`, 0 to 1. */
  resting(t: number): number {
    let most = 0
    for (const { start, end, phrase } of this.rests) {
      if (!phrase) continue
      const calm = smoother((t - start - 0.08) / 0.25) * (1 - smoother((t - end + 0.12) / 0.2))
      most = Math.max(most, calm)
    }
    return most
  }

  /** Plans the stroke of one stressed syllable; null when it would be rushed, crowded or inside a phrase rest. */
  add(stress: number, strength = 0.6, options: BeatOptions = {}): BeatStroke | null {
    const { earliest = Number.NEGATIVE_INFINITY, forceVariant = '', live = false } = options
    // A seeded source repeats a plan only as long as the draws keep their order.
    const lead = this.draw(live ? TIMING.liveLead : TIMING.lead)
    const apex = stress - lead
    const prep = Math.min(this.draw(TIMING.prep), apex - earliest)
    if (prep < (live ? SHORTEST.livePrep : SHORTEST.prep)) return null
    if (apex - this.lastApex < APART || this.inRest(apex)) return null

    const { amp: size, nod: nods, lean: leans } = PROFILE.get(this.style) ?? SUBTLE
    const variant = this.pickVariant(strength, forceVariant)
    const side = this.pickSide(variant)
    const amp = this.pickSize(size * (0.55 + 0.45 * strength))
    const recoil = this.draw(TIMING.recoil)
    const nod = this.pickNod(variant, nods * strength)
    const lean = strength > 0.7 && this.random() < 0.5 ? leans : 0
    const run = this.last?.side === side ? this.last.run + 1 : 1
    const jitter = { roll: 2 * this.random() - 1, yaw: 2 * this.random() - 1 }
    const timing = { apex, stress, lead, prep, recoil }
    return this.keep({ ...timing, amp, variant, side, strength, nod, lean, run, jitter })
  }

  /** Plans a whole sentence that is heard from `offset` on. */
  plan(
    { stresses, pauses }: Pick<RhythmAnalysis, 'stresses' | 'pauses'>,
    offset = 0,
    { earliest }: Pick<BeatOptions, 'earliest'> = {},
  ): BeatStroke[] {
    for (const { start, end, phrase } of pauses) {
      this.rest({ start: start + offset, end: end + offset, phrase })
    }
    return stresses.flatMap(({ t, strength }) => this.add(t + offset, strength, { earliest }) ?? [])
  }

  /** What the beats add to her at `t`. A caller with a frame to draw hands in its own `into`. */
  sample(t: number, into: BeatSample = stillSample()): BeatSample {
    this.raw(t, into)
    const { l, r } = this.raw(t - TRAIL.lag, this.before)
    into.l.wrist += TRAIL.gain * (into.l.elbow - l.elbow)
    into.r.wrist += TRAIL.gain * (into.r.elbow - r.elbow)
    return into
  }

  /** The same with stiff wrists. */
  raw(t: number, into: BeatSample = stillSample()): BeatSample {
    sampleStrokes(this.strokes, t, this.resting(t), into)
    return into
  }

  private inRest(apex: number): boolean {
    return this.rests.some(
      ({ start, end, phrase }) => phrase && apex > start + REST_EDGE && apex < end - REST_EDGE,
    )
  }

  /** Never the last stroke's, unless it is asked for. Both arms are for strong words or an expressive speaker. */
  private pickVariant(strength: number, forced: string): BeatVariant {
    const u = this.random()
    if (Object.hasOwn(VARIANTS, forced)) return forced as BeatVariant
    const both = this.style === 'expressive' || strength > 0.8
    const pool = VARIANT_NAMES.filter((name) => name !== this.last?.variant && (both || name !== 'chop'))
    let left = u * pool.reduce((sum, name) => sum + VARIANTS[name].weight, 0)
    for (const name of pool) {
      left -= VARIANTS[name].weight
      if (left <= 0) return name
    }
    return pool[0]
  }

  private pickSide(variant: BeatVariant): BeatStroke['side'] {
    const { dominant, last } = this
    const other = dominant === 'r' ? 'l' : 'r'
    const side = this.random() < DOMINANT_SHARE ? dominant : other
    const { arms } = VARIANTS[variant]
    if (arms === 0) return 'none'
    if (arms === 2) return 'both'
    if (last?.side !== side || last.run < 2) return side
    return side === dominant ? other : dominant
  }

  private pickSize(size: number): number {
    const amp = size * (0.78 + 0.4 * this.random())
    const before = this.last?.amp
    if (before === undefined || Math.abs(amp - before) >= UNLIKE * before) return amp
    return before * (amp >= before ? 1.14 : 0.86)
  }

  private pickNod(variant: BeatVariant, chance: number): number {
    if (variant === 'nod') return 1
    return this.random() < chance ? 0.55 + 0.3 * this.random() : 0
  }

  private keep(stroke: BeatStroke): BeatStroke {
    this.strokes.push(stroke)
    this.made.push(stroke)
    if (this.made.length > MADE_KEPT) this.made.shift()
    this.last = stroke
    this.lastApex = stroke.apex
    this.planned?.(stroke)
    return stroke
  }

  private draw([least, most]: Range): number {
    return least + (most - least) * this.random()
  }
}

const VARIANT_NAMES = Object.keys(VARIANTS) as BeatVariant[]

/** Takes out in place what is over, without a new list. */
function drop<T>(list: T[], over: (item: T) => boolean): void {
  let kept = 0
  for (const item of list) if (!over(item)) list[kept++] = item
  list.length = kept
}
