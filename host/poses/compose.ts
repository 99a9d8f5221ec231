import type { ComposedPose, ComposeRequest } from '../../src/poses/studio/pose-studio'
import { solverForm, type WrittenPoseSpec } from '../../src/poses/written/written-pose'
import { likeliest } from '../mind/mind'
import { wantsIn } from '../mind/wants'
import { armsFor } from './aim'
import { byHerPose } from './by-her-pose'
import { changesMeant, isPlainStep, namesPart, type PoseChange } from './change'
import { inFull } from './follow-on'
import { isName, namedIn, partOf } from './known'
import { hangs } from './lay-over'
import {
  isWhole,
  mirrored,
  movesArms,
  movesLegs,
  NAMED_SIDES,
  NOTHING,
  OF_ARM,
  setsFeet,
  shapesHands,
  tellsBody,
} from './limbs'
import type { PosePart } from './read-poses'
import { revised } from './revise'
import { onHer, staysIn } from './stay'
import { isStep, stepped } from './step'
import { type HeardPose, poseIn, talkIn, together } from './told-pose'
import { written } from './written'

/** From here on a line is about her clothes, whatever it names beside them. */
const SURE = 0.75
/** From here on a line that tells no pose is talk: "party time" is as much a wish. */
const LIKELY = 0.3
const LONGEST = 40 // characters of a name

/** Small steps know how she is, and how far a little is. */
const BY_DEGREES =
  /\b(?:a (?:bit|little|touch|tad)|slightly|more|less|further|higher|lower(?! (?:your|it|the|them)\b)|wider|closer|too \w+)\b|^(?:and |do (?:it|that) |once )?again\b/i

/** "Stand up but leave your arms": what isn't told stays as it is, though she gets up for it. */
const KEPT =
  /,? (?:(?:but|and|while),? )?(?:leave|keep|leaving|keeping) (?:(?:your|the|both) )?(?:arms?|hands?|them)(?: (?:like (?:that|this)|(?:as|where) they are|there|the same|still|in place))?[.!]*$/i

const LOOKS = /^(?:(?:now|and|but) )*look\b/i

/** A written pose with what was told of it. What comes of that, such as a bend to where her hands go, is found anew each time. */
type ComposedSpec = WrittenPoseSpec & { readonly told?: PosePart }

export interface PoseWish extends ComposeRequest {
  readonly current?: ComposedSpec
  /** The small changes to the pose she is in that the words mean, where they were understood as such. */
  readonly changes?: readonly PoseChange[]
}

/**
 * Writes a pose for somebody's words, in place of a reasoning model: one that people know by name, one put together out
 * of what is said of limbs, height, lean and gaze, or the one that she is in with that changed. What her body can't do
 * of it is written anew when it comes back with what is wrong.
 */
export async function compose({ prompt, current, revise, changes }: PoseWish): Promise<ComposedPose> {
  if (revise) return answer(revised(revise.previous, revise.problems))
  const before = current && { ...toldOf(current), support: current.support, reply: undefined }
  if (before && changes) return answer(writtenOf(current.name, changes.reduce(stepped, before)))
  const wish = prompt.replace(KEPT, '')
  const all = await poseIn(before ? byHerPose(wish, before) : wish, before !== undefined)
  if (!all) return { ok: false, error: 'I don’t know that pose.' }
  const told = before && LOOKS.test(wish) && isPosed(before) ? faceOf(all) : all
  if (told.part.only === 'mirrors') {
    if (!before) return { ok: false, error: 'She isn’t in a pose yet.' }
    return answer(writtenOf(current.name, mirrored(before)))
  }
  const stays = before && (wish !== prompt || staysIn(before, told, isName(current.name)))
  const held = wish === prompt ? before : before && inPlace(before)
  const pose = stays
    ? together(
        held!,
        told.pieces.map((piece) => onHer(piece, before)),
        { sides: NOTHING },
      )
    : told.part
  const { reply = 'Like this?' } = pose
  const missed = told.missed.length > 0 ? ` I don’t know how to do “${told.missed.join('” and “')}”.` : ''
  return answer(writtenOf(told.name ?? titleOf(prompt), { ...pose, reply: reply + missed }))
}

const toldOf = (pose: ComposedSpec): PosePart => pose.told ?? partOf(pose)

/** How she is when a line is told. */
export interface HowSheIs {
  /** On both her feet. */
  readonly stands: boolean
  /** The written pose that she is in. */
  readonly current?: WrittenPoseSpec
  /** She is in it as it was written: what bears her there is known, and bears her after a small change too. */
  readonly isWritten?: boolean
}

/** Whether a line asks for a pose that is to be written: small steps from where she is would miss that. */
export async function asksForPose(line: string, { stands, current }: HowSheIs): Promise<boolean> {
  const told = await poseIn(line.replace(KEPT, ''), current !== undefined)
  if (!told) return false
  const isStep = told.pieces.length < (current ? 3 : 2) && BY_DEGREES.test(line)
  if (isStep && (!told.name || isPlainStep(line))) return false
  const { name, part, pieces } = told
  if (part.only === 'mirrors') return current !== undefined
  const isElsewhere = part.support !== undefined && part.support !== 'stand'
  if (isElsewhere || (name && isWhole(part)) || (part.support && !stands)) return true
  if (current && part.face && !tellsBody(part)) return true
  // Nobody wrote down how she sits.
  if (!stands && !current) return false
  const isOfLimbs = [movesArms, movesLegs, shapesHands, setsFeet].some((tells) => tells(part))
  // Turned so far that her head turns against it she is posed, and not just facing elsewhere.
  const isTurned = part.body?.turn !== undefined && part.head?.turn !== undefined
  return name !== null || pieces.length > 1 || isOfLimbs || isTurned
}

/** What a line asks of her pose. */
export interface AskedOfPose {
  /** The line with what it takes from the one before it. */
  readonly line: string
  /** It asks for a pose that is to be written. */
  readonly isPose: boolean
  /** Small changes to the one that she is in. */
  readonly changes?: readonly PoseChange[]
  /** What "a bit more" is about from now on. */
  readonly about: string
  /** It is for her clothes, though it may only name them. */
  readonly isOfClothes?: boolean
  /** It asks for nothing: it is only said to her. */
  readonly isTalk?: boolean
}

/** @param last What she was told before. */
export async function askedOfPose(line: string, how: HowSheIs, last = ''): Promise<AskedOfPose> {
  const whole = inFull(how.current ? byHerPose(line, toldOf(how.current)) : line, last)
  const [want, chance] = likeliest(await wantsIn(whole))
  const isOfClothes = /^(?:look|restyle)$/.test(want)
  // "Clothes for a walk with the dog" are no walk with him.
  // Nor is "put on lipstick" anything to wear: that is a pose by its very words.
  if (isOfClothes && chance > SURE && !(await namedIn(whole))?.isByHeart)
    return { line: whole, isPose: false, about: whole, isOfClothes }
  if (await asksForPose(whole, how)) return { line: whole, isPose: true, about: whole }
  const changes = (await changesMeant(whole, last)) ?? undefined
  // On her own two feet she turns aside for a bend, which from the front is hardly seen.
  const isBend = !how.current && how.stands && !last && changes?.every(({ what }) => what === 'torso down')
  if (isBend && (await poseIn(whole))?.part.aside) return { line: whole, isPose: true, about: whole }
  const isPose = how.isWritten === true && how.current !== undefined && changes?.every(isStep) === true
  // "Look up" tells how she is to be, and "a bit higher" only a step from where she is.
  const isTold = isPose && !BY_DEGREES.test(whole) && (await poseIn(whole)) !== null
  return {
    line: whole,
    isPose,
    changes: isTold ? undefined : changes,
    about: last && !namesPart(whole) ? last : whole,
    isOfClothes: isOfClothes && !changes,
    isTalk: !changes && (await talkIn(whole)) > LIKELY,
  }
}

/** Her arms or her legs do something that isn't just a mood: "look sad" is for her face then. */
const isPosed = (pose: PosePart): boolean =>
  !pose.isFeeling &&
  (isWhole(pose) || NAMED_SIDES.some((side) => pose.sides[side].shoulder && !hangs(pose.sides[side])))

/** A feeling as her face alone shows it; anything else as it is. */
function faceOf(told: HeardPose): HeardPose {
  const { isFeeling, face, head, reply } = told.part
  if (!isFeeling) return told
  const part = { face, head, reply, sides: NOTHING }
  return { ...told, name: null, part, pieces: [{ isNamed: false, part }] }
}

/** The same with her arms where they point in space, for her to get up without them. */
function inPlace(pose: PosePart): PosePart {
  const { body, spine, contacts = [] } = pose
  if (contacts.some(({ part }) => OF_ARM.test(part))) return pose
  return { ...pose, sides: armsFor(pose.sides, -(body?.lean ?? 0) - (spine?.bend ?? 0)) }
}

const writtenOf = (name: string, told: PosePart): ComposedSpec => ({ ...written(name, told), told })

const answer = (raw: WrittenPoseSpec): ComposedPose => ({
  ok: true,
  raw,
  spec: solverForm(raw),
  model: 'Composer',
})

function titleOf(words: string): string {
  const title = words.trim().replace(/[.!?]+$/, '')
  return (title.charAt(0).toUpperCase() + title.slice(1)).slice(0, LONGEST)
}
