import type { LookSelection } from '../options/look-selection'
import { accessoriesIn, changeDetail, MAKEUP, NOT_ON_HER, NOTHING_TO_DO, WORN_ALREADY } from './change-detail'
import { BODY, type ClosestSets, closestSets, type PieceChange } from './closest-sets'
import { colorName, hasColour, isHue } from './colour-names'
import { shortLabel } from './describe-look'
import { garmentKey, garmentSets } from './garment-sets'
import { calledIn, FOOTWEAR, type NamedKind, SHOES, withoutArticle } from './garment-wishes'
import { generateLooks } from './generate-looks'
import { type LookCatalogue, variantIn } from './look-catalogue'
import { describeGarment, describeSelection, type LookMeasure, measureLook } from './look-measure'
import { colourNotes, hasNone } from './look-notes'
import type { LookBatch, LookRecord } from './look-record'
import { type LookRequest, readRequest } from './look-request'
import { type Garment, type LookRules, type Part, rulesFor } from './look-rules'
import { hasAll } from './paired-colours'
import { coloursIn, familiesOf } from './prompt-tags'
import type { RelativeBatch } from './relative-looks'
import { comesIn, garmentsOf } from './worn-garments'

/** What is to change of what she wears, in people's words for garments and colours; empty where nothing is. */
export interface ClothesChange {
  /** What she is to wear: "black boots and a coat", or only "red". */
  readonly on: string
  /** What is to come off. */
  readonly off: string
  /** What she is to wear another one of. */
  readonly other: string
  /** What is to stay on, whatever takes the place of something else. */
  readonly stays: string
  /** Colours that she is not to wear. */
  readonly not: string
  /** It is to have another colour, whichever. */
  readonly recolour: boolean
  /** The colour is for all of it. */
  readonly all: boolean
  /** Of her jewellery, hair and makeup, each by itself. */
  readonly details: readonly string[]
}

/** What she says when something can't come off. */
export const keepsOn = (thing: string): string => `I’d better keep ${thing} on.`

export const NO_CHANGE: ClothesChange = {
  on: '',
  off: '',
  other: '',
  stays: '',
  not: '',
  recolour: false,
  all: false,
  details: [],
}

/** What a change starts from. */
export interface Worn {
  readonly catalogue: LookCatalogue
  readonly current: LookSelection
  /** What she wore before, the newest first: a piece comes back as it was. */
  readonly earlier: readonly LookSelection[]
  /** Signatures of looks shown lately. */
  readonly recent?: readonly string[]
  readonly seed: number
}

/**
 * What she wears with what was asked for, and all else as it is. What can't be worn with it changes too, and a note says
 * so. Null where only a colour is named that nothing on her comes in.
 */
export function changeClothes(worn: Worn, said: ClothesChange): RelativeBatch | null {
  const change = withAccessories(worn, said)
  const { catalogue, current } = worn
  const base = describeSelection(catalogue, current)
  const details = changeDetails(worn, change.details)
  const [detail] = details.looks
  const { on, off, other, not, recolour } = change
  if (!on && !off && !other && !not && !recolour)
    return { notes: [NOT_ON_HER], ...(change.details.length > 0 && details), looks: details.looks, base }
  const clothes = changeGarments({ ...worn, current: { ...current, ...detail?.selection } }, change)
  if (!clothes) return null
  const looks = detail ? clothes.looks.map((look) => titled(look, [look, detail])) : clothes.looks
  return {
    looks: looks.length > 0 ? looks : details.looks,
    notes: [
      ...clothes.notes,
      ...details.notes.filter((note) => looks.length === 0 || !NOTHING_TO_DO.includes(note)),
    ],
    base,
  }
}

/** A scarf is named as clothes are, and worn as jewellery is. */
function withAccessories({ catalogue }: Worn, change: ClothesChange): ClothesChange {
  const taken = (text: string, before: string) => {
    const kinds = accessoriesIn(catalogue, text)
    const rest = kinds.reduce((left, { words }) => left.replace(words, ' '), text)
    return {
      rest: /\p{L}{4}/u.test(rest) ? rest : '',
      details: kinds.map(({ say }) => `${before}${withoutArticle(say)}`),
    }
  }
  const [on, off] = [taken(change.on, ''), taken(change.off, 'without ')]
  const details = [...on.details, ...off.details]
  if (details.length === 0) return change
  return { ...change, on: on.rest, off: off.rest, details: [...change.details, ...details] }
}

/** Her jewellery, hair and makeup as they are to be, in one look. */
function changeDetails({ catalogue, current }: Worn, details: readonly string[]): LookBatch {
  const looks: LookRecord[] = []
  const notes: string[] = []
  // Her makeup is all one: "smoky eyes and no blusher" still makes her up.
  const isMadeUp = details.some((detail) => MAKEUP.test(detail) && !detail.startsWith('without'))
  for (const detail of details) {
    if (isMadeUp && MAKEUP.test(detail) && detail.startsWith('without')) continue
    const batch = changeDetail(catalogue, { ...current, ...looks.at(-1)?.selection }, detail)
    looks.push(...(batch?.looks ?? []))
    notes.push(...(batch?.notes ?? []))
  }
  const last = looks.at(-1)
  // "Red hair and no earrings" may be said to who wears none.
  return last
    ? { looks: [titled(last, looks)], notes: notes.filter((note) => !NOTHING_TO_DO.includes(note)) }
    : { looks, notes }
}

const titled = (look: LookRecord, parts: readonly Pick<LookRecord, 'title'>[]): LookRecord => ({
  ...look,
  title: parts.map(({ title }, i) => (i > 0 ? title.toLowerCase() : title)).join(' & '),
})

/** A change as it concerns the garments on her. */
interface Asked extends LookRequest, PieceChange {
  /** How many pieces are to be others than they are. */
  readonly others: number
  /** Garments that take another colour, by id. */
  readonly recolour: readonly string[]
}

function changeGarments(worn: Worn, change: ClothesChange): LookBatch | null {
  const { catalogue, current, earlier } = worn
  const rules = rulesFor(catalogue.characterId)
  const garments = garmentsOf(catalogue, current)?.filter(({ base }) => !base)
  if (!rules || !garments) return { looks: [], notes: [] }
  const named = wordsFor(worn, change, rules, garments)
  if (named === null) return null
  const { words: has, lacks } = inWardrobe(worn, change, rules, garments, named)
  const words = together(rules, garments, has)
  const asked = readAsked(worn, change, words, rules, garments)
  const [near] = asked.wish.missing
  const none = (reason: string) => ({
    looks: [],
    notes: near ? [hasNone(rules, calledIn(words, near))] : lacks.length > 0 ? lacks : [reason],
  })
  if (asked.kinds.length + asked.off.length + asked.recolour.length === 0) return none(NOT_ON_HER)
  const before = new Set(earlier.flatMap((look) => garmentsOf(catalogue, look) ?? []).map(({ id }) => id))
  const closest = closestSets(rules, garments, asked, before)
  const refusal = refusalOf(asked, closest)
  if (refusal || (near && losesNewTop(worn, garments, closest))) return none(refusal)
  const { looks, notes } = generateLooks(catalogue, {
    ...worn,
    prompt: words,
    only: closest.sets.map(garmentKey),
    recolour: asked.recolour,
    // Asked for another one, she shows none that was shown before.
    recent: asked.others > 0 ? worn.recent?.filter((key) => !key.startsWith('visual:')) : [],
    perSet: 16,
  })
  const all = looks.flatMap((look) => answerOf(worn, rules, change, look))
  const now = measureLook(catalogue, current)
  const isKept = asked.others + asked.off.length === 0 && wears(now, asked)
  // Her teal shirt passes for blue, but the blue one is bluer.
  const isBetter = (next: LookMeasure) => next.key === now.key && wears(next, asked)
  const answers = isKept ? all.filter(({ selection }) => isBetter(measureLook(catalogue, selection))) : all
  if (isKept && answers.length === 0) return none(wearsThat(now, asked, garments))
  const said = notes.filter((note) => !/ways to combine/.test(note))
  if (answers.length === 0) return none(said[0] ?? 'That comes in no other colour.')
  return { looks: answers, notes: [...lacks, ...goneFor(closest), ...said] }
}

/** Begins a colour that is said of an outfit. */
export const ALL = 'all of it '

/** What she is to wear, piece by piece, where only a colour may have been said. Null for a colour that nothing on her has. */
function wordsFor(
  worn: Worn,
  { on, all, stays }: ClothesChange,
  rules: LookRules,
  garments: readonly Garment[],
): string | null {
  const isNamed = (text: string) => {
    const { wanted, missing } = readRequest(rules, text).wish
    return wanted.length + missing.length > 0
  }
  // "In white", "another colour": of what was changed last.
  const colours = familiesOf(coloursIn(on))
  const comes = (garment: Garment) => comesIn(worn.catalogue, garment, colours)
  // Sequins come on none of this. Red would do for blue, but nothing does for them.
  const isElsewhere = !colours.every(isHue) && !garments.some(comes)
  // "The silver ones" are no dress, but they may be other shoes.
  const isPair = /\bones\b/.test(on)
  const pairs = garments.filter(({ label }) => /[^s]s$/.test(label))
  const named = isElsewhere && !isPair ? null : pieceMeant(worn, isPair ? pairs : garments, colours)
  const meant = named ?? (isPair ? pairs.find(({ part }) => part === 'feet') : null)
  if (isNamed(on) && on.includes(ALL)) return withOutfit(on, rules, garments)
  // "That dress, the green one" has named it already.
  if (isNamed(on))
    return on.replace(/\bones?\b/, (_, at) => (isNamed(on.slice(0, at)) ? '' : (meant?.label ?? '')))
  if (!on || !meant) return on && null
  if (isPair && meant.part === 'feet' && !comes(meant)) return `${on} shoes`
  // "Keep the shoes, everything else black."
  const kept = readRequest(rules, stays).wish.wanted.flatMap(({ ids }) => ids)
  const isKept = ({ id, part }: Garment) => kept.includes(id) || (part === 'feet' && SHOES.test(stays))
  const painted = all
    ? garments.filter((garment) => !isKept(garment) && comesIn(worn.catalogue, garment, colours))
    : []
  return (painted.length > 0 ? painted : [meant]).map(({ label }) => `${on} ${label}`).join(' and ')
}

/** "A black outfit with gold shoes", or with boots: all is black that has no colour of its own. */
function withOutfit(on: string, rules: LookRules, garments: readonly Garment[]): string {
  const pieces = on.split(' and ')
  const outfit = pieces.find((piece) => piece.startsWith(ALL))!
  const colour = outfit.slice(ALL.length)
  const named = readRequest(rules, on).wish.wanted.flatMap(({ ids }) => ids)
  const places = new Set(rules.garments.filter(({ id }) => named.includes(id)).map(({ part }) => part))
  return [
    ...garments.filter(({ part }) => !places.has(part)).map(({ label }) => `${colour} ${label}`),
    ...pieces
      .filter((piece) => piece !== outfit)
      .map((piece) => (coloursIn(piece).length > 0 ? piece : `${colour} ${piece}`)),
  ].join(' and ')
}

/**
 * What she has of the pieces named, and what there is to say of the others. What comes nearest to a piece that she
 * hasn't got counts only where nothing else is named: a dress in a skirt's place would leave no room for the top.
 */
function inWardrobe(
  { catalogue }: Worn,
  { off, other, stays }: ClothesChange,
  rules: LookRules,
  garments: readonly Garment[],
  named: string,
): { readonly words: string; readonly lacks: readonly string[] } {
  const isWorn = ({ ids }: NamedKind) => garments.some(({ id }) => ids.includes(id))
  const lacks = readRequest(rules, other)
    .wish.missing.filter((kind) => !isWorn(kind))
    .map((kind) => hasNone(rules, calledIn(other, kind)))
  const pieces = named.split(' and ')
  const ids = readRequest(rules, named).wish.wanted.flatMap((kind) => kind.ids)
  const asked = rules.garments.filter(({ id }) => ids.includes(id))
  const has = pieces.filter((piece) => {
    const request = readRequest(rules, piece)
    const { wanted, missing } = request.wish
    const isOn = wanted.some(isWorn)
    const reasons = isOn
      ? colourNotes({ catalogue, rules, request }, wanted)
      : missing.map((kind) => hasNone(rules, calledIn(piece, kind)))
    if (reasons.length === 0) return true
    const near = rules.garments.filter(({ id }) => missing.some(({ ids }) => ids.includes(id)))
    const isOnly = pieces.length === 1 && !off && !other && !stays
    // A white T-shirt for a white blouse leaves the rest as it is, but not beside a T-shirt.
    // For a hoodie a gown comes off.
    const isFree = ({ part }: Garment) =>
      !asked.some((one) => one.part === part) &&
      garments.some((worn) => worn.part === part || (worn.part === 'onepiece' && BODY.has(part)))
    if (near.some((garment) => isOnly || isFree(garment))) return true
    lacks.push(...reasons)
    return false
  })
  return { words: has.join(' and '), lacks }
}

/**
 * What of the pieces named she can wear at once. "See these trainers with a dress, put heels on" names what she has on
 * before what she is to wear, so that those which she wears give way first, and then those named before others.
 */
function together(rules: LookRules, garments: readonly Garment[], words: string): string {
  const pieces = words.split(' and ')
  const idsIn = (text: string) => readRequest(rules, text).wish.wanted.map(({ ids }) => ids)
  const sets = garmentSets(rules)
  const goes = (some: readonly string[]) => {
    const kinds = idsIn(some.join(' and '))
    return sets.some((set) => kinds.every((ids) => set.some(({ id }) => ids.includes(id))))
  }
  const isOn = (piece: string) =>
    idsIn(piece).some((ids) => garments.some(({ id }) => ids.includes(id))) ? 0 : 1
  let left = pieces
  for (const piece of pieces.toSorted((a, b) => isOn(a) - isOn(b))) {
    if (goes(left)) break
    const others = left.filter((one) => one !== piece)
    // What goes with all the rest was not in the way.
    const rivals = others.some((other) => !goes([piece, other]))
    if (rivals) left = others
  }
  return left.join(' and ')
}

/** A skirt to go with the shirt that has just come: a dress in its place would take the shirt off again. */
function losesNewTop(worn: Worn, garments: readonly Garment[], { sets }: ClosestSets): boolean {
  const [id, ...more] = freshPieces(worn)
  const top = garments.find((garment) => garment.id === id && garment.part === 'top')
  return top !== undefined && more.length === 0 && sets.every((set) => !set.includes(top))
}

/** Her top is teal, and somebody who asks for a green one sees that it isn't quite. */
function wearsThat({ pieces }: LookMeasure, { kinds, wished }: Asked, garments: readonly Garment[]): string {
  const isAsked = ({ garment }: { readonly garment: string }) =>
    kinds.some(({ ids }) => ids.includes(garment))
  const [piece, ...more] = pieces.filter(isAsked)
  const [family, ...others] = wished
  const worn = garments.find(({ id }) => id === piece?.garment)
  const name = piece ? colorName(piece.hex) : ''
  const isThat =
    piece?.family === family || [name, ...coloursIn(name)].some((one) => one.includes(family ?? ''))
  if (!worn || !family || more.length + others.length > 0 || isThat) return WORN_ALREADY
  const label = shortLabel(worn).toLowerCase()
  return `This ${name} is as ${family} as my ${label} ${/[^s]s$/.test(label) ? 'get' : 'gets'}.`
}

/** Whether a look has all pieces asked for, in the colours said of them. */
function wears({ garments, pieces }: LookMeasure, { kinds, ...request }: Asked): boolean {
  const named = pieces.filter(({ garment }) => kinds.some(({ ids }) => ids.includes(garment)))
  return kinds.every(({ ids }) => ids.some((id) => garments.has(id))) && hasAll(named, request)
}

function readAsked(
  worn: Worn,
  { on, off, other, not, recolour }: ClothesChange,
  words: string,
  rules: LookRules,
  garments: readonly Garment[],
): Asked {
  const isOn = ({ ids }: NamedKind) => garments.some(({ id }) => ids.includes(id))
  const kindsIn = (text: string) => {
    const { wanted, missing } = readRequest(rules, text).wish
    // Her T-shirt may be called a blouse.
    return [...wanted, ...missing.filter(isOn)]
  }
  const request = readRequest(rules, words)
  // "No black shoes", to who wears white ones, changes nothing.
  const unwanted = familiesOf(coloursIn(not))
  const { pieces } = measureLook(worn.catalogue, worn.current)
  const isOnInThat = ({ ids }: NamedKind) =>
    pieces.some((piece) => ids.includes(piece.garment) && unwanted.some((family) => hasColour(piece, family)))
  const others = kindsIn(other).filter((kind) => unwanted.length === 0 || isOnInThat(kind))
  const exchanged = others.map((kind) => ({
    ...kind,
    // Asked for another one of what she doesn't wear, she wears one.
    ids: isOn(kind) ? kind.ids.filter((id) => !garments.some((garment) => garment.id === id)) : kind.ids,
  }))
  const onlyOnes = others.filter(
    (kind, i) => isOn(kind) && (recolour || not || exchanged[i]!.ids.length === 0),
  )
  // "Another colour", of what was changed last.
  const meant = (recolour || not) && !other && !on ? pieceMeant(worn, garments, []) : null
  const repainted = [...onlyOnes.flatMap(({ ids }) => ids), ...(meant ? [meant.id] : [])]
  const shaded =
    unwanted.length > 0 || (request.paired.size === 0 && request.wanted.length > 0)
      ? request.wish.wanted.flatMap(({ ids }) => ids)
      : []
  // A jacket that doesn't come in leather comes as it was.
  const painted = rules.garments
    .filter((garment) =>
      request.paired.get(garment.id)?.some((word) => isHue(word) || comesIn(worn.catalogue, garment, [word])),
    )
    .map(({ id }) => id)
  const without = new Set(kindsIn(off).flatMap(({ ids }) => ids))
  return {
    ...request,
    kinds: [
      ...request.wish.wanted,
      ...request.wish.missing.filter(({ ids }) => ids.length > 0),
      ...exchanged.filter(({ ids }, i) => ids.length > 0 && !onlyOnes.includes(others[i]!)),
    ],
    off: garments.filter(({ id }) => without.has(id)),
    without,
    others: others.length + repainted.length,
    recolour: [...painted, ...shaded, ...repainted],
  }
}

/** What the eye goes to first. */
const HERO: readonly Part[] = ['outer', 'onepiece', 'top', 'bottom', 'feet']

/** The piece that a mere colour is said of: of what was changed last, the first that comes in it. */
function pieceMeant(worn: Worn, garments: readonly Garment[], families: readonly string[]): Garment | null {
  const large = HERO.flatMap((part) => garments.filter((garment) => garment.part === part))
  const fresh = freshPieces(worn)
  const comes = (garment: Garment) => comesIn(worn.catalogue, garment, families)
  // Whoever talks about shoes names them: "navy", some lines after new heels, is for the dress.
  const isFresh = ({ id, part }: Garment) =>
    fresh.includes(id) &&
    (part !== 'feet' || families.length === 0 || garments.every((one) => one.part === part))
  // "The same in blue", of a coat that doesn't come in it, is no word on her shirt: the nearest colour will do.
  const only = fresh.length === 1 && families.every(isHue) ? large.find(isFresh) : undefined
  return (
    large.find((one) => isFresh(one) && comes(one)) ??
    only ??
    large.find(comes) ??
    large.find(isFresh) ??
    null
  )
}

/** The garments that were new or had a new colour at the last change, by id. */
function freshPieces({ catalogue, current, earlier: [before] }: Worn): readonly string[] {
  return before ? changedBetween(measureLook(catalogue, before), measureLook(catalogue, current)) : []
}

const changedBetween = (before: LookMeasure, now: LookMeasure): readonly string[] =>
  [...now.garments].filter((id) => !before.garments.has(id) || colourOf(before, id) !== colourOf(now, id))

/** By name: nobody sees jet from black. */
function colourOf({ pieces }: LookMeasure, id: string): string {
  const piece = pieces.find(({ garment }) => garment === id)
  return piece ? colorName(piece.hex) : ''
}

/** What the last change was about, by its label: "it" and "another one" mean that. Empty when it was more than one piece. */
export function lastChanged(worn: Worn): string {
  const rules = rulesFor(worn.catalogue.characterId)
  const [id, ...more] = freshPieces(worn)
  return (more.length === 0 && rules?.garments.find((garment) => garment.id === id)?.label) || ''
}

/** The same, of her hair or her makeup; empty when her clothes have changed as well, or neither. */
export function lastDetail(worn: Worn): '' | 'hair' | 'makeup' {
  const { current, earlier } = worn
  const [before] = earlier
  if (!before || freshPieces(worn).length > 0) return ''
  const isOther = (slot: string) => variantIn(before, slot) !== variantIn(current, slot)
  if (isOther('hair')) return 'hair'
  return isOther('skin') ? 'makeup' : ''
}

function refusalOf({ kinds, off }: Asked, { sets, lost, strange }: ClosestSets): string {
  const isFootwear = kinds.length > 0 && kinds.every(({ kind }) => FOOTWEAR.has(kind))
  // For shoes that don't go with it, all that she wears would be changed.
  if (isFootwear && (sets.length === 0 || lost.length > 0))
    return 'I have no shoes like that to go with this.'
  if (off.length > 0 && kinds.length === 0 && lost.length + strange.length > 0)
    return keepsOn(`my ${off.map(({ label }) => label.toLowerCase()).join(' and ')}`)
  return sets.length === 0 ? 'I can’t wear all of that together.' : ''
}

/** A look that changes what was asked for, by the name of what is new in it; none for one that doesn't. */
function answerOf(
  { catalogue, current, earlier }: Worn,
  rules: LookRules,
  { not }: ClothesChange,
  look: LookRecord,
): LookRecord[] {
  const [now, next] = [measureLook(catalogue, current), measureLook(catalogue, look.selection)]
  const ids = changedBetween(now, next)
  const fresh = rules.garments.filter(({ id }) => ids.includes(id))
  const unwanted = familiesOf(coloursIn(not))
  const isUnwanted = next.pieces.some(
    (piece) =>
      fresh.some(({ id }) => id === piece.garment) && unwanted.some((family) => hasColour(piece, family)),
  )
  const isLess = now.garments.size > next.garments.size
  if (isUnwanted || (fresh.length === 0 && !isLess)) return []
  const title = fresh.map((garment) => describeGarment(catalogue, look.selection, garment)).join(' & ')
  // The black shoes that she wears already in white come before others.
  const tier = 10 * look.tier + fresh.filter(({ id }) => !now.garments.has(id)).length
  // What she took off for the water comes back with her clothes.
  const isDry = now.tags.has('swim') && !next.tags.has('swim')
  const { accessory } = (isDry && earlier.find((one) => !isForWater(catalogue, one))) || {}
  const selection = accessory ? { ...look.selection, accessory } : look.selection
  return [
    { ...look, selection, tier, title: title ? title.charAt(0).toUpperCase() + title.slice(1) : look.title },
  ]
}

const isForWater = (catalogue: LookCatalogue, look: LookSelection) =>
  measureLook(catalogue, look).tags.has('swim')

/** Says what had to go though nobody asked for that. */
const goneFor = ({ lost }: ClosestSets): readonly string[] =>
  lost.length > 0
    ? [`That doesn’t go with my ${lost.map(({ label }) => label.toLowerCase()).join(' and ')}.`]
    : []
