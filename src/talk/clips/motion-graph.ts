import { type ClauseKind, clipFit, type Tone } from '../talk-motions'
import { type ArmMoment, type ClipSegment, SEGMENT } from './clip-phrases'

/** How lively her hands are in a clause of each kind, 0 to 1. */
const ENERGY: Readonly<Record<ClauseKind, number>> = Object.freeze({
  calm: 0.35,
  explaining: 0.5,
  listing: 0.5,
  thinking: 0.25,
  agreeing: 0.35,
  pleading: 0.5,
  offering: 0.45,
  emphasising: 0.7,
  excited: 0.85,
  angry: 0.8,
  unsure: 0.4,
})

/** What weighs in the choice of the next phrase, in the points of `clipFit`. */
export const VARIETY = Object.freeze({
  /** The clip that plays already, other than by running on. */
  sameClip: 1.4,
  /** Running on into the clip's next phrase. */
  continue: 0.35,
  /** A phrase, or a clip, chosen just before; each older choice costs `decay` of it. */
  recentPhrase: 5,
  recentClip: 0.8,
  decay: 0.85,
  /** How many choices count as recent. */
  memory: 12,
  /** How well it takes up where her arms are. */
  match: 2,
  jitter: 1.5,
})

/** The phrases that she can talk with where she stands. */
export function motionGraph(
  segmentsOf: (clip: string) => readonly ClipSegment[] | null,
  enabled: readonly string[],
): ClipSegment[] {
  return enabled.flatMap((id) => segmentsOf(id) ?? []).filter(({ travels }) => !travels)
}

/** How badly one pose of her arms goes on as another; 0 for the same, 1 when one is unknown. */
export function matchCost(
  a: ArmMoment | null | undefined,
  b: ArmMoment | null | undefined,
  speedWeight = 0.1,
): number {
  if (!a || !b) return 1
  let cost = 0
  for (let k = 0; k < 12; k++) cost += (a.P[k] - b.P[k]) ** 2 + speedWeight * (a.V[k] - b.V[k]) ** 2
  return cost
}

/** The crossfade for such a cost, seconds: the worse the match, the longer. */
export function joinBlend(cost: number): number {
  const { blendMin, blendMax } = SEGMENT
  return blendMin + (blendMax - blendMin) * Math.min(1, Math.sqrt(Math.max(0, cost)))
}

export interface PhraseWish {
  readonly current?: ClipSegment | null
  /** Where her arms are. Default: where the current phrase ends. */
  readonly from?: ArmMoment | null
  readonly kind?: ClauseKind
  readonly tone?: Tone
  /** Keys of the phrases played, oldest first. */
  readonly recent?: readonly string[]
  readonly random: () => number
  /** Run on in the same clip if that is possible at all. */
  readonly mustContinue?: boolean
}

/** The phrase to play next: one that suits what she says, takes up her motion, and wasn't seen lately. */
export function chooseSegment(phrases: readonly ClipSegment[], wish: PhraseWish): ClipSegment | null {
  const { current = null, mustContinue = false } = wish
  const next = phrases.find(({ key }) => key === current?.next)
  if (mustContinue && next) return next
  return best(phrases, wish, null) ?? best(phrases, wish, 0) ?? next ?? (phrases.length ? current : null)
}

/** `unfit` stands in for the fit of a clip that would say something else; null leaves it out. */
function best(
  phrases: readonly ClipSegment[],
  { current = null, from, kind = 'explaining', tone = 'calm', recent = [], random }: PhraseWish,
  unfit: number | null,
): ClipSegment | null {
  const pose = from ?? current?.end
  const ages = agesOf(recent)
  let winner: ClipSegment | null = null
  let highest = Number.NEGATIVE_INFINITY
  for (const phrase of phrases) {
    if (phrase.key === current?.key) continue
    const fit = clipFit(phrase.clip, kind, tone) ?? unfit
    if (fit === null) continue
    const runsOn = phrase.key === current?.next
    const liveliness = phrase.energy / (phrase.energy + 1)
    let score = fit - 2 * Math.abs(liveliness - 0.5 * ENERGY[kind])
    if (!runsOn) score -= VARIETY.match * Math.min(2, matchCost(pose, phrase.start))
    if (phrase.clip === current?.clip) score -= runsOn ? VARIETY.continue : VARIETY.sameClip
    score -= cost(VARIETY.recentPhrase, ages.get(phrase.key))
    if (!runsOn) score -= cost(VARIETY.recentClip, ages.get(phrase.clip))
    score += random() * VARIETY.jitter
    if (score <= highest) continue
    winner = phrase
    highest = score
  }
  return winner
}

const cost = (newest: number, age: number | undefined) =>
  age === undefined ? 0 : newest * VARIETY.decay ** (age - 1)

/** How long ago each phrase and each clip was chosen last: 1 is the newest choice. */
function agesOf(recent: readonly string[]): Map<string, number> {
  const ages = new Map<string, number>()
  recent.slice(-VARIETY.memory).forEach((key, i, kept) => {
    ages.set(key, kept.length - i)
    ages.set(key.slice(0, key.lastIndexOf('#')), kept.length - i)
  })
  return ages
}
