import type { LookSelection } from '../options/look-selection'
import type { Avatar3D } from '../renderer/avatar3d'

/** What a character has to compose looks from: a snapshot that only these functions read. */
export type LookCatalogue = object
/** What goes together in one character's wardrobe. */
export type LookRules = object

/** What of a selection is her look, and the colours that sum it up. */
export interface LookParts {
  lookCatalogue(avatar: Avatar3D, slug: string): LookCatalogue
  lookSwatches(catalogue: LookCatalogue, selection: LookSelection): readonly string[]
  lookPart(
    selection: LookSelection,
    rules: LookRules | null,
    options: { readonly generated: boolean },
  ): LookSelection
  rulesFor(character: string): LookRules | null
}
