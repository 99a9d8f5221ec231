import { colorName } from './colour-names'
import { type Candidate, type Change, colourShare, hasAsked, kindsWorn } from './compare-looks'
import { isBeachwear } from './judge-looks'
import { names } from './look-request'

/** A candidate that answers a change. */
export interface ScoredLook extends Candidate {
  /** Rounded, so that what is as good as equal keeps its order. */
  readonly score: number
  /** Lower answers more of what was named. */
  readonly tier: number
  /** Nothing moves the asked way: it is only the nearest. */
  readonly closest: boolean
}

/** The least gain that is seen as a change. */
const SEEN = 0.05
/** Beachwear comes after all other looks. */
const ASHORE = 3 // tiers

/** The candidates that answer a change. */
export function scoreAnswers(change: Change, candidates: readonly Candidate[]): readonly ScoredLook[] {
  const keeps = keeper(change, candidates)
  return candidates.filter(keeps).map((candidate) => ({
    ...candidate,
    score: rounded(scoreOf(change, candidate)),
    tier: tierOf(change, candidate),
    closest: false,
  }))
}

/** What comes nearest where no candidate moves the asked way. */
export function nearestAnswers(change: Change, candidates: readonly Candidate[]): readonly ScoredLook[] {
  if (!isByDegrees(change)) return []
  return candidates
    .filter((one) => one.gain > -SEEN && one.closeness < 1 && !isAshore(change, one))
    .map((candidate) => ({
      ...candidate,
      score: rounded(candidate.gain + keeping(candidate)),
      tier: change.named && !candidate.asked ? 2 : 0,
      closest: true,
    }))
}

/** Whether some look has the base's clothes with what was named on them. */
export const comesInTheSameClothes = (change: Change, candidates: readonly Candidate[]): boolean =>
  candidates.some(
    (candidate) => candidate.asked && isRecoloured(change, candidate) && isSameClothes(change, candidate),
  )

/**
 * Closeness doesn't tell all of it: some of the colours that she comes in have no figures, and teal and sky blue are of
 * one family.
 */
const isRecoloured = ({ base }: Change, { closeness, measured }: Candidate) =>
  closeness < 1 ||
  measured.pieces.length !== base.pieces.length ||
  measured.pieces.some(({ hex }, i) => colorName(hex) !== colorName(base.pieces[i]!.hex))

const isByDegrees = ({ direction }: Change) => direction !== 'another_colour' && direction !== 'swap_piece'
const isSameClothes = ({ base }: Change, { measured }: Candidate) => measured.key === base.key

/** Says which candidates answer at all. */
function keeper(change: Change, candidates: readonly Candidate[]): (candidate: Candidate) => boolean {
  const { request, named, base, direction } = change
  const kinds = request.wish.wanted.length
  if (direction === 'swap_piece') {
    return ({ measured, closeness }) => closeness < 1 && (kinds === 0 || kindsWorn(change, measured) > 0)
  }
  if (direction === 'lighter') return ({ gain }) => gain > SEEN
  if (direction !== 'another_colour') return (one) => one.gain > SEEN && !isAshore(change, one)
  if (named && candidates.some(({ asked }) => asked)) {
    const sameClothes = comesInTheSameClothes(change, candidates)
    // A coat over a blue top makes it no bluer.
    if (!sameClothes && kinds > 0 && hasAsked(change, base)) return () => false
    return (one) => one.asked && isRecoloured(change, one) && (!sameClothes || isSameClothes(change, one))
  }
  const hasGarments = (one: Candidate) =>
    kindsWorn(change, one.measured) === kinds && isRecoloured(change, one)
  if (kinds > 0 && candidates.some(hasGarments)) {
    // No coat comes on because her top isn't to be had in purple.
    const sameClothes = candidates.some((one) => hasGarments(one) && isSameClothes(change, one))
    return (one) => hasGarments(one) && (!sameClothes || isSameClothes(change, one))
  }
  return (one) =>
    isSameClothes(change, one) && [...one.measured.families].some((family) => !base.families.has(family))
}

function scoreOf(change: Change, candidate: Candidate): number {
  const { look, measured, closeness, gain } = candidate
  const { wish, wished } = change.request
  const families: ReadonlySet<string> = measured.families
  const some = wished.some((family) => families.has(family))
  switch (change.direction) {
    case 'another_colour': {
      // Where the shoes on her don't come in red she changes into others, and out of nothing else. The colour that
      // comes nearest has the lower tier.
      if (wish.wanted.length > 0) return closeness - look.tier
      const fresh = [...families].filter((family) => !(change.base.families as typeof families).has(family))
      const every = wished.every((family) => families.has(family)) ? 0.8 : -0.4
      const colour = wished.length > 0 ? every + 0.8 * colourShare(change, measured) : 0
      return look.harmony.score + 0.2 * fresh.length + colour + closeness
    }
    case 'swap_piece': {
      const worn = wish.wanted.length > 0 ? kindsWorn(change, measured) / wish.wanted.length : 0
      const near = some ? 0.3 : -0.3
      const colour = look.wishMet.colour ? 0.8 : near
      return 1.2 * worn + (wished.length > 0 ? colour : 0) + 1.1 * closeness + 0.3 * look.harmony.score
    }
    default:
      return Math.min(1.5, gain) + keeping(candidate) + (some ? 0.4 : 0)
  }
}

const keeping = ({ closeness, look }: Candidate) => 0.9 * closeness + 0.3 * look.harmony.score

function tierOf(change: Change, candidate: Candidate): number {
  const { asked, measured } = candidate
  const kinds = change.request.wish.wanted.length
  const ashore = isAshore(change, candidate) ? ASHORE : 0
  if (!change.named || asked) return ashore
  return ashore + (kinds > 0 && kindsWorn(change, measured) === kinds ? 1 : 2)
}

/** Less formal is no bikini, unless she was at the beach already or is to go there. */
function isAshore({ rules, base, request }: Change, { measured }: Candidate): boolean {
  const worn = ({ garments }: Candidate['measured']) => ({
    garments: rules.garments.filter(({ id }) => garments.has(id)),
  })
  return !names(request, 'beach') && isBeachwear(worn(measured)) && !isBeachwear(worn(base))
}

/** Scores are compared and kept to a thousandth. */
export const rounded = (value: number) => Math.round(value * 1000) / 1000
