import type { LookSelection } from '../options/look-selection'
import type { LookCatalogue } from './look-catalogue'
import { lookPart } from './look-keys'
import { type LookRules, rulesFor } from './look-rules'
import { lookSwatches } from './worn-garments'

/** One of her authored looks, made anew from her model each time and never stored. */
export interface BuiltinLook {
  /** "builtin:signature", or "builtin:" and an outfit's id. */
  readonly id: string
  readonly builtin: true
  readonly name: string
  /** Unlike a composed look's, it sets her expression and the light too. */
  readonly selection: LookSelection
  /** Up to four colours that sum it up. */
  readonly swatches: readonly string[]
}

const REVISION_LENGTH = 51 // characters before the hash

/**
 * Her signature look, then every outfit in its authored colours.
 * @param defaults How the artist dresses her; null when nobody says.
 */
export function builtinLooks(
  catalogue: LookCatalogue,
  defaults: LookSelection | null,
): readonly BuiltinLook[] {
  const rules = rulesFor(catalogue.characterId)
  const base = lookPart(defaults ?? {}, rules)
  const hair = hairPart(base, rules)
  const face = {
    expression: catalogue.expressions.find((id) => id === base.expression) ?? 'neutral',
    lighting: base.lighting ?? 'soft',
  } as const
  const accessory = base.accessory || catalogue.defaultAccessory
  const look = (id: string, name: string, selection: LookSelection): BuiltinLook => {
    const worn = lookPart(selection, rules)
    return {
      id: `builtin:${id}`,
      builtin: true,
      name,
      selection: worn,
      swatches: lookSwatches(catalogue, worn),
    }
  }
  // In its authored colours this outfit is the signature look itself.
  const shown = Object.keys(base).some((key) => key.startsWith('texture:') && !(key in hair))
    ? ''
    : base.outfit
  return [
    look('signature', defaults ? 'Signature look' : 'Original look', { ...base, ...face }),
    ...catalogue.outfits
      .filter(({ id, retired }) => id && !retired && id !== shown)
      .map(({ id, label }) => look(id, label || id, { outfit: id, accessory, ...hair, ...face })),
  ]
}

/** Names the pictures of her built-in looks: another text whenever the assets or the default look change. */
export function builtinPictureRevision(
  assets: string,
  defaults: LookSelection | null,
  rules: LookRules | null,
): string {
  const worn = Object.entries(lookPart(defaults ?? {}, rules)).sort(([a], [b]) => (a < b ? -1 : 1))
  const text = JSON.stringify(worn)
  let hash = 0x811c9dc5 // FNV-1a
  for (let i = 0; i < text.length; i++) hash = Math.imul(hash ^ text.charCodeAt(i), 0x01000193)
  return `${(assets || 'v1').slice(0, REVISION_LENGTH)}.${(hash >>> 0).toString(16).padStart(8, '0')}`
}

const hairPart = (look: LookSelection, rules: LookRules | null): LookSelection =>
  Object.fromEntries(
    Object.entries(look).filter(([key]) => rules?.hair.some((slot) => key === `texture:${slot}`)),
  )
