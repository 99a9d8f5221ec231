import { printBonus } from './colorings'
import { gapTo, hasColour } from './colour-names'
import type { ComposedLook } from './compose-looks'
import { type ColourPiece, isMain, weightOf } from './harmony'
import { FARTHEST } from './lab'
import type { WishMet } from './look-record'
import { type LookRequest, names } from './look-request'
import type { Garment, LookRules } from './look-rules'
import { shareIn } from './occasion-colours'
import { hasAll } from './paired-colours'
import { MOURNING } from './prompt-tags'
import type { Random } from './seeded'

/** A composed look as it answers a request. */
export interface JudgedLook extends ComposedLook {
  readonly wishMet: WishMet
  /** How well it suits what was asked. */
  readonly fit: number
  readonly score: number
  readonly tier: number
}

/** A colour this much farther off than the nearest she has still counts as near. */
const NEARLY = 12
/** Occasions to be covered for. */
const COLD = ['winter', 'cozy', 'rain']
/** How much warmer than her lightest look is too warm for summer, and the reverse for winter. */
const OFF_SEASON = 1
/** How much the colours count beside the clothes when looks are compared for an occasion, and how much worse is worse. */
const COLOURS_COUNT = 0.4
const CLEARLY = 0.06
/** How much a look gains by having all of itself in the colours named, or in those that suit the occasion. */
const NAMED = 0.5
const FITTING = 0.2
/** How much it counts that all of a look is what she has for the occasion. */
const MADE = 0.6
/** From where on a look is dressed up. At work trousers are, under a coat and with heels. */
const SMART = 1.6
const SMART_AT_WORK = 1.5
/** How much a coat takes from a look for indoors. */
const COAT = 0.2
/** How much worse a tier gets by garments that were named and aren't worn: more than by all else. */
const GARMENTS = 16

/** Judges looks against a request, and against each other. */
export function judgeLooks(
  rules: LookRules,
  request: LookRequest,
  looks: readonly ComposedLook[],
  random: Random,
): readonly JudgedLook[] {
  const tierOf = tiers(rules, request, looks)
  return looks.map((look) => {
    const { met, bonus } = wishMarks(request, look)
    const occasion = occasionFit(request, look)
    const print = request.prints ? printBonus(look.pieces) : 0
    const isNamed = request.wished.length > 0 || MOURNING.test(request.words)
    const colours = (isNamed ? NAMED : FITTING) * shareIn(look.pieces, request.fitting)
    const score = request.empty
      ? look.harmony.score + 0.12 * random()
      : 0.45 * look.harmony.score +
        asked(request, look, occasion) +
        bonus +
        print +
        colours +
        MADE * madeShare(request, look)
    return {
      ...look,
      wishMet: met,
      fit: occasion + 0.5 * look.colorMatch + madeShare(request, look),
      score,
      tier: tierOf(look),
    }
  })
}

/** How many of the garments named a look goes without: 0 for none, 1 for some, 2 for all of them. */
export const lacksGarments = ({ tier }: Pick<JudgedLook, 'tier'>): number => Math.floor(tier / GARMENTS)

/** Whether a look wears any of these garments. */
const wearsAny = ({ garments }: Pick<ComposedLook, 'garments'>, ids: readonly string[]): boolean =>
  garments.some(({ id }) => ids.includes(id))

function wishMarks(request: LookRequest, look: ComposedLook): { met: WishMet; bonus: number } {
  const { wished } = request
  const { wanted } = request.wish
  if (wanted.length === 0) return { met: { garment: null, colour: null }, bonus: 0 }
  const hits = wanted.filter(({ ids }) => wearsAny(look, ids))
  const ids = wanted.flatMap((kind) => kind.ids)
  const pieces = look.pieces.filter(({ garment }) => ids.includes(garment))
  const colour = wished.length > 0 && hits.length > 0 ? hasAll(pieces, request) : null
  const colourBonus = colour ? 0.6 * shareOf(pieces, request) : -0.2
  return {
    met: { garment: hits.length === wanted.length, colour },
    bonus:
      (0.9 * hits.length) / wanted.length -
      (hits.length === 0 ? 0.5 : 0) -
      (isHidden(look, ids) ? 0.3 : 0) +
      (colour === null ? 0 : colourBonus),
  }
}

/** A coat that nobody asked for hides what was asked for. */
const isHidden = ({ garments }: ComposedLook, asked: readonly string[]) =>
  garments.some(({ id, part }) => part === 'outer' && !asked.includes(id))

/** How much of some pieces has the colour asked for: in "a black dress and heels" the dress counts most. */
function shareOf(pieces: readonly ColourPiece[], { wished, paired }: LookRequest): number {
  const weigh = (some: readonly ColourPiece[]) => some.reduce((sum, { part }) => sum + weightOf(part), 0)
  const right = pieces.filter((piece) =>
    (paired.get(piece.garment) ?? wished).some((family) => hasColour(piece, family)),
  )
  return weigh(right) / weigh(pieces)
}

/** How well a look suits the occasions named. */
function occasionFit(request: LookRequest, look: ComposedLook): number {
  const { tags } = request
  const worn = look.garments.filter(({ base }) => !base)
  const total = worn.reduce((sum, { part }) => sum + weightOf(part), 0)
  let fit = 0
  for (const tag of tags) {
    const suited = worn.filter((garment) => garment.tags.includes(tag))
    if (total > 0) fit += suited.reduce((sum, { part }) => sum + weightOf(part), 0) / total
    else if (look.tags.includes(tag)) fit += 1
  }
  return fit / (tags.size || 1) + season(request, look) + dressiness(request, look)
}

/** How much of a look is what she has for the occasion, 0 to 1: with other shoes it is soon no longer that. */
function madeShare({ made }: LookRequest, { pieces, chosen }: ComposedLook): number {
  if (made.length === 0) return 0
  const weigh = (some: readonly ColourPiece[]) => some.reduce((sum, { part }) => sum + weightOf(part), 0)
  return (weigh(pieces.filter(({ slot }) => made.includes(chosen.get(slot)?.id ?? ''))) / weigh(pieces)) ** 2
}

function season(request: LookRequest, { warmth }: ComposedLook): number {
  let fit = 0
  if (names(request, ...COLD)) fit += 0.6 * Math.min(1, warmth / 7) - (warmth <= 2 ? 0.4 : 0)
  if (names(request, 'beach', 'summer')) {
    if (warmth <= 1.5) fit += 0.6
    else if (warmth > 3) fit -= 0.4
  }
  return fit
}

function dressiness(request: LookRequest, { formality, tags }: ComposedLook): number {
  let fit = 0
  if (names(request, 'elegant', 'evening')) fit += formality >= SMART ? 0.4 : -0.2
  else if (names(request, 'work')) fit += formality >= SMART_AT_WORK ? 0.4 : -0.2
  if (names(request, 'sport')) fit += tags.includes('sport') ? 0.6 : -0.4
  return fit
}

/** What the occasions and the colours named add to a score: each counts less beside the other. */
function asked({ tags, colors, wanted }: LookRequest, { colorMatch }: ComposedLook, fit: number): number {
  const occasion = tags.size > 0 ? Math.min(1.2, Math.max(-0.3, fit)) : 0
  const colour = wanted.length > 0 ? colorMatch : 0
  return occasion * (colors.length > 0 ? 0.3 : 0.55) + colour * (tags.size > 0 ? 0.3 : 0.55)
}

/**
 * Sorts looks into tiers: a lower one answers more of what was named, and no ranking puts a look before one of a
 * better tier. Garments count most, then their colours, then the season and whether a coat hides them.
 */
function tiers(
  rules: LookRules,
  request: LookRequest,
  looks: readonly ComposedLook[],
): (look: ComposedLook) => number {
  const { wish, wished } = request
  const near = wish.missing.flatMap(({ ids }) => ids)
  const named = [...wish.wanted.flatMap(({ ids }) => ids), ...near]
  const answers = looks.map((look) => answering(rules, look, named))
  const gaps = answers.map(({ pieces }) => gapOf(pieces, request))
  const asked = gaps.filter((_, i) => answers[i]!.asked)
  const nearest = Math.min(...(asked.length > 0 ? asked : gaps))
  // For "a beach dress" a dress is compared with other dresses: beside a bikini it is as unsuited as a coat.
  const dressed = looks.filter((look) => wish.wanted.every(({ ids }) => wearsAny(look, ids)))
  const rivals = dressed.length > 0 ? dressed : looks
  const offSeason = outOfSeason(request, rivals)
  const misplaced = outOfPlace(request, rivals)
  const wanted = wish.wanted.flatMap(({ ids }) => ids)
  const cold = names(request, ...COLD)
  const isPlain = wanted.length + request.tags.size === 0
  const covered = (look: ComposedLook) =>
    !cold && (isPlain || wearsAny(look, wanted)) && isHidden(look, wanted)

  // "Pastel colours", of no one piece.
  const best = Math.max(...looks.map(({ colorMatch }) => colorMatch))
  const offShade = ({ colorMatch }: ComposedLook) =>
    request.wanted.length > 0 && wished.length === 0 && colorMatch < best - CLEARLY

  const colourTier = (look: ComposedLook): number => {
    const { pieces, main } = answering(rules, look, named)
    if (hasAll(pieces, request)) return 0
    if (gapOf(pieces, request) <= nearest + NEARLY) return 1
    return named.length > 0 && hasAll(main, request) ? 2 : 3
  }
  return (look) => {
    const worn = wish.wanted.filter(({ ids }) => wearsAny(look, ids)).length
    const unworn = worn > 0 ? 1 : 2
    return (
      GARMENTS * (worn === wish.wanted.length ? 0 : unworn) +
      8 * (near.length > 0 && !wearsAny(look, near) ? 1 : 0) +
      2 * (wished.length > 0 ? colourTier(look) : 0) +
      (offSeason(look) || misplaced(look) || covered(look) || offShade(look) ? 1 : 0)
    )
  }
}

/** The pieces that should have the colour asked for: those of the garments named, else the large ones. */
function answering(rules: LookRules, { pieces }: ComposedLook, named: readonly string[]) {
  const own = pieces.filter((piece) => isOwnColour(rules.garments, piece))
  const main = own.filter(isMain)
  const asked = own.filter(({ garment }) => named.includes(garment))
  return { main, asked: asked.length > 0, pieces: asked.length > 0 ? asked : main }
}

/** Whether a piece is its garment's own colour rather than that of something shown with it. */
export function isOwnColour(garments: readonly Garment[], { garment: id, slot }: ColourPiece): boolean {
  const garment = garments.find((one) => one.id === id)
  return garment !== undefined && (garment.colors.length === 0 || garment.colors[0] === slot)
}

const gapOf = (pieces: readonly ColourPiece[], { wished, paired }: LookRequest) =>
  Math.min(
    FARTHEST,
    ...pieces.flatMap(({ hex, garment }) =>
      (paired.get(garment) ?? wished).map((family) => gapTo(hex, family)),
    ),
  )

/** Looks that suit the occasion clearly worse than others: heels for a run, however well they are ranked. */
function outOfPlace(request: LookRequest, looks: readonly ComposedLook[]): (look: ComposedLook) => boolean {
  if (request.tags.size === 0) return () => false
  const isIndoors = !names(request, ...COLD, 'autumn', 'edgy')
  const suits = (look: ComposedLook) =>
    occasionFit(request, look) +
    COLOURS_COUNT * shareIn(look.pieces, request.fitting) +
    MADE * madeShare(request, look) -
    (isIndoors && isHidden(look, []) ? COAT : 0)
  const best = Math.max(...looks.filter((look) => !isAshore(request, look)).map(suits))
  return (look) => suits(look) < best - CLEARLY
}

function outOfSeason(request: LookRequest, looks: readonly ComposedLook[]): (look: ComposedLook) => boolean {
  const [hot, cold] = [names(request, 'summer', 'beach'), names(request, ...COLD)]
  const ashore = (look: ComposedLook) => isAshore(request, look)
  const warmths = looks.filter((look) => !ashore(look)).map(({ warmth }) => warmth)
  if (hot && !cold) return (look) => look.warmth >= Math.min(...warmths) + OFF_SEASON || ashore(look)
  if (cold && !hot) return (look) => look.warmth <= Math.max(...warmths) - OFF_SEASON || ashore(look)
  return ashore
}

/** What is made for the water stays there, however well its colours go together. */
const isAshore = (request: LookRequest, look: ComposedLook) => !names(request, 'beach') && isBeachwear(look)

/** Whether something among these garments is made for the water. */
export const isBeachwear = ({ garments }: Pick<ComposedLook, 'garments'>): boolean =>
  garments.some(({ formality }) => formality === 0)
