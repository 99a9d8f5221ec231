/** What is special about a character, each trait named for what it is. Most characters have none. */
export interface Traits {
  /** Front legs for arms: she moves them less as she talks. Cats with a tail are known by it. */
  readonly cat?: boolean
  /**
   * Upper arm, forearm, hand and the twist bones between them are siblings: blended bone by bone, an arm would shrink
   * on the way. Its elbows may have bones of their own between the two.
   */
  readonly flattenedArms?: boolean
  /** His clips were made for other bodies, and without fingers. */
  readonly borrowedClips?: boolean
  /** The stance he comes with, when it leaves his fingers as they were modelled. */
  readonly fingerlessStance?: string
  /** While he talks with a hand on his hip he stands in that clip's own hips, with his palm at a place of its own. */
  readonly hipStance?: boolean
  /** Her hanging hands have the fingers of her natural stance: her other stances curl them into a hook. */
  readonly ownRestingFingers?: boolean
  /**
   * Whose clothes these are. The page knows them by their meshes' names: how they are made to fit, which of them hide
   * what lies beneath, and what their outfits need put right.
   */
  readonly clothes?: string
  /** Of the brows, whose picture is too pale by itself. */
  readonly browColour?: string
  /** Whose expressions suit his face, where the shared ones hardly show. */
  readonly face?: string
  /** Whose lamps and film suit her face. */
  readonly portrait?: string
  /** Surfaces seen from both sides take long to draw: on weak phones once is enough. */
  readonly slowSurfaces?: boolean
  /** Hair that falls onto her chest and back, and would sink into them. */
  readonly longHair?: boolean
  /** The joints of the hair stand beside the head in the skeleton, not under it. */
  readonly looseHair?: boolean
  /** Shared poses that his build doesn't allow. */
  readonly blockedPoses?: readonly string[]
  /** The only shared poses that he keeps. His own are not affected. */
  readonly onlyPoses?: readonly string[]
  /** Surfaces that take so much work to deform, and so much memory, that he is spared at Minimal. */
  readonly denseRig?: boolean
  /** Her hips keep their shape as a thigh swings up. */
  readonly hipCorrected?: boolean
  /** All skin on her arms keeps its volume, unless her library names the meshes that do. */
  readonly wholeArms?: boolean
  /** Meshes that are skinned as one body. */
  readonly joinedMeshes?: readonly string[]
}

/** Of characters whose models tell no more than who they are. */
const TRAITS: ReadonlyMap<string | null | undefined, Traits> = new Map(
  Object.entries<Traits>({
    sarah: {
      clothes: 'sarah',
      portrait: 'sarah',
      longHair: true,
      ownRestingFingers: true,
      hipCorrected: true,
      wholeArms: true,
    },
    iselda: { clothes: 'iselda', portrait: 'iselda', looseHair: true },
    'ming-mei': { clothes: 'ming-mei', portrait: 'ming-mei', looseHair: true, browColour: '#65402d' },
    hugh: { clothes: 'hugh', face: 'hugh', portrait: 'hugh', denseRig: true, onlyPoses: ['Ps010.stand'] },
    zov: { portrait: 'zov', wholeArms: true },
    seraphim: { clothes: 'seraphim', portrait: 'seraphim', hipCorrected: true },
    father: {
      flattenedArms: true,
      borrowedClips: true,
      fingerlessStance: 'father-upright',
      hipStance: true,
      clothes: 'father',
      face: 'father',
      portrait: 'father',
      denseRig: true,
      blockedPoses: ['Ps011.stand', 'Ps012.stand', 'Ps013.stand', 'Ps015.stand', 'Ps004.sit'],
      slowSurfaces: true,
      joinedMeshes: ['Base_Body', 'Layered_sweater'],
    },
    tim: { borrowedClips: true, clothes: 'hugh', face: 'hugh', portrait: 'hugh', denseRig: true },
    'cute-cat': { cat: true },
  }),
)

const NONE: Traits = Object.freeze({})

/** What a model's library may tell of her itself, so that it holds whatever her id is. */
export type ToldTraits = Pick<
  Traits,
  'clothes' | 'portrait' | 'longHair' | 'ownRestingFingers' | 'hipCorrected'
>

/** What is special about the character of that id, and about her of whom a library tells more. */
export function traitsOf(characterId: string | null | undefined, told?: ToldTraits): Traits {
  const known = TRAITS.get(characterId) ?? NONE
  return told ? { ...known, ...told } : known
}
