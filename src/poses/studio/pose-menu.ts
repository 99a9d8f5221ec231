/**
 * Sorts the library's poses into titled sections and picks the stick figure for a pose's card.
 * Sections and figures are separate tables that share only the pose ids, so a new library pose
 * needs an entry in each. Without a figure of its own it is matched by the words of its name and
 * id, and failing that it gets the standing figure.
 */
export interface PoseSection {
  readonly title: string
  readonly ids: readonly string[]
}

/** The sections of the pose library. A pose in none of them belongs under `MORE_POSES`. */
export const POSE_GROUPS: readonly PoseSection[] = Object.freeze([
  {
    title: 'Standing',
    ids: [
      'contrapposto',
      'hands-on-hips',
      'arms-crossed',
      'hand-to-chin',
      'point-at-viewer',
      'wave',
      'arms-overhead',
      'hands-behind-head',
      'wall-lean',
      'over-shoulder',
      'tree-pose',
      'warrior-two',
      'bow',
    ],
  },
  {
    title: 'Sitting & Kneeling',
    ids: [
      'cross-legged',
      'chair',
      'hug-knees',
      'legs-out-lean-back',
      'seiza',
      'kneel',
      'proposal',
      'deep-squat',
      'superhero-landing',
    ],
  },
  { title: 'Lying', ids: ['lie-back', 'side-propped'] },
  { title: 'Action', ids: ['running', 'lunge', 'star-jump', 'disco'] },
  { title: 'Feelings', ids: ['shrug', 'hand-on-heart', 'surprised', 'victory', 'shy', 'scared'] },
])

export const MORE_POSES = 'More'

/** The app draws these figures by name. */
const FIGURES: ReadonlyMap<string, readonly string[]> = new Map([
  ['stand', ['contrapposto', 'hands-on-hips', 'wall-lean', 'over-shoulder', 'hands-behind-head']],
  ['still', ['arms-crossed', 'shy']],
  ['think', ['hand-to-chin']],
  ['point', ['point-at-viewer']],
  ['wave', ['wave']],
  ['bigwave', ['arms-overhead', 'tree-pose', 'warrior-two']],
  ['bow', ['bow', 'kneel', 'proposal', 'seiza', 'superhero-landing']],
  ['sit', ['cross-legged', 'chair', 'hug-knees', 'legs-out-lean-back', 'deep-squat']],
  ['lie', ['lie-back', 'side-propped']],
  ['walk', ['running', 'lunge']],
  ['jump', ['star-jump', 'victory']],
  ['dance', ['disco']],
  ['confuse', ['shrug', 'surprised', 'scared']],
  ['heart', ['hand-on-heart']],
])

/** For poses outside the library, by words anywhere in the name. The first that fits counts. */
const FIGURE_WORDS: readonly (readonly [RegExp, string])[] = [
  [/lie|lying|sleep|nap|rest/, 'lie'],
  [/sit|seat|crouch|squat|chair|curl/, 'sit'],
  [/kneel|bow|beg/, 'bow'],
  [/jump|hop|leap|victory|cheer/, 'jump'],
  [/wave|hello|hi\b/, 'wave'],
  [/run|walk|stride|lunge/, 'walk'],
  [/dance|disco/, 'dance'],
  [/think|chin|ponder/, 'think'],
  [/point/, 'point'],
  [/heart|love/, 'heart'],
  [/shrug|surprise|scare|confus/, 'confuse'],
]

/** The stick figure on a pose's card. */
export function poseGlyph(id = '', name = ''): string {
  // A listed id wins over anything the name says: `kneel` gives `bow` whatever the pose is called.
  for (const [figure, ids] of FIGURES) if (ids.includes(id)) return figure
  const text = `${name} ${id}`.toLowerCase()
  // The order of the list settles names with several matches: “Jump from a chair” gives `sit`,
  // because that row is tested before the one for `jump`. With neither name nor id nothing
  // matches, which leaves `stand`.
  return FIGURE_WORDS.find(([words]) => words.test(text))?.[1] ?? 'stand'
}
