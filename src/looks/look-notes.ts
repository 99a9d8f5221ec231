/*
 * Turns the outcome of composing looks into sentences for the user: what was asked for and can't
 * be had, and what is shown instead. lookNotes gathers them in a fixed order, hair first, and a
 * helper that returns a list leaves it empty when it has nothing to say, so the lists can simply
 * be spread together. Garment and colour notes are made as full sentences and then extended in
 * place of their final full stop, so that ending must stay.
 */
import { isHue } from './colour-names'
import { type Composing, type HairComposing, wantedHair } from './compose-looks'
import { shortLabel } from './describe-look'
import { garmentSets } from './garment-sets'
import { calledIn, type NamedKind, withoutArticle } from './garment-wishes'
import { isMain, WEIGHT } from './harmony'
import type { JudgedLook } from './judge-looks'
import type { LookRules } from './look-rules'
import { comesIn } from './worn-garments'

/** Below this many, looks differ mostly by colour. */
const FEW = 6
/**
 * A fit of exactly 0.4 still passes, and a single look that passes and is made for the occasion
 * keeps poorFit silent.
 */
const POOR_FIT = 0.4
/** Occasions that take clothes of their own. */
const SPECIAL = ['sport', 'sleep']
const LABELS = 3

export const NO_RULES = 'This character has no look rules yet, so only her built-in looks are available.'

/** What the user should know about a batch of looks. */
export function lookNotes(composing: Composing, looks: readonly JudgedLook[]): readonly string[] {
  // With no garment sets there is nothing to combine, so notes on combinations, colours and fit
  // would mislead; one plain sentence takes their place.
  if (garmentSets(composing.rules).length === 0)
    return [...hairNotes(composing), nothingToChange(composing.rules)]
  return [
    ...hairNotes(composing),
    ...fewCombinations(composing, looks),
    ...missingGarments(composing),
    ...missingColours(composing, looks),
    ...poorFit(composing, looks),
  ]
}

/**
 * Callers pick by position: subject, possessive, object, then the possessive that opens a
 * sentence. Anything but 'he' gets the feminine words.
 */
const pronounsOf = ({ pronouns }: LookRules) =>
  pronouns === 'he' ? (['he', 'his', 'him', 'His'] as const) : (['she', 'her', 'her', 'Her'] as const)

/** Why her hair stays as it is; empty where it changes. */
export function hairNotes(composing: HairComposing): string[] {
  const { rules, request } = composing
  if (!request.hair) return []
  // Comes before the colour check, so that a character without hair slots isn't told that only
  // this one colour is lacking.
  if (!rules.hair.length) return [`${rules.name}'s hair colour cannot be changed.`]
  if (wantedHair(composing).length > 0) return []
  const [, his] = pronounsOf(rules)
  return [`That hair colour is not in ${his} hair set, so ${his} hair stays as it is.`]
}

function nothingToChange(rules: LookRules): string {
  const [, , him, His] = pronounsOf(rules)
  return `${rules.name} has no clothes, colours, hair or makeup that can change, so there are no new looks for ${him}. ${His} built-in look is below.`
}

function fewCombinations({ rules }: Composing, looks: readonly JudgedLook[]): string[] {
  // Counts distinct combinations, not looks: twenty looks over five combinations bring the note,
  // over six they don't.
  const count = new Set(looks.map(({ combination }) => combination)).size
  if (count >= FEW) return []
  const [, his] = pronounsOf(rules)
  return [
    `${rules.name}'s wardrobe has ${count} ways to combine ${his} clothes, so new looks vary mostly by colour.`,
  ]
}

function missingGarments({ rules, request }: Composing): string[] {
  const [he] = pronounsOf(rules)
  // The closing full stop of hasNone gives way to the rest of the sentence.
  return request.wish.missing.map((kind) =>
    hasNone(rules, calledIn(request.words, kind)).replace(
      /\.$/,
      `, so these are the closest looks ${he} has.`,
    ),
  )
}

function missingColours(composing: Composing, looks: readonly JudgedLook[]): string[] {
  const { wish, wished } = composing.request
  // One look has to meet garment and colour together; a look with the right colour and another
  // with the right garment don't add up.
  const met = looks.some(({ wishMet }) => wishMet.garment && wishMet.colour)
  if (!wished.length || !looks.length || met) return []
  const [he] = pronounsOf(composing.rules)
  return colourNotes(composing, wish.wanted).map(
    (note) => `${note.slice(0, -1)}, so these are the nearest colours ${he} has.`,
  )
}

/** Which of these kinds come in no colour, print or cloth that was asked for on them. */
export function colourNotes(composing: HairComposing, named: readonly NamedKind[]): string[] {
  const { catalogue, rules, request } = composing
  const { wished, wish, paired } = request
  const isAnywhere = (family: string) =>
    rules.garments.some((garment) => isMain(garment) && comesIn(catalogue, garment, [family]))
  // No garment was named, so the whole wardrobe is searched, and one wished colour on one main
  // garment is enough to say nothing.
  if (wish.wanted.length + wish.missing.length === 0)
    return wished.some(isAnywhere) ? [] : [`${rules.name} has nothing ${wished.join(' or ')} to wear.`]
  // With pairs, a kind answers only for its own colours: for red on the dress and black on the
  // shoes, the dress isn't tested for black. A kind outside the pairs lacks nothing. Without
  // pairs, a kind is held to all the wished colours.
  const lacks = ({ ids }: NamedKind, family: string) =>
    (paired.get(ids[0]!) ?? (paired.size > 0 ? [] : wished)).includes(family) &&
    !rules.garments.some((garment) => ids.includes(garment.id) && comesIn(catalogue, garment, [family]))
  const kinds = named.filter((kind) => wished.some((family) => lacks(kind, family)))
  // She has each of them, but they don't go together.
  if (kinds.length === 0) return []
  const families = wished.filter((family) => kinds.some((kind) => lacks(kind, family)))
  // Without a hue among them the words go in front of the garment, one sentence for each kind; a
  // single hue leads to the joint sentence below.
  if (!families.some(isHue))
    return kinds.map((kind) => hasNone(rules, `${families.join(' ')} ${calledIn(request.words, kind)}`))
  const said = kinds.map(({ say }) => withoutArticle(say))
  // A phrase that withoutArticle leaves unchanged is taken as plural: "sandals" gives "don't",
  // while "a dress" becomes "dress" and gives "doesn't".
  const many = said.length > 1 || kinds.some(({ say }, i) => say === said[i])
  const [he, his] = pronounsOf(rules)
  const colours = families.join(' or ')
  const others = listed(othersIn(composing, families))
  return [
    [
      `${rules.name}'s ${said.join(' and ')} ${many ? "don't" : "doesn't"} come in ${colours}`,
      others && `; in ${colours} ${he} has ${his} ${others}`,
      '.',
    ].join(''),
  ]
}

/** Her other large garments that come in the colours asked for. */
function othersIn(
  { catalogue, rules, request }: HairComposing,
  families: readonly string[],
): readonly string[] {
  const wanted = request.wish.wanted.flatMap(({ ids }) => ids)
  // A part without a weight counts as 0 and drops out, as does what was asked for, since the
  // sentence has just said that it lacks the colour.
  return rules.garments
    .filter(({ id, base, part }) => !base && !wanted.includes(id) && (WEIGHT[part] ?? 0) >= 2)
    .filter((garment) => comesIn(catalogue, garment, families))
    .slice(0, LABELS)
    .map((garment) => shortLabel(garment).toLowerCase())
}

/**
 * Three words give "a, b and c", one stands alone, and none gives an empty string, on which
 * colourNotes drops its second clause.
 */
const listed = (words: readonly string[]) =>
  words.length > 1 ? `${words.slice(0, -1).join(', ')} and ${words.at(-1)}` : (words[0] ?? '')

/**
 * A good fit alone isn't enough for sport or sleep: the main garments need the tag too, so a look
 * with fit 0.9 and jeans not tagged for sleep fails there. Sport is excused when request.made has
 * entries.
 */
function poorFit({ rules, request }: Composing, looks: readonly JudgedLook[]): string[] {
  // She can run and sleep in jeans, but they aren't made for it. She has other cloth to run in.
  const isMadeFor = ({ garments }: JudgedLook) =>
    SPECIAL.every(
      (tag) =>
        !request.tags.has(tag) ||
        (tag === 'sport' && request.made.length > 0) ||
        garments.every((garment) => !isMain(garment) || garment.tags.includes(tag)),
    )
  const suits = (look: JudgedLook) => look.fit >= POOR_FIT && isMadeFor(look)
  // A missing garment keeps this silent as well, because missingGarments already says that these
  // are the closest looks.
  if (request.tags.size === 0 || request.wish.missing.length > 0 || looks.length === 0 || looks.some(suits))
    return []
  const [he] = pronounsOf(rules)
  return [
    `Nothing in ${rules.name}'s wardrobe is really made for that, so these are the closest looks ${he} has.`,
  ]
}

export const hasNone = ({ name, pronouns }: LookRules, thing: string): string =>
  `${name} has no ${thing} in ${pronouns === 'he' ? 'his' : 'her'} wardrobe.`
