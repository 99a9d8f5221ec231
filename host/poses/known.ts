import { normalizeRequest } from '../../src/companion/normalize-request'
import { POSE_LIBRARY } from '../../src/poses/written/pose-library'
import type { WrittenPoseSpec } from '../../src/poses/written/written-pose'
import { likeliest, Mind } from '../mind/mind'
import { type Examples, examplesOf, writtenIn } from '../mind/read-examples'
import { Gists, type Told } from './gists'
import { type PosePart, readPoses } from './read-poses'

/** What words come nearest to: a pose that goes by a name, or how she holds one part of her. */
export interface Known {
  readonly name: string
  readonly part: PosePart
  readonly kind: 'pose' | 'part'
  /** How likely it is the one that is meant. */
  readonly chance: number
  /** It is asked for in just these words. */
  readonly isSaid: boolean
}

/** How a pose is asked for, whichever it is. "Look up" keeps its verb. */
const FRAME = new RegExp(
  `^(?:(?:now|try to|try|go|let's|can you|i want you to|i'd like you to) )*(?:${[
    "pretend(?: to be| to|(?: that)? you(?:'re| are))?(?: an?| the)?",
    "you(?:'re| are)(?: an?| the)?",
    "(?:act|pose|look|be|do)(?: like| as if| as)(?: you(?:'re| are))?(?: an?| the)?",
    '(?:be|do|strike|make|take|show me|give me)(?: an?| the)',
  ].join('|')}) `,
)
const ARTICLE = /^(?:an?|the) /
/** Which one of a pair does it changes nothing of what is done. */
export const SIDE =
  /\b(?:left|right) (?=(?:hand|arm|fist|finger|thumb|palm|elbow|shoulder|leg|foot|knee|thigh|hip|ear|eye|cheek|side)s?\b)/g

/** "Pretend to be a cat" is "cat", and "your left hand" is "your hand". */
const bare = (words: string): string => {
  const line = normalizeRequest(words)
  return line.replace(FRAME, '').replace(ARTICLE, '').replace(SIDE, '') || line
}

/** Those of the library that show a feeling. */
const FEELINGS: readonly string[] = ['surprised', 'victory', 'shy', 'scared']
/** Those that are done with her left side. */
const LEFT: readonly string[] = ['side-propped', 'tree-pose']

interface Entry {
  readonly name: string
  readonly said: readonly string[]
  readonly part: PosePart
  readonly kind: Known['kind']
}

/** An option of one word: a second one would name a kind of the first. */
const idOf = ({ kind, name }: Pick<Entry, 'kind' | 'name'>): string => `${kind}:${name}`.replaceAll(' ', '-')

const told: readonly Entry[] = [
  ...readPoses('known-poses.txt').map((pose) => ({ ...pose, kind: 'pose' as const })),
  ...readPoses('parts.txt').map((part) => ({ ...part, kind: 'part' as const })),
]
const asked = writtenIn('poses')
const taken = new Set(told.flatMap(({ said }) => said.map(bare)))

const ENTRIES: ReadonlyMap<string, Entry> = new Map(
  [
    ...POSE_LIBRARY.map(({ id, spec, description }) => ({
      name: spec.name ?? id,
      said: [description, ...(asked[id] ?? []).filter((wish) => !taken.has(bare(wish)))],
      part: {
        ...partOf(spec),
        ...(FEELINGS.includes(id) && { isFeeling: true as const }),
        ...(LEFT.includes(id) && { named: 'left' as const }),
      },
      kind: 'pose' as const,
    })),
    ...told,
  ].map((entry) => [idOf(entry), entry]),
)
const CHOICE: { readonly options: Record<string, string>; readonly examples: Examples } = {
  options: { ...Object.fromEntries([...ENTRIES.keys()].map((id) => [id, ''])), none: '' },
  examples: {
    ...Object.fromEntries([...ENTRIES].map(([id, { said }]) => [id, said.map(bare)])),
    none: examplesOf('no-poses').none,
  },
}

const GISTS = new Gists(
  // Of as many phrases for a part and for a pose the part is meant.
  [...ENTRIES.values()].reverse().flatMap((entry) => entry.said.map((line) => [bare(line), entry] as const)),
)

/** The pose, or the part of one, that words come nearest to. Null for no pose at all. */
export async function knownBy(words: string): Promise<Known | null> {
  const mind = await Mind.open()
  const said = bare(words)
  const [id, chance] = likeliest(await mind.chances(said, CHOICE))
  const entry = ENTRIES.get(id)
  if (!entry) return null
  const { name, part, kind } = entry
  return { name, part, kind, chance, isSaid: CHOICE.examples[id].includes(said) }
}

/** What a line tells, part by part. */
export const toldIn = (line: string): readonly Told<Pick<Known, 'name' | 'part' | 'kind'>>[] =>
  GISTS.read(line)

/** A written pose as one that others can be laid over. */
export function partOf({ mode, name, left = {}, right = {}, ...part }: WrittenPoseSpec): PosePart {
  return { ...part, sides: { left, right } }
}
