import { decay } from '../../skeleton/talk-smooth'

/** A stroke of the clip that is to land on a stressed syllable, and the rate that brings it there. */
export interface WarpPlan {
  /** Clip seconds a second. */
  readonly rate: number
  /** The stroke, clip seconds. */
  readonly peak?: number
  /** The syllable, seconds of the caller's clock. */
  readonly stress?: number
}

const WARP = Object.freeze({
  /** Clip seconds a second: a clip outside this no longer looks like her. */
  min: 0.8,
  max: 1.2,
  /** How long before its syllable a stroke lands, seconds. */
  lead: 0.04,
  /** Only syllables this far ahead can still be met, seconds. */
  ahead: 0.12,
  /** No one knows what she says further ahead than this, seconds. */
  horizon: 4,
  /** How quickly the rate itself changes, a second. */
  omega: 12,
})

/** The best chain of strokes that ends on one pair of stroke and syllable. */
interface Chain {
  readonly links: number
  readonly cost: number
  readonly first: WarpPlan
}

/**
 * How fast a clip at `clip` seconds should run so that as many of its strokes as possible land on
 * stressed syllables, in order, with the least change of speed. `now` and `stresses` are on one clock.
 */
export function planRate(
  clip: number,
  strokes: readonly number[],
  now: number,
  stresses: readonly number[],
): WarpPlan {
  const { min, max, lead, ahead, horizon } = WARP
  const S = stresses.filter((t) => t > now + ahead && t < now + horizon).sort((a, b) => a - b)
  const P = strokes.filter((t) => t > clip + 0.02 && t < clip + horizon * max).sort((a, b) => a - b)
  const chains: (Chain | null)[][] = []
  let best: Chain | null = null
  const link = (before: Chain | null, rate: number, first: WarpPlan): Chain | null => {
    if (rate < min || rate > max) return null
    return { links: (before?.links ?? 0) + 1, cost: (before?.cost ?? 0) + Math.abs(Math.log(rate)), first }
  }
  S.forEach((stress, i) => {
    chains.push([])
    P.forEach((peak, j) => {
      const rate = (peak - clip) / Math.max(0.001, stress - lead - now)
      let here = link(null, rate, { rate, peak, stress })
      for (let a = 0; a < i; a++) {
        for (let b = 0; b < j; b++) {
          const before = chains[a][b]
          if (before) here = better(here, link(before, (peak - P[b]) / (stress - S[a]), before.first))
        }
      }
      chains[i].push(here)
      best = better(best, here)
    })
  })
  return (best as Chain | null)?.first ?? { rate: 1 }
}

/** The longer chain, else the one that changes her speed less; `a` when they are equal. */
function better(a: Chain | null, b: Chain | null): Chain | null {
  if (!a || !b) return a ?? b
  return b.links > a.links || (b.links === a.links && b.cost < a.cost) ? b : a
}

/** Runs a clip a little faster or slower, so that its strokes meet her stressed syllables. */
export class WarpPlayer {
  rate = 1
  private v = 0
  private pair: { readonly peak: number; readonly stress: number } | null = null

  /** The rate for this frame. `clip` and `strokes` are clip seconds, `now` and `stresses` the caller's clock. */
  step(
    clip: number,
    strokes: readonly number[],
    now: number,
    stresses: readonly number[],
    dt: number,
  ): number {
    const wanted = clampRate(this.aim(clip, strokes, now, stresses))
    const [x, v] = decay(this.rate - wanted, this.v, Math.min(0.1, Math.max(0, dt)), WARP.omega)
    this.rate = clampRate(wanted + x)
    this.v = v
    return this.rate
  }

  /** Another phrase has other strokes. */
  dropPair(): void {
    this.pair = null
  }

  reset(): void {
    this.rate = 1
    this.v = 0
    this.pair = null
  }

  private aim(clip: number, strokes: readonly number[], now: number, stresses: readonly number[]): number {
    if (this.pair && (now > this.pair.stress - 0.02 || clip >= this.pair.peak)) this.pair = null
    if (this.pair) {
      return (this.pair.peak - clip) / Math.max(0.05, this.pair.stress - WARP.lead - now)
    }
    const { rate, peak, stress } = planRate(clip, strokes, now, stresses)
    if (peak === undefined || stress === undefined) return 1
    this.pair = { peak, stress }
    return rate
  }
}

const clampRate = (rate: number) => Math.min(WARP.max, Math.max(WARP.min, rate))
