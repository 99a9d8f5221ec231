/** What is special about a character, each trait named for what it is. Most characters have none. */
export interface Traits {
  /** Her hips keep their shape as a thigh swings up. */
  readonly hipCorrected?: boolean
  /** All skin on her arms keeps its volume, unless her library names the meshes that do. */
  readonly wholeArms?: boolean
  /** Meshes that are skinned as one body. */
  readonly joinedMeshes?: readonly string[]
}

/** Of characters whose models say no more than who they are. */
const TRAITS: ReadonlyMap<string | null | undefined, Traits> = new Map(
  Object.entries<Traits>({
    sarah: { hipCorrected: true, wholeArms: true },
    zov: { wholeArms: true },
    seraphim: { hipCorrected: true },
    father: { joinedMeshes: ['Base_Body', 'Layered_sweater'] },
  }),
)

const NONE: Traits = Object.freeze({})

/** What is special about the character of that id. */
export function traitsOf(characterId: string | null | undefined): Traits {
  return TRAITS.get(characterId) ?? NONE
}
