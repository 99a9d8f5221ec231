import { normalizeRequest } from '../../src/companion/normalize-request'
import { POSE_LIBRARY, poseById } from '../../src/poses/written/pose-library'
import type { WrittenPoseSpec } from '../../src/poses/written/written-pose'
import { likeliest, Mind } from '../mind/mind'
import { examplesOf } from '../mind/read-examples'
import { type PosePart, readPoses } from './read-poses'

/** How a pose is asked for, whichever it is. */
const FRAME = new RegExp(
  `^(?:(?:now|try to|try|go|let's|can you|i want you to|i'd like you to) )*(?:${[
    "pretend(?: to be| to|(?: that)? you(?:'re| are))?",
    '(?:act|pose|stand|look|be|do|strike|make|take|hold|play)(?: like| as if| as)?',
  ].join('|')})(?: you(?:'re| are))?(?: an?| the)? `,
)

/** "Pretend to be a cat" is "cat". */
const bare = (words: string): string => normalizeRequest(words).replace(FRAME, '') || words

const NAMED = readPoses('known-poses.txt').map(({ name, said, part }) => ({
  name,
  said: said.map(bare),
  pose: written(name, part),
}))
const taken = new Set(NAMED.flatMap(({ said }) => said))

const POSES: ReadonlyMap<string, WrittenPoseSpec> = new Map([
  ...POSE_LIBRARY.map(({ id, spec }) => [id, spec] as const),
  ...NAMED.map(({ name, pose }) => [name, pose] as const),
])
const CHOICE = {
  options: {
    ...Object.fromEntries(POSE_LIBRARY.map(({ id, description }) => [id, description])),
    ...Object.fromEntries(NAMED.map(({ name }) => [name, name])),
    none: '',
  },
  examples: {
    ...Object.fromEntries(
      POSE_LIBRARY.map(({ id }) => [
        id,
        (examplesOf('poses')[id] ?? []).map(bare).filter((wish) => !taken.has(wish)),
      ]),
    ),
    ...Object.fromEntries(NAMED.map(({ name, said }) => [name, said])),
    none: examplesOf('no-poses').none,
  },
}

interface Meant {
  readonly pose: WrittenPoseSpec
  /** How likely it is the one that is meant. */
  readonly chance: number
  /** Of the library, which her own rules know as well. */
  readonly inLibrary: boolean
}

/** The pose whose name a sentence comes nearest to. Null for no pose at all. */
export async function poseMeant(sentence: string): Promise<Meant | null> {
  const mind = await Mind.open()
  const [name, chance] = likeliest(await mind.chances(bare(sentence), CHOICE))
  const pose = POSES.get(name)
  return pose ? { pose, chance, inLibrary: poseById(name) !== null } : null
}

/** A pose as a reasoning model would write it. */
export function written(name: string, { sides, named: _, ...part }: PosePart): WrittenPoseSpec {
  return { mode: 'new', name, reply: 'Like this?', ...part, ...sides }
}
