import type { Finger, ShapeName } from '../../hands/fingers/hand-shapes'
import type { Side, Sides } from '../../skeleton/sides'
import type { BeatStroke } from './beat-strokes'

/** The shape that one hand is heading for. Seconds. */
export interface ShapeHeading {
  readonly shape: ShapeName
  readonly since: number
  readonly until: number
  /** Up to when the strokes were looked at for this hand. */
  checked: number
}

/** What she is saying, as her hands take it. */
export interface SpokenClause {
  /** Its meaning gesture. */
  readonly gesture: string
  readonly question: boolean
}

/** The shapes that her leading hand picks from, by what the clause means. */
const POOLS: ReadonlyMap<string, readonly ShapeName[]> = new Map<string, readonly ShapeName[]>([
  ['open', ['openRelaxed', 'holdIdea', 'palmUp', 'relaxed']],
  ['none', ['openRelaxed', 'holdIdea', 'relaxed', 'palmUp']],
  ['question', ['palmUp', 'openRelaxed', 'holdIdea']],
  ['point', ['softPoint', 'holdIdea', 'openRelaxed']],
  ['pinch', ['pinch', 'holdIdea', 'openRelaxed']],
  ['firm', ['looseFist', 'holdIdea', 'openRelaxed']],
  ['shrug', ['palmUp', 'openRelaxed']],
  ['chest', ['handOnChest', 'relaxed', 'openRelaxed']],
  ['count', ['holdIdea', 'openRelaxed', 'relaxed']],
])
/** What her other hand picks from, with the first shape of the leading one's. */
const CALM: readonly ShapeName[] = ['relaxed', 'holdIdea', 'openRelaxed']

/** Her leading hand's shape on a strongly stressed word. */
const EMPHASIS: ReadonlyMap<string, ShapeName> = new Map([
  ['firm', 'looseFist'],
  ['point', 'softPoint'],
])
const STRONG = 0.78

/** Seconds. */
const HOLD = Object.freeze({
  /** The least and the spread of a hold. */
  lead: [0.9, 0.5],
  other: [1.05, 0.35],
  /** Before this, no stroke changes a shape. */
  least: 0.4,
} as const)
/** How often the other hand takes up a stroke, and how often it takes over the leading hand's shape. */
const FOLLOWS = Object.freeze({ stroke: 0.5, shape: 0.3 })
const STROKES_KEPT = 64

type Moment = Pick<BeatStroke, 'side' | 'strength'> & { readonly t: number }

/**
 * Leads each hand from shape to shape while she speaks: on stressed words, and never the same one for
 * long. Her hands rarely show the same. Times are seconds of one clock.
 */
export class ShapeScheduler {
  private readonly headings: Sides<ShapeHeading | null> = { l: null, r: null }
  private readonly strokes: Moment[] = []
  private readonly random: () => number
  private readonly dominant: Side

  constructor({ random, dominant = 'r' }: { random: () => number; dominant?: Side }) {
    this.random = random
    this.dominant = dominant
  }

  /** Keeps the apex of a stroke: a hand may change its shape there. */
  stroke({ apex, strength, side }: Pick<BeatStroke, 'apex' | 'strength' | 'side'>): void {
    const after = this.strokes.findLastIndex(({ t }) => t <= apex)
    this.strokes.splice(after + 1, 0, { t: apex, strength, side })
    if (this.strokes.length > STROKES_KEPT) this.strokes.shift()
  }

  /** Where each hand is heading at `t`; null for both while she is silent. Good until the next sample. */
  sample(
    t: number,
    { speaking = true, clause = null }: { speaking?: boolean; clause?: SpokenClause | null } = {},
  ): Readonly<Sides<ShapeHeading | null>> {
    const { headings } = this
    if (!speaking) {
      headings.l = null
      headings.r = null
      return headings
    }
    const named = clause?.question ? 'question' : clause?.gesture
    const key = named && POOLS.has(named) ? named : 'none'
    headings.l = this.next('l', t, key)
    headings.r = this.next('r', t, key)
    return headings
  }

  clear(): void {
    this.headings.l = null
    this.headings.r = null
    this.strokes.length = 0
  }

  private next(side: Side, t: number, key: string): ShapeHeading {
    const leads = side === this.dominant
    const heading = this.headings[side]
    if (!heading) return this.head(this.pick(this.pool(key, leads)), t, leads)

    const stroke = this.strokeFor(side, heading.checked, t)
    heading.checked = t
    const held = t - heading.since >= HOLD.least
    const taken = stroke && held && (leads || this.random() < FOLLOWS.stroke) ? stroke : null
    if (!taken && t < heading.until) return heading

    const pool = this.pool(key, leads)
    let shape =
      taken && taken.strength >= STRONG ? (EMPHASIS.get(key) ?? 'pinch') : this.pick(pool, heading.shape)
    if (shape === heading.shape) shape = this.pick(pool, heading.shape)
    const lead = leads ? null : this.headings[this.dominant]
    if (lead && this.random() < FOLLOWS.shape && lead.shape !== heading.shape) shape = lead.shape
    return this.head(shape, t, leads)
  }

  /** The first stroke since the last look that this hand may take up. One of the head alone is the leading hand's. */
  private strokeFor(hand: Side, from: number, to: number): Moment | undefined {
    for (const stroke of this.strokes) {
      if (stroke.t <= from) continue
      if (stroke.t > to) return undefined
      const { side } = stroke
      if (side === hand || side === 'both' || (side === 'none' && hand === this.dominant)) return stroke
    }
    return undefined
  }

  private pool(key: string, leads: boolean): readonly ShapeName[] {
    const pool = POOLS.get(key)!
    if (leads) return pool
    return CALM.includes(pool[0]) ? CALM : [...CALM, pool[0]]
  }

  private pick(pool: readonly ShapeName[], but?: ShapeName): ShapeName {
    const others = pool.filter((shape) => shape !== but)
    return others[Math.floor(this.random() * others.length)] ?? pool[0]
  }

  private head(shape: ShapeName, t: number, leads: boolean): ShapeHeading {
    const [least, spread] = leads ? HOLD.lead : HOLD.other
    return { shape, since: t, until: t + least + this.random() * spread, checked: t }
  }
}

/** How late each finger follows the hand's opening, seconds. */
const LAGS = Object.freeze({ index: 0, middle: 0.025, ring: 0.05, pinky: 0.075, thumb: 0.04 })
const FINGERS = Object.keys(LAGS) as (keyof typeof LAGS)[]
/** Degrees that a finger closes between strokes, and opens on one. */
const DRIFT = Object.freeze({ close: 3, open: 6.5 })

/**
 * A little curl that runs through her fingers with the strokes, degrees a finger; negative opens.
 * `open` tells how open the hand is at a time, 0 to 1. Written into `out`.
 */
export function fingerDrift(
  open: (t: number) => number,
  t: number,
  presence = 1,
  out: Partial<Record<Finger, number>> = {},
): Partial<Record<Finger, number>> {
  for (const finger of FINGERS) {
    const o = Math.min(1, Math.max(0, open(t - LAGS[finger])))
    const curl = presence * ((1 - o) * DRIFT.close - o * DRIFT.open)
    out[finger] = finger === 'thumb' ? curl / 2 : curl
  }
  return out
}
