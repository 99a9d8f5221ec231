import { type Garment, type GarmentRef, LAYER_ORDER, type LookRules, PARTS } from './look-rules'

const LONGEST_KEY = 400 // characters

/** Names a set of garments. Canonical for every list that this module gives. */
export const garmentKey = (garments: readonly Garment[]): string => garments.map(({ id }) => id).join('+')

/** The garments of a key in canonical order, each once; null when the key can't be read. */
export function parseGarments(rules: LookRules | null, value: unknown): readonly Garment[] | null {
  if (!rules || typeof value !== 'string' || value.length > LONGEST_KEY) return null
  const ids = new Set(value.split('+').filter(Boolean))
  const worn = rules.garments.filter(({ id }) => ids.has(id))
  if (ids.size === 0 || worn.length < ids.size) return null
  return worn.toSorted((a, b) => LAYER_ORDER.get(a.part)! - LAYER_ORDER.get(b.part)!)
}

/** Every reason why these garments can't be worn together. Empty for a wearable set. */
export function garmentProblems(
  rules: LookRules,
  list: readonly Garment[] | null | undefined,
): readonly string[] {
  if (!list?.length) return rules.garments.length > 0 ? ['no garments'] : []
  return [
    ...new Set([
      ...doubledParts(list),
      ...undressed(rules, list),
      ...missingBase(rules, list),
      ...list.flatMap((garment) => quarrels(garment, list)),
      ...sharedNodes(list),
    ]),
  ]
}

/** Every set that she can wear, in a fixed order. */
export function garmentSets(rules: LookRules | null): readonly (readonly Garment[])[] {
  if (!rules?.garments.length) return []
  let sets: (readonly Garment[])[] = [[]]
  for (const part of PARTS) {
    const choices = rules.garments.filter((garment) => garment.part === part)
    sets = sets.flatMap((set) => [set, ...choices.map((garment) => [...set, garment])])
  }
  return sets.filter((set) => garmentProblems(rules, set).length === 0)
}

/** What takes the place itself. A coat cut with a shirt is still no top. */
const wears = (list: readonly Garment[], ref: GarmentRef) =>
  list.some(({ id, part }) => id === ref || part === ref)

/** What takes the place or stands in for it. */
const has = (list: readonly Garment[], ref: GarmentRef) =>
  wears(list, ref) || list.some(({ covers }) => covers?.some((part) => part === ref))

function doubledParts(list: readonly Garment[]): string[] {
  return list.flatMap(({ id, part }, i) => {
    const other = list.slice(0, i).find((earlier) => earlier.part === part)
    return other ? [`two ${part} garments: ${other.id} and ${id}`] : []
  })
}

function undressed({ garments }: LookRules, list: readonly Garment[]): string[] {
  const onepiece = wears(list, 'onepiece')
  const checks: [boolean, string][] = [
    [onepiece && wears(list, 'top'), 'a onepiece with a top'],
    [onepiece && wears(list, 'bottom'), 'a onepiece with a bottom'],
    [
      !onepiece && !(has(list, 'top') && has(list, 'bottom')),
      'not dressed: needs a onepiece or a top and a bottom',
    ],
    [wears(garments, 'feet') && !has(list, 'feet'), 'no shoes'],
  ]
  return checks.filter(([wrong]) => wrong).map(([, problem]) => problem)
}

const missingBase = ({ garments }: LookRules, list: readonly Garment[]) =>
  garments
    .filter((garment) => garment.base && !garment.needs && !list.includes(garment))
    .map(({ id }) => `missing base layer ${id}`)

function quarrels(garment: Garment, list: readonly Garment[]): string[] {
  const { id, needs = [], excludes = [] } = garment
  const others = list.filter((other) => other !== garment)
  const alone = needs.length > 0 && !needs.some((ref) => has(others, ref))
  return [
    ...(alone ? [`${id} needs ${needs.join(' or ')}`] : []),
    ...excludes.filter((ref) => wears(others, ref)).map((ref) => `${id} cannot be worn with ${ref}`),
  ]
}

function sharedNodes(list: readonly Garment[]): string[] {
  const owners = new Map<string, string>()
  const problems: string[] = []
  for (const { id, nodes } of list) {
    for (const node of nodes) {
      const owner = owners.get(node)
      if (owner === undefined) owners.set(node, id)
      else if (owner !== id) problems.push(`${id} and ${owner} share ${node}`)
    }
  }
  return problems
}
