import type { LookSelection } from '../options/look-selection'
import type { LookRules } from './look-rules'
import { MAKEUP, type MakeupGroup } from './look-swatches'

/** Texture slots that are part of a person wherever her rules don't say otherwise. */
const IDENTITY_DEFAULT = ['skin', 'eyes', 'brows', 'lashes', 'eyebrows', 'brows-and-lashes', 'teeth']
/** Finishes of things she holds. */
const PROP_SLOTS = ['pistol', 'handgun', 'unica-revolver', 'rifle', 'bag']
const WORN_KEYS = ['outfit', 'garments', 'accessory', 'hair', 'clothes']

/** What a composed or saved look leaves as it is. */
export const FACE_KEYS: readonly string[] = Object.freeze(['expression', 'expressionStrength', 'lighting'])

const TEXTURE = 'texture:'
const SKIN = 'texture:skin'

/** How a look goes on. */
export interface LookScope {
  /** For looks that the engine composed and those of My Looks: her face and the light stay hers. */
  readonly generated?: boolean
}

/** A built-in look brings a face and a light of its own; any other leaves hers. */
export const scopeOf = (look: object): LookScope => ({
  generated: !('builtin' in look && look.builtin === true),
})

/** A look to put on: a record that holds its selection, or the selection itself. */
export type LookLike = { readonly selection: LookSelection } | LookSelection

/** Whether a key of a selection belongs to a look at all. Poses, props, switches and her person don't. */
export function isLookKey(key: string, rules: LookRules | null): boolean {
  if (!key.startsWith(TEXTURE)) return [...WORN_KEYS, 'expression', 'lighting'].includes(key)
  const slot = key.slice(TEXTURE.length)
  return !identitySlots(rules).includes(slot) && !PROP_SLOTS.includes(slot)
}

/** Whether a composed or saved look may set a key. */
export function isGeneratedKey(key: string, rules: LookRules | null): boolean {
  if (key === SKIN && rules && MAKEUP.has(rules.id)) return true
  return isLookKey(key, rules) && !FACE_KEYS.includes(key)
}

/** What of a selection is her look. */
export function lookPart(
  selection: LookSelection,
  rules: LookRules | null,
  { generated = false }: LookScope = {},
): LookSelection {
  const isPart = generated ? isGeneratedKey : isLookKey
  return Object.fromEntries(
    Object.entries(selection).filter(
      ([key, value]) => typeof value === 'string' && value && isPart(key, rules),
    ),
  )
}

/** The skin variants that a look may choose from when she wears this one: her skin tone, made up differently. */
export function makeupGroup(rules: LookRules | null, skin: string | undefined): MakeupGroup | null {
  const groups = MAKEUP.get(rules?.id ?? '') ?? []
  return groups.find((group) => group.some(({ id }) => id === skin)) ?? null
}

/**
 * Her whole selection with a look on. What the look could set and doesn't name is left out, so that her authored
 * default shows; what it may not set stays as it was. A held prop is let go.
 */
export function lookSelection(
  look: LookLike,
  current: LookSelection = {},
  rules: LookRules | null = null,
  { generated = false }: LookScope = {},
): LookSelection {
  const owned = (key: string) => isLookKey(key, rules) && !(generated && FACE_KEYS.includes(key))
  const next: Record<string, string | undefined> = Object.fromEntries(
    Object.entries(current).filter(([key]) => !owned(key)),
  )
  const skins = generated ? makeupGroup(rules, current[SKIN]) : null
  for (const [key, value] of Object.entries(selectionOf(look))) {
    if (typeof value !== 'string' || !value) continue
    if (owned(key) || (key === SKIN && skins?.some(({ id }) => id === value))) next[key] = value
  }
  return { ...next, prop: '' }
}

/** Whether two selections show the same look, whatever the makeup. */
export const sameLook = (
  one: LookSelection,
  other: LookSelection,
  rules: LookRules | null,
  scope: LookScope = {},
): boolean => wornText(one, rules, scope) === wornText(other, rules, scope)

/** Whether she would look the same in both, made up, lit and holding the same, however she stands. */
export const looksAlike = (one: LookSelection, other: LookSelection, rules: LookRules | null): boolean => {
  const seen = (look: LookSelection) => {
    const { [SKIN]: skin, prop } = look
    return JSON.stringify([wornText(look, rules, {}), skin || null, prop || null])
  }
  return seen(one) === seen(other)
}

/** Names a look: equal for two selections that show the same composed look. */
export const signatureOf = (selection: LookSelection, rules: LookRules | null): string =>
  wornText(selection, rules, { generated: true })

function wornText(selection: LookSelection, rules: LookRules | null, scope: LookScope): string {
  const worn = Object.entries(lookPart(selection, rules, scope)).filter(([key]) => key !== SKIN)
  return JSON.stringify(worn.sort(([a], [b]) => (a < b ? -1 : 1)))
}

export function selectionOf(look: LookLike): LookSelection {
  const { selection } = look as { readonly selection?: LookSelection }
  return typeof selection === 'object' ? selection : (look as LookSelection)
}

function identitySlots(rules: LookRules | null): readonly string[] {
  if (!rules?.identity.length) return IDENTITY_DEFAULT
  return [...rules.identity, ...IDENTITY_DEFAULT.filter((slot) => !rules.hair.includes(slot))]
}
