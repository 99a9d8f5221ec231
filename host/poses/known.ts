import { readFileSync } from 'node:fs'
import { normalizeRequest } from '../../src/companion/normalize-request'
import { POSE_LIBRARY } from '../../src/poses/written/pose-library'
import type { WrittenPoseSpec } from '../../src/poses/written/written-pose'
import { type Choice, chancesOf, likeliest } from '../mind/mind'
import { examplesOf } from '../mind/read-examples'
import { Gists, type Told } from './gists'
import { type KnownPose, type PosePart, readPoses } from './read-poses'

/** What words come nearest to: a pose that goes by a name, or how she holds one part of her. */
export interface Known extends KnownPose {
  /** How likely it is the one that is meant. */
  readonly chance: number
  /** The words are its very name. */
  readonly isCalled?: true
  /** They are what somebody wrote down for it, whatever else people may mean by them. */
  readonly isByHeart: boolean
}

/** How a pose is asked for, whichever it is. "Look up" keeps its verb. */
const FRAME = new RegExp(
  `^(?:(?:now|try to|try|go|let's|can you|i want you to|i'd like you to) )*(?:${[
    "pretend(?: to be| to|(?: that)? you(?:'re| are))?(?: an?| the)?",
    "you(?:'re| are)(?: an?| the)?",
    "(?:act|pose|look|be|do|stand)(?: like| as if| as)(?: you(?:'re| are))?(?: an?| the)?",
    '(?:be|do|strike|make|take|show me|give me)(?: an?| the)',
    '(?:mime|imitate)(?: an?| the)?',
  ].join('|')}) `,
)
const ARTICLE = /^(?:an?|the) /
/** "Like somebody who's seasick" is "seasick", and her keys are yours. */
const SOMEBODY =
  /^(?:like |as if |as )?(?:somebody|someone|a (?:person|woman|man|girl|boy|guy)) (?:who(?:'s|'d)? |that(?:'s)? )?(?:(?:is|was|are) )?/
const YOU = /^(?:you (?!are\b)|be |feel )/
const THEIR = /\b(?:her|his|their|its|one's)\b/g
/** Which one of a pair does it changes nothing of what is done. */
export const SIDE =
  /\b(?:left|right) (?=(?:hand|arm|fist|finger|thumb|palm|elbow|shoulder|leg|foot|knee|thigh|hip|ear|eye|cheek|side)s?\b)/g

/** "Pretend to be a cat" is "cat", and "your left hand" is "your hand". */
const withoutFrame = (words: string): string => {
  const line = normalizeRequest(words)
  const told = line.replace(FRAME, '').replace(SOMEBODY, '').replace(YOU, '').replace(THEIR, 'your')
  return told.replace(ARTICLE, '').replace(SIDE, '') || line
}

/** Those of the library that show a feeling. */
const FEELINGS: readonly string[] = ['surprised', 'victory', 'shy', 'scared']
/** Those that are done with her left side. */
const LEFT: readonly string[] = ['side-propped', 'tree-pose']
/** Those that are a sign of her hands. */
const SIGNS: readonly string[] = [
  'hands-on-hips',
  'hands-behind-head',
  'arms-crossed',
  'point-at-viewer',
  'wave',
  'shrug',
  'hand-on-heart',
]

const NAMED = readPoses('known-poses.txt')
const PARTS = readPoses('parts.txt')
const asked = examplesOf('poses')
const taken = new Set([...NAMED, ...PARTS].flatMap(({ said }) => said.map(withoutFrame)))
const LIBRARY = POSE_LIBRARY.map(
  ({ id, spec, description }): KnownPose => ({
    name: spec.name ?? id,
    said: [description, ...(asked[id] ?? []).filter((wish) => !taken.has(withoutFrame(wish)))],
    part: {
      ...partOf(spec),
      ...(FEELINGS.includes(id) && { isFeeling: true as const }),
      ...(SIGNS.includes(id) && { isSign: true as const }),
      ...(LEFT.includes(id) && { named: 'left' as const }),
    },
  }),
)

const GISTS = new Gists(PARTS.flatMap((part) => part.said.map((line) => [withoutFrame(line), part] as const)))

/** What a line tells of her limbs, part by part. */
export const toldIn = (line: string): readonly Told<KnownPose>[] => GISTS.read(line)

/** What a line of other things gives to the likeliest pose. */
const STRAY = 0.05

/** The chance of a pose whose very name is said. A whole line that is known by heart goes before a name in it. */
const CALLED_OUT = 0.9

const idOf = ({ name }: KnownPose): string => name.replaceAll(' ', '-')

/** The choice among some poses, or none of them. */
const among = (known: readonly KnownPose[], learned: string) => ({
  learned,
  examples: {
    ...Object.fromEntries(known.map((pose) => [idOf(pose), pose.said.map(withoutFrame)])),
    none: examplesOf('no-poses').none,
  },
})

/** Tells which of some poses is meant by words, if any is. */
function telling(known: readonly KnownPose[], choice: Choice): (words: string) => Promise<Known | null> {
  const entries = new Map(known.map((pose) => [idOf(pose), pose]))
  return async (words) => {
    const chances = await chancesOf(withoutFrame(words), choice)
    const [id, chance] = likeliest(chances)
    const pose = entries.get(id)
    if (!pose) return null
    if (chance === 1) return { ...pose, chance, isByHeart: true }
    const rival = Math.max(
      ...[...chances].map(([other, its]) => (other === id || other === 'none' ? 0 : its)),
    )
    // Among hundreds each gets a little: what counts is how far the first is ahead of the next, and of none.
    return {
      ...pose,
      chance: chance / (chance + rival + chances.get('none')! + STRAY),
      isByHeart: false,
    }
  }
}

/** What else people say, by the name of the pose. */
const WORDINGS: ReadonlyMap<string, readonly string[]> = new Map(
  [...readFileSync(new URL('wordings.txt', import.meta.url), 'utf8').matchAll(/^([^:\n]+): (.+)$/gm)].map(
    ([, name, said]) => [name, said.split(' / ')],
  ),
)

const BY_NAME = [...LIBRARY, ...NAMED].map((pose) => ({
  ...pose,
  said: [...pose.said, ...(WORDINGS.get(pose.name) ?? [])],
}))
/** "Hands on your hips" is "Hands on hips". */
const called = (words: string): string => withoutFrame(words).replaceAll('your ', '')
const CALLED: ReadonlyMap<string, KnownPose> = new Map(BY_NAME.map((pose) => [called(pose.name), pose]))

/** "Vampire pose" is "vampire"; the eagle pose has a name of its own, and is no eagle. */
const KIND = /(?:'s)? (?:pose|stance|position|posture)$/

function poseCalled(words: string): KnownPose | undefined {
  const name = called(words)
  const names = [name, name.replace(KIND, ' pose'), name.replace(KIND, '')]
  return names.flatMap((one) => CALLED.get(one) ?? []).at(0)
}

const isAmong = (words: string, { said }: KnownPose): boolean =>
  said.some((line) => withoutFrame(line) === withoutFrame(words))

/** Whether words are the very name of a pose. */
export const isName = (words: string): boolean => poseCalled(words) !== undefined

export const POSE_NAMES = among(BY_NAME, 'pose-names')
export const POSE_PARTS = among(PARTS, 'pose-parts')

const nearestIn = telling(BY_NAME, POSE_NAMES)

/** The pose by its name that words come nearest to. Null for none at all. */
export async function namedIn(words: string): Promise<Known | null> {
  const own = poseCalled(words)
  if (own) return { ...own, chance: CALLED_OUT, isCalled: true, isByHeart: isAmong(words, own) }
  const nearest = await nearestIn(words)
  const other = KIND.test(words) ? await nearestIn(words.replace(KIND, '')) : null
  return other && other.chance > (nearest?.chance ?? 0) ? other : nearest
}

/** The same for how she holds a part of her, which has no name. */
export const partIn = telling(PARTS, POSE_PARTS)

/** A written pose as one that others can be laid over. */
export function partOf({ mode, name, left = {}, right = {}, ...part }: WrittenPoseSpec): PosePart {
  return { ...part, sides: { left, right } }
}
