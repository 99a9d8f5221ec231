import { plain } from '../companion/normalize-request'
import type { MyPoseEntry } from '../poses/studio/pose-studio'
import { POSE_LIBRARY, type PoseLibraryEntry } from '../poses/written/pose-library'
import { conceptsOfOwn, type OwnPose, saidName, usablePoses } from './own-poses'
import { PHOTO_POSES } from './photo-poses'
import { conceptsOf, conceptWords, isClose, LIBRARY_TAGS, readConcepts } from './pose-concepts'
import { posesOfManner } from './pose-manners'
import {
  ABOUT_ME,
  AGAIN,
  CREATE,
  content,
  DETAIL,
  isAnyPose,
  isPraise,
  MINE,
  numberAsked,
} from './pose-words'
import { wantsOneHand } from './told-hands'
import { whereTo } from './where-to'

/** The pose last chosen by voice. */
export interface LastPose {
  readonly concepts: readonly string[]
  /** "preset:", "library:" or "mine:" and an id, or "made". */
  readonly ref: string
}

/** What she can choose from, and what she did last. */
export interface PoseChoices {
  readonly presets?: readonly OwnPose[]
  /** Newest first. */
  readonly mine?: readonly MyPoseEntry[]
  readonly last?: LastPose | null
  /** Her own pose that she has on; empty without one. */
  readonly current?: string
  readonly library?: readonly PoseLibraryEntry[]
  /** Nobody can make a pose from words: where none is quite what was asked for, the closest has to do. */
  readonly isAll?: boolean
}

/** Which pose answers a sentence: one that exists, or the reason why a new one is made. */
export interface PoseChoice {
  readonly concepts: readonly string[]
  readonly another: boolean
  /** A new pose is asked for. */
  readonly create?: true
  /** One of her own. */
  readonly preset?: string
  readonly presetLabel?: string
  readonly library?: string
  readonly mine?: string
  readonly mineName?: string
  /** My Poses were asked for and have nothing like it. */
  readonly mineMissing?: true
  /** The same, but another pose fits. */
  readonly noMine?: true
  /** A numbered pose that she doesn't have. */
  readonly numberMissing?: string
  /** She has only one such pose; she has some of what was asked for in no pose; or not together. */
  readonly made?: 'only' | 'missing' | 'combo'
  readonly only?: string
  readonly missing?: readonly string[]
  /** It has not all that was asked for, and none has more. */
  readonly nearest?: true
}

/** A pose that may answer. */
interface Candidate {
  readonly kind: 'preset' | 'library' | 'mine'
  readonly id: string
  readonly label: string
  readonly concepts: readonly string[]
}

/** What is asked for, as far as choosing among poses needs it. */
interface Wish {
  readonly concepts: readonly string[]
  readonly another: boolean
  readonly last: LastPose | null
  readonly current: string
  readonly number: number | null
  /** Library poses that are as she is to be: "cute", "cooler". */
  readonly manner: readonly string[]
}

/**
 * Chooses the pose that answers a sentence: one of her own, then the library's, then My Poses, and a new one only
 * when nothing fits. The same words and poses always give the same choice. Null when the words are not for choosing.
 */
export function choosePose(
  text: string,
  choices: PoseChoices & { readonly another?: boolean } = {},
): PoseChoice | null {
  const sentence = whereTo(text.replace(/\s+/g, ' ').trim())
  if (!sentence || ABOUT_ME.test(sentence)) return null
  const { last = null, current = '' } = choices
  const { found, rest } = readConcepts(sentence)
  const create = CREATE.test(sentence)
  const another = choices.another === true || (AGAIN.test(sentence) && !create)
  const mine = MINE.test(sentence) || namesMine(sentence, choices.mine)
  if (another && found.length === 0 && last?.ref === 'made' && !mine) return null

  // Whoever tells more than "another one" wants something else: "next scene: you've heard a burglar".
  const isMore = found.length === 0 && content(rest).filter((word) => !isPraise(word)).length > MOST_TOLD
  const concepts = found.length === 0 && another && !isMore ? (last?.concepts ?? []) : found
  const [, before] = last?.ref.split('library:') ?? []
  if (before && found.length === 0 && wantsOneHand(sentence))
    return { concepts: last?.concepts ?? [], another: false, library: before }
  const asked = { concepts, another }
  if (create) return { ...asked, create }
  const manner = posesOfManner(sentence)
  const wish: Wish = { ...asked, last, current, number: numberAsked(sentence), manner }
  const kept = savedPoses(choices)
  // What says that it is one of hers tells no name, and what stands among it may: "my Sunset pose".
  const words = content(rest.replace(FOR_WHOM, ' '))
  const called = poseCalled(sentence, choices.library)
  if (mine) {
    const answer = fromMine(kept, words, wish)
    if (answer) return { ...asked, ...answer }
  }
  if (concepts.length === 0) {
    const named = byName([...ownPoses(choices), ...kept], words)
    if (named) return { ...asked, ...taken(named) }
    if (called) return { ...asked, library: called }
    const isNext = another && last !== null && words.every(isPraise)
    return isNext || isAnyPose(rest, words) ? { ...asked, ...anyPose(choices, wish) } : null
  }
  if (called && having(ownPoses(choices), concepts).length === 0) return { ...asked, library: called }
  if (DETAIL.test(rest) && !choices.isAll) return null
  const answer = byConcepts(choices, kept, wish, mine)
  // "A bit more relaxed", after the only pose at the wall: how she is to be counts more than where.
  const isFree = answer.made === 'only' && found.length === 0 && manner.length > 0
  return isFree
    ? { another, concepts: [], ...anyPose(choices, { ...wish, concepts: [] }) }
    : { ...asked, ...answer }
}

const MOST_TOLD = 2 // words

/** "Strike a pose for my friends". */
const FOR_WHOM = /\bfor (?:me|us|(?:my|our|the) [\w-]+)(?= *[.!]*$)/

const ASKING =
  /^(?:(?:(?:can|could|would|will) you|please|now|do|strike|take|make|try|show me|give me|let me see) )*(?:(?:an?|the|your) )?/
const wholeName = (text: string) =>
  plain(text)
    .toLowerCase()
    .replace(/[^a-z]+/g, ' ')
    .trim()
    .replace(/ (?:pose|please|for me|now)$/, '')
    .replace(ASKING, '')

/** The pose of the library whose own name is all that is said: "propped on an elbow", "do a star jump". */
function poseCalled(sentence: string, library = POSE_LIBRARY): string | null {
  const name = wholeName(sentence)
  return library.find(({ spec }) => name !== '' && wholeName(spec.name ?? '') === name)?.id ?? null
}

/** Whether a sentence can mean nothing but a pose of the library. "Shrug" may be a move, "the shrug pose" is none. */
export const namesPose = (sentence: string, { library }: PoseChoices): boolean =>
  (wholeName(sentence).includes(' ') || /\bpose\b/i.test(sentence)) && poseCalled(sentence, library) !== null

/** Whether a sentence asks for one of My Poses by its name alone: "do my victory". */
export function namesMine(sentence: string, mine: readonly MyPoseEntry[] = []): boolean {
  const words = content(sentence).join()
  return words !== '' && /\bmy\b/i.test(sentence) && mine.some(({ name }) => content(name).join() === words)
}

type Answer = Omit<PoseChoice, 'concepts' | 'another'>

const ownPoses = ({ presets = [] }: PoseChoices): readonly Candidate[] =>
  usablePoses(presets).map((pose) => ({
    kind: 'preset',
    id: pose.id,
    label: saidName(pose),
    concepts: conceptsOfOwn(pose),
  }))

const libraryPoses = ({ library = POSE_LIBRARY }: PoseChoices): readonly Candidate[] =>
  library.flatMap(({ id, spec }) => {
    const concepts = LIBRARY_TAGS.get(id)
    return concepts ? [{ kind: 'library', id, label: spec.name ?? id, concepts }] : []
  })

const savedPoses = ({ mine = [] }: PoseChoices): readonly Candidate[] =>
  mine
    .filter(({ id, name }) => id && name)
    .map(({ id, name, prompt = '' }) => ({
      kind: 'mine',
      id,
      label: name,
      concepts: conceptsOf(`${name} ${prompt}`),
    }))

/** Answers words that name My Poses. Null when other poses may still answer. */
function fromMine(kept: readonly Candidate[], words: readonly string[], wish: Wish): Answer | null {
  const { concepts } = wish
  const named = concepts.length > 0 ? having(kept, concepts) : kept.filter((pose) => isNamed(pose, words))
  const any = concepts.length === 0 && words.every(isPraise)
  const pool = named.length === 0 && any ? kept : named
  if (pool.length > 0) return pickFrom(pool, wish)
  return concepts.length === 0 ? { mineMissing: true } : null
}

function byConcepts(
  choices: PoseChoices,
  kept: readonly Candidate[],
  wish: Wish,
  mineNamed: boolean,
): Answer {
  const { concepts, number } = wish
  const hers = ownPoses(choices)
  const library = libraryPoses(choices)
  const extra = ({ concepts: has }: Candidate) =>
    has.filter((id) => isClose(id) && !concepts.includes(id)).length
  const suits = ({ id }: Candidate) => Number(wish.manner.includes(id))
  const fitting = [
    ...having(hers, concepts),
    ...having(library, concepts).toSorted((a, b) => extra(a) - extra(b)),
  ].toSorted((a, b) => suits(b) - suits(a))
  if (fitting.length > 0) {
    const answer = pickFrom(fitting, wish)
    const label = answer.presetLabel ?? ''
    return {
      ...answer,
      ...(mineNamed && { noMine: true }),
      ...(number !== null &&
        !answer.made &&
        labelNumber(label) !== number && { numberMissing: numbered(concepts, number) }),
    }
  }
  const saved = having(kept, concepts)
  if (saved.length > 0) return pickFrom(saved, wish)
  const all = [...hers, ...library, ...kept]
  const shared = ({ concepts: has }: Candidate) => concepts.filter((id) => has.includes(id)).length
  const [nearest] = choices.isAll ? all.toSorted((a, b) => shared(b) - shared(a) || extra(a) - extra(b)) : []
  if (nearest && shared(nearest) > 0) return { ...taken(nearest), nearest: true }
  const missing = concepts.filter((id) => !all.some((pose) => pose.concepts.includes(id)))
  return { made: missing.length > 0 ? 'missing' : 'combo', missing }
}

/** "Strike a pose" leaves it to her: what a photographer might choose, and another one each time. */
function anyPose(choices: PoseChoices, wish: Wish): Answer {
  const { manner } = wish
  const all = libraryPoses(choices)
  const library =
    manner.length > 0
      ? manner.flatMap((wanted) => all.find(({ id }) => id === wanted) ?? [])
      : all.filter(({ id, concepts }) => PHOTO_POSES.includes(id) && concepts.some(isClose))
  const poses = library.length > 0 ? library : ownPoses(choices)
  return poses.length > 0 ? pickFrom(poses, { ...wish, another: true }) : {}
}

const having = (poses: readonly Candidate[], concepts: readonly string[]) =>
  poses.filter((pose) => concepts.every((id) => pose.concepts.includes(id)))

const byName = (poses: readonly Candidate[], words: readonly string[]): Candidate | null =>
  poses.find((pose) => isNamed(pose, words)) ?? null

function isNamed({ kind, label }: Candidate, words: readonly string[]): boolean {
  const name = content(kind === 'preset' ? label.replace(/\d/g, '') : label)
  return name.length > 0 && name.every((word) => words.includes(word))
}

/** Picks one, or has a new one made when the only one that fits is on her already. */
function pickFrom(poses: readonly Candidate[], wish: Wish): Answer {
  const picked = pick(poses, wish)
  return picked ? taken(picked) : { made: 'only', only: poses[0].label }
}

function pick(
  poses: readonly Candidate[],
  { concepts, another, last, current, number }: Wish,
): Candidate | null {
  const asked =
    number === null
      ? undefined
      : poses.find(({ kind, label }) => kind === 'preset' && labelNumber(label) === number)
  if (asked || !another) return asked ?? poses[0]
  const ref = last && last.concepts.join() === concepts.join() ? last.ref : ''
  const chosen = poses.findIndex(({ kind, id }) => `${kind}:${id}` === ref)
  const place = chosen >= 0 ? chosen : poses.findIndex(({ kind, id }) => kind === 'preset' && id === current)
  if (poses.length === 1 && place === 0) return null
  return poses[(place + 1) % poses.length]
}

function taken({ kind, id, label }: Candidate): Answer {
  if (kind === 'preset') return { preset: id, presetLabel: label }
  return kind === 'mine' ? { mine: id, mineName: label } : { library: id }
}

/** The number that a label ends with. */
function labelNumber(label: string): number | null {
  const [digits] = /\d+(?=\s*$)/.exec(label) ?? []
  return digits ? Number(digits) : null
}

/** How a numbered pose would be called: "Standing 7". */
function numbered([first]: readonly string[], number: number): string {
  const words = conceptWords([first])
  return `${words.charAt(0).toUpperCase()}${words.slice(1)} ${number}`
}
