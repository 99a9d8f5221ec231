import type { ComposedPose, ComposeRequest } from '../../src/poses/studio/pose-studio'
import { solverForm, type WrittenPoseSpec } from '../../src/poses/written/written-pose'
import { clamp } from '../../src/skeleton/easing'
import { changesMeant, namesPart, type PoseChange } from './change'
import { inFull } from './follow-on'
import { isKnown, partOf } from './known'
import { isWhole, laidOver, movesArms, movesBothArms, movesLegs, shapesHands, tellsBody } from './lay-over'
import { mirrored } from './on-side'
import { type PosePart, readPoses } from './read-poses'
import { revised } from './revise'
import { poseIn, type ToldPose } from './told-pose'

const LONGEST = 40 // characters of a name
const THIGHS_UP = 80 // degrees
/** How her knees are bent who sits on a chair (degrees). */
const ON_CHAIR = { least: 50, most: 110 }
const NECK = { turn: 66, up: -40, down: 10 } // degrees

/** What nobody tells of her: on her feet she rests on one leg and her arms hang, on a chair her hands lie on her lap. */
const AT_EASE: Readonly<Partial<Record<string, PosePart>>> = Object.fromEntries(
  readPoses('at-ease.txt').map(({ name, part }) => [name, part]),
)

/** A line that changes the pose she is in, and takes nothing of it away. */
const GOES_ON =
  /\b(?:also|too|as well|keep|still|now|stay|but|other|off|(?:left|right|with) (?:one|it))\b|^and\b/i
/** Small steps know how she is, and how far a little is. */
const BY_DEGREES =
  /\b(?:a (?:bit|little|touch|tad)|slightly|more|less|further|higher|lower|wider|closer|again|too)\b/i

const SEATED = /^sit_|^kneel/
const LIES = /^lie_/
const LOW = /knee|shin|foot/
const STANDS = /\bstand/i

/**
 * Writes a pose for somebody's words, in place of a reasoning model: one that people know by name, one put together out
 * of what is said of limbs, height, lean and gaze, or the one that she is in with that changed. What her body can't do
 * of it is written anew when it comes back with what is wrong.
 */
export async function compose({ prompt, current, revise }: ComposeRequest): Promise<ComposedPose> {
  if (revise) return answer(revised(revise.previous, revise.problems))
  const told = await poseIn(prompt)
  if (!told) return { ok: false, error: 'I don’t know that pose.' }
  const before = current && partOf({ ...current, reply: 'Like this?' })
  if (told.part.only === 'mirrors') {
    if (!before) return { ok: false, error: 'She isn’t in a pose yet.' }
    return answer(written(current.name, mirrored(before)))
  }
  const pose =
    before && staysIn(before, isKnown(current.name), told, prompt) ? laidOver(before, told.part) : told.part
  return answer(written(told.name ?? titleOf(prompt), pose))
}

/** How she is when a line is told. */
export interface HowSheIs {
  /** On both her feet. */
  readonly stands: boolean
  /** The written pose that she is in. */
  readonly current?: WrittenPoseSpec
}

/** Whether a line asks for a pose that is to be written: small steps from where she is would miss that. */
export async function asksForPose(line: string, { stands, current }: HowSheIs): Promise<boolean> {
  const told = BY_DEGREES.test(line) ? null : await poseIn(line)
  if (!told) return false
  const { name, part, pieces } = told
  if (part.only === 'mirrors') return current !== undefined
  const isElsewhere = part.support !== undefined && part.support !== 'stand'
  if (isElsewhere || (name && isWhole(part)) || (part.support && !stands)) return true
  // Nobody wrote down how she sits.
  if (!stands && !current) return false
  return name !== null || pieces > 1 || movesArms(part) || movesLegs(part) || shapesHands(part)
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
}

/** @param last What she was told before. */
export async function askedOfPose(line: string, how: HowSheIs, last = ''): Promise<AskedOfPose> {
  const whole = inFull(line, last)
  if (await asksForPose(whole, how)) return { line: whole, isPose: true, about: whole }
  const changes = (await changesMeant(whole, last)) ?? undefined
  return { line: whole, isPose: false, changes, about: last && !namesPart(whole) ? last : whole }
}

/** Whether a line changes the pose that she is in. Else it tells another one. */
function staysIn(
  before: PosePart,
  isKnownPose: boolean,
  { name, part, pieces }: ToldPose,
  line: string,
): boolean {
  const { support = 'stand' } = before
  if ((part.support ?? support) !== support || (name && (isWhole(part) || STANDS.test(line)))) return false
  // A sign of her hands is given as well on a seat, but nobody lies there saluting.
  if (part.only === 'bends' || SEATED.test(support) || !tellsBody(part)) return true
  if (GOES_ON.test(line)) return !name || !movesBothArms(part)
  if (LIES.test(support)) return !(name || movesLegs(part) || part.body)
  // What a pose with a name meant is over once she is told something else, unless her legs tell it.
  if (isWhole(before) && !name && !movesLegs(part)) return true
  return !(name || pieces > 1 || isKnownPose)
}

const answer = (raw: WrittenPoseSpec): ComposedPose => ({
  ok: true,
  raw,
  spec: solverForm(raw),
  model: 'Composer',
})

/** A pose as a reasoning model would write it. */
function written(name: string, told: PosePart): WrittenPoseSpec {
  const { contacts = [], body, sides: legs } = told
  // Nobody stands with both thighs up, except bent over them.
  const thighs = Math.min(legs.left.hip?.flexion ?? 0, legs.right.hip?.flexion ?? 0)
  const sits = thighs > THIGHS_UP && (body?.lean ?? 0) <= 0
  const knees = [legs.left.knee ?? 0, legs.right.knee ?? 0]
  const seat = knees.every((knee) => knee > ON_CHAIR.least && knee < ON_CHAIR.most)
    ? 'sit_chair'
    : 'sit_floor'
  const { support = sits ? seat : 'stand' } = told
  // Upright her hands don't get there.
  const bends = support === 'stand' && !body && !movesLegs(told) && contacts.some(({ on }) => LOW.test(on))
  const rest = AT_EASE[bends ? 'bent' : support]
  // Arms that nobody told of aren't where they are to stay.
  const own = told.only === 'turns hands' ? { ...told, only: undefined } : told
  const whole = rest ? laidOver(rest, own) : own
  const { sides, named: _, isFeeling: __, only: ___, looksHere, ...part } = whole
  const towards = looksHere && { head: facing(part) }
  return { mode: 'new', name, reply: 'Like this?', ...(sits && { support }), ...part, ...towards, ...sides }
}

/** Her head with its face towards the viewer, as far as her neck turns (degrees). */
function facing({ body, spine }: Pick<WrittenPoseSpec, 'body' | 'spine'>): WrittenPoseSpec['head'] {
  const [turned, bent] = [(body?.turn ?? 0) + (spine?.twist ?? 0), (body?.lean ?? 0) + (spine?.bend ?? 0)]
  return { turn: clamp(-turned, -NECK.turn, NECK.turn), nod: clamp(-bent, NECK.up, NECK.down) }
}

function titleOf(words: string): string {
  const title = words.trim().replace(/[.!?]+$/, '')
  return (title.charAt(0).toUpperCase() + title.slice(1)).slice(0, LONGEST)
}
