import type { ComposedPose, ComposeRequest } from '../../src/poses/studio/pose-studio'
import { solverForm, type WrittenPoseSpec, type WrittenSide } from '../../src/poses/written/written-pose'
import { clamp } from '../../src/skeleton/easing'
import { changesMeant, namesPart, type PoseChange } from './change'
import { OF_ARM, pointing, SIDES } from './fit-part'
import { inFull } from './follow-on'
import { isKnown, partOf } from './known'
import { isWhole, laidOver, movesArms, movesLegs, shapesHands, tellsBody } from './lay-over'
import { mirrored } from './on-side'
import { type PosePart, readPoses } from './read-poses'
import { revised } from './revise'
import { isStep, stepped } from './step'
import { poseIn, type ToldPose } from './told-pose'

const LONGEST = 40 // characters of a name
const THIGHS_UP = 80 // degrees
/** How her knees are bent who sits on a chair (degrees). */
const ON_CHAIR = { least: 50, most: 110 }
const HEAD_BACK = -15
/** So much of what she is told, by its angle, she does already. */
const AGAIN = 0.8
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
  /\b(?:a (?:bit|little|touch|tad)|slightly|more|less|further|higher|lower(?! (?:your|it|the|them)\b)|wider|closer|again|too \w+)\b/i

const SEATED = /^sit_|^kneel/
const LIES = /^lie_/
/** Folded by less her hips are as good as straight (degrees). */
const FOLDED = 40
/** What is asked for as a whole pose, and not as a sign to be given in hers. */
const STANDS = /\bstand|\b(?:pose|act|look) (?:like|as)\b|^(?:be|pretend)\b/i

export interface PoseWish extends ComposeRequest {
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
  const before = current && partOf({ ...current, reply: 'Like this?' })
  if (before && changes) return answer(written(current.name, changes.reduce(stepped, before)))
  const told = await poseIn(prompt)
  if (!told) return { ok: false, error: 'I don’t know that pose.' }
  if (told.part.only === 'mirrors') {
    if (!before) return { ok: false, error: 'She isn’t in a pose yet.' }
    return answer(written(current.name, mirrored(before)))
  }
  const pose =
    before && staysIn(before, isKnown(current.name), told, prompt)
      ? laidOver(before, told.name ? told.part : pointing(farther(told.part, before), before))
      : told.part
  return answer(written(told.name ?? titleOf(prompt), pose))
}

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
  const told = BY_DEGREES.test(line) ? null : await poseIn(line)
  if (!told) return false
  const { name, part, pieces } = told
  if (part.only === 'mirrors') return current !== undefined
  const isElsewhere = part.support !== undefined && part.support !== 'stand'
  if (isElsewhere || (name && isWhole(part)) || (part.support && !stands)) return true
  if (current && part.face && !tellsBody(part)) return true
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
  const isPose = how.isWritten === true && how.current !== undefined && changes?.every(isStep) === true
  // "Look up" tells how she is to be, and "a bit higher" only a step from where she is.
  const isTold = isPose && !BY_DEGREES.test(whole) && (await poseIn(whole)) !== null
  return {
    line: whole,
    isPose,
    changes: isTold ? undefined : changes,
    about: last && !namesPart(whole) ? last : whole,
  }
}

/** Whether a line changes the pose that she is in. Else it tells another one. */
function staysIn(before: PosePart, isKnownPose: boolean, { name, part }: ToldPose, line: string): boolean {
  const { support = 'stand' } = before
  if ((part.support ?? support) !== support || (name && (isWhole(part) || STANDS.test(line)))) return false
  if (LIES.test(support) && part.body) return false
  if (part.only || !tellsBody(part) || SEATED.test(support) || GOES_ON.test(line)) return true
  // A sign of her hands is given as well on a seat, but nobody lies there saluting.
  if (name) return !isKnownPose && !LIES.test(support)
  return !(movesArms(part) && movesLegs(part))
}

/** Told again she goes farther: "lean forward" is more of a lean for her who leans already. */
function farther(part: PosePart, before: PosePart): PosePart {
  const more = <Angles extends object>(told: Angles | undefined, had: object = {}): Angles | undefined =>
    told &&
    (Object.fromEntries(
      Object.entries(told).map(([name, angle]) => {
        const from = had[name as keyof typeof had] ?? 0
        return [name, Math.abs(from) > AGAIN * Math.abs(angle) && from * angle > 0 ? from + angle / 2 : angle]
      }),
    ) as Angles)
  const { body, spine, head } = part
  return {
    ...part,
    body: more(body, before.body),
    spine: more(spine, before.spine),
    head: more(head, before.head),
  }
}

const answer = (raw: WrittenPoseSpec): ComposedPose => ({
  ok: true,
  raw,
  spec: solverForm(raw),
  model: 'Composer',
})

/** A pose as a reasoning model would write it. */
function written(name: string, told: PosePart): WrittenPoseSpec {
  const { body, sides: legs } = told
  // Nobody stands with both thighs up, except bent over them.
  const thighs = Math.min(legs.left.hip?.flexion ?? 0, legs.right.hip?.flexion ?? 0)
  const sits = thighs > THIGHS_UP && (body?.lean ?? 0) <= 0
  const knees = [legs.left.knee ?? 0, legs.right.knee ?? 0]
  const seat = knees.every((knee) => knee > ON_CHAIR.least && knee < ON_CHAIR.most)
    ? 'sit_chair'
    : 'sit_floor'
  const { support = sits ? seat : 'stand' } = told
  // Arms that nobody told of aren't where they are to stay.
  const own = told.only === 'turns hands' ? { ...told, only: undefined } : told
  const ease = AT_EASE[support]
  const {
    sides,
    named: _,
    isFeeling: __,
    only: ___,
    looksHere,
    aside,
    ...rest
  } = reaching(ease ? laidOver(pointing(ease, own), own) : own, support)
  const part = aside && rest.body?.turn === undefined ? turnedAside(rest, aside) : rest
  const towards = looksHere && { head: facing(part) }
  // With her head thrown back her hands lie higher on it.
  const isBack = (part.head?.nod ?? 0) < HEAD_BACK
  const contacts = [
    ...(part.contacts ?? []).map((touch) =>
      isBack && touch.on === 'back_of_head' ? { ...touch, on: 'head_top' } : touch,
    ),
    ...laidDown({ ...part, sides }, support),
  ]
  return {
    mode: 'new',
    name,
    reply: 'Like this?',
    ...(sits && { support }),
    ...part,
    ...towards,
    ...sides,
    contacts,
  }
}

/** Upright her hands don't get down to her knees or to the floor, nor to her thighs while she kneels. */
function reaching(pose: PosePart, support: string): PosePart {
  const { contacts = [], sides, body, head } = pose
  const hands = contacts.filter(({ part }) => /hand/.test(part))
  const isFolded = ({ hip, foot }: WrittenSide) => (hip?.flexion ?? 0) > FOLDED || foot === 'off'
  const place = hands.some(({ on }) => on === 'floor') ? 'floor' : 'knees'
  const low = support === 'kneel' ? /thigh|knee/ : /knee|shin|foot/
  const isTooFar = hands.some(
    ({ on }) => low.test(on) && !isFolded(sides[on.startsWith('left') ? 'left' : 'right']),
  )
  const bent = AT_EASE[`${support}, hands on the ${place}`]
  if (!bent || (place === 'knees' && !isTooFar) || (body?.lean ?? 0) > FOLDED) return pose
  return laidOver(pose, { ...bent, head: { ...bent.head, ...head } })
}

/** Her limbs that lie on the floor with her, or with her seat: by their angles alone they would be held over it. */
function laidDown(
  { sides, contacts = [] }: PosePart,
  support: string,
): NonNullable<WrittenPoseSpec['contacts']> {
  const lies = support === 'lie_back'
  if (!lies && support !== 'sit_floor') return []
  return SIDES.flatMap((side) => {
    const { shoulder: { raise = 0, dir = 90 } = {}, elbow = 0, hip = {}, knee = 0, foot } = sides[side]
    const isFree = (limb: RegExp) => !contacts.some(({ part }) => part.startsWith(side) && limb.test(part))
    const armLies = elbow < FOLDED && (raise < FOLDED || Math.abs(dir - 90) < FOLDED)
    const isUnderHead = contacts.some(({ part, on }) => part === `${side}_hand` && on === 'back_of_head')
    const { flexion = 0, abduction = 0 } = hip
    const legLies = lies ? flexion < 2 * FOLDED : abduction < FOLDED / 2 || knee < FOLDED
    const limbs = [
      [lies && armLies && isFree(OF_ARM), 'hand'],
      [lies && isUnderHead, 'elbow'],
      [legLies && foot !== 'off' && isFree(/foot|heel/), knee < FOLDED ? 'heel' : 'foot'],
    ] as const
    return limbs.flatMap(([isDown, part]) => (isDown ? [{ part: `${side}_${part}`, on: 'floor' }] : []))
  })
}

/** Turned for a lean to be seen, she still minds the viewer. */
const turnedAside = <Part extends Pick<WrittenPoseSpec, 'body' | 'head'>>(
  part: Part,
  aside: number,
): Part => ({
  ...part,
  body: { ...part.body, turn: aside },
  head: { turn: -aside / 2, ...part.head },
})

/** Her head with its face towards the viewer, as far as her neck turns (degrees). */
function facing({ body, spine }: Pick<WrittenPoseSpec, 'body' | 'spine'>): WrittenPoseSpec['head'] {
  const [turned, bent] = [(body?.turn ?? 0) + (spine?.twist ?? 0), (body?.lean ?? 0) + (spine?.bend ?? 0)]
  return { turn: clamp(-turned, -NECK.turn, NECK.turn), nod: clamp(-bent, NECK.up, NECK.down) }
}

function titleOf(words: string): string {
  const title = words.trim().replace(/[.!?]+$/, '')
  return (title.charAt(0).toUpperCase() + title.slice(1)).slice(0, LONGEST)
}
