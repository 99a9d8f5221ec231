import { type Composing, type HairComposing, wantedHair } from './compose-looks'
import { shortLabel } from './describe-look'
import { garmentSets } from './garment-sets'
import { type NamedKind, withoutArticle } from './garment-wishes'
import { isMain, WEIGHT } from './harmony'
import type { JudgedLook } from './judge-looks'
import { names } from './look-request'
import type { LookRules } from './look-rules'
import { comesIn } from './worn-garments'

/** Below this many, looks differ mostly by colour. */
const FEW = 6
const POOR_FIT = 0.4
const LABELS = 3

export const NO_RULES = 'This character has no look rules yet, so only her built-in looks are available.'

/** What the user should know about a batch of looks. */
export function lookNotes(composing: Composing, looks: readonly JudgedLook[]): readonly string[] {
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

const pronounsOf = ({ pronouns }: LookRules) =>
  pronouns === 'he' ? (['he', 'his', 'him', 'His'] as const) : (['she', 'her', 'her', 'Her'] as const)

/** Why her hair stays as it is; empty where it changes. */
export function hairNotes(composing: HairComposing): string[] {
  const { rules, request } = composing
  if (!request.hair) return []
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
  const count = new Set(looks.map(({ combination }) => combination)).size
  if (count >= FEW) return []
  const [, his] = pronounsOf(rules)
  return [
    `${rules.name}'s wardrobe has ${count} ways to combine ${his} clothes, so new looks vary mostly by colour.`,
  ]
}

function missingGarments({ rules, request }: Composing): string[] {
  const [he, his] = pronounsOf(rules)
  return request.wish.missing.map(
    ({ say }) =>
      `${rules.name} has no ${withoutArticle(say)} in ${his} wardrobe, so these are the closest looks ${he} has.`,
  )
}

function missingColours(composing: Composing, looks: readonly JudgedLook[]): string[] {
  const { catalogue, rules, request } = composing
  const { wish, wished, paired } = request
  const met = looks.some(({ wishMet }) => wishMet.garment && wishMet.colour)
  if (!wish.wanted.length || !wished.length || !looks.length || met) return []
  const [he, his] = pronounsOf(rules)
  const lacks = ({ ids }: NamedKind, family: string) =>
    (paired.get(ids[0]!) ?? wished).includes(family) &&
    !rules.garments.some((garment) => ids.includes(garment.id) && comesIn(catalogue, garment, [family]))
  const kinds = wish.wanted.filter((kind) => wished.some((family) => lacks(kind, family)))
  // She has each of them, but they don't go together.
  if (kinds.length === 0) return []
  const said = kinds.map(({ say }) => withoutArticle(say))
  const many = said.length > 1 || kinds.some(({ say }, i) => say === said[i])
  const families = wished.filter((family) => kinds.some((kind) => lacks(kind, family)))
  const colours = families.join(' or ')
  const others = listed(othersIn(composing, families))
  return [
    [
      `${rules.name}'s ${said.join(' and ')} ${many ? "don't" : "doesn't"} come in ${colours}`,
      others && `; in ${colours} ${he} has ${his} ${others}`,
      `, so these are the nearest colours ${he} has.`,
    ].join(''),
  ]
}

/** Her other large garments that come in the colours asked for. */
function othersIn({ catalogue, rules, request }: Composing, families: readonly string[]): readonly string[] {
  const wanted = request.wish.wanted.flatMap(({ ids }) => ids)
  return rules.garments
    .filter(({ id, base, part }) => !base && !wanted.includes(id) && (WEIGHT[part] ?? 0) >= 2)
    .filter((garment) => comesIn(catalogue, garment, families))
    .slice(0, LABELS)
    .map((garment) => shortLabel(garment).toLowerCase())
}

const listed = (words: readonly string[]) =>
  words.length > 1 ? `${words.slice(0, -1).join(', ')} and ${words.at(-1)}` : (words[0] ?? '')

function poorFit({ rules, request }: Composing, looks: readonly JudgedLook[]): string[] {
  // She can run in jeans, but they aren't made for it.
  const isMadeFor = ({ garments }: JudgedLook) =>
    !names(request, 'sport') ||
    garments.every((garment) => !isMain(garment) || garment.tags.includes('sport'))
  const suits = (look: JudgedLook) => look.fit >= POOR_FIT && isMadeFor(look)
  if (request.tags.size === 0 || looks.length === 0 || looks.some(suits)) return []
  const [he] = pronounsOf(rules)
  return [
    `Nothing in ${rules.name}'s wardrobe is really made for that, so these are the closest looks ${he} has.`,
  ]
}
