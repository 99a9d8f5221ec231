import type { ComposedPose, ComposeRequest } from '../../src/poses/studio/pose-studio'
import { solverForm, type WrittenPoseSpec } from '../../src/poses/written/written-pose'
import { poseMeant, written } from './named-poses'
import { partsIn } from './pose-parts'
import { joined, type PosePart } from './read-poses'
import { revised } from './revise'

/** From these chances on a name is taken for meant: at all, before anybody looks for small steps, and where pieces tell more. */
const CHANCE = Object.freeze({ meant: 0.42, certain: 0.6, whole: 0.95 })

/** What tells a pose piece by piece. */
const PIECES = /\b(?:and|with|while)\b|,/

/** A leg that is bent by more is part of the pose (degrees). */
const BENT = 28

const LONGEST = 40 // characters of a name

/**
 * Writes a pose for somebody's words, in place of a reasoning model: one that people know by name, one put together out
 * of what is said of limbs, height, lean and gaze, or the one that she is in with that changed. What her body can't do
 * of it is written anew when it comes back with what is wrong.
 */
export async function compose({ prompt, current, revise }: ComposeRequest): Promise<ComposedPose> {
  if (revise) return answer(revised(revise.previous, revise.problems))
  const [named, parts] = await Promise.all([poseMeant(prompt), partsIn(prompt)])
  // What is told piece by piece is more than the name that it reminds of.
  if (named && named.chance > (parts && PIECES.test(prompt) ? CHANCE.whole : CHANCE.meant))
    return answer(named.pose)
  if (!parts) return { ok: false, error: 'I don’t know that pose.' }
  // Whoever sits down or kneels doesn't keep the legs of the pose before.
  const changed = current && !parts.support ? joined(partOf(current), parts) : parts
  return answer(written(titleOf(prompt), changed))
}

/**
 * Whether a sentence is about how all of her is: small steps from where she is would miss that.
 * @param afterAnother Whether she shows a pose like that now: the next one takes its place.
 */
export async function namesKnownPose(prompt: string, afterAnother: boolean): Promise<boolean> {
  const named = await poseMeant(prompt)
  // What the library has her own rules know as well.
  if (named && named.chance > CHANCE.certain && !named.inLibrary) return afterAnother || isWhole(named.pose)
  return PIECES.test(prompt) && (await partsIn(prompt))?.support !== undefined
}

/** Her legs have a part in it. A sign of her hands can be given in any pose. */
function isWhole({ support, left, right }: WrittenPoseSpec): boolean {
  const isBent = [left, right].some((side) => Math.max(side?.knee ?? 0, side?.hip?.flexion ?? 0) > BENT)
  return support !== undefined || isBent
}

const answer = (raw: WrittenPoseSpec): ComposedPose => ({
  ok: true,
  raw,
  spec: solverForm(raw),
  model: 'Composer',
})

function partOf({ mode, name, reply, left = {}, right = {}, ...part }: WrittenPoseSpec): PosePart {
  return { ...part, sides: { left, right } }
}

function titleOf(words: string): string {
  const title = words.trim().replace(/[.!?]+$/, '')
  return (title.charAt(0).toUpperCase() + title.slice(1)).slice(0, LONGEST)
}
