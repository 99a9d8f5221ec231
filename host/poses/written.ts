import type { WrittenPoseSpec } from '../../src/poses/written/written-pose'
import { gazeOf, pointing } from './aim'
import { laidOver } from './lay-over'
import {
  armIn,
  both,
  legIn,
  legsOver,
  NAMED_SIDES,
  type NamedSide,
  NOTHING,
  OF_ARM,
  type Touch,
} from './limbs'
import { type PosePart, readPoses } from './read-poses'

const HEAD_BACK = -15
/** Where hands on her head go as she throws it back. */
const HIGHER: Readonly<Record<string, string>> = { back_of_head: 'head_top', nape: 'back_of_head' }

/** What nobody tells of her: on her feet she rests on one leg and her arms hang, on a chair her hands lie on her lap. */
const AT_EASE: Readonly<Partial<Record<string, PosePart>>> = Object.fromEntries(
  readPoses('at-ease.txt').map(({ name, part }) => [name, part]),
)

/** Where her arms hang if nobody says anything of them. */
const UPRIGHT = /^(?:crouch|kneel|sit|lean)/
const ARMS_HANGING: PosePart = { sides: both((side) => armIn(AT_EASE.stand!.sides[side])) }

/** Turned by more she has her back to the viewer, and with her head turned by more she looks behind her (degrees). */
const AWAY = 140
const BACK = 55

/** Her elbows as she leans on her knees (degrees). */
const LEANING = 74

/** Folded by less her hips are as good as straight (degrees). */
const FOLDED = 40

/** A pose as a reasoning model would write it, with what nobody told of her. */
export function written(name: string, told: PosePart): WrittenPoseSpec {
  const isBent = (told.body?.lean ?? 0) > FOLDED
  const support = told.support ?? (isBent ? undefined : told.seat) ?? 'stand'
  // Arms that nobody told of aren't where they are to stay.
  const own = told.only === 'turns hands' ? { ...told, only: undefined } : told
  const ease = AT_EASE[support] ?? (UPRIGHT.test(support) ? ARMS_HANGING : undefined)
  // On her feet her arms hang as she leans: pointed down before as well, they would swing ahead of her.
  const isHanging = support === 'stand' && own.body?.lean
  const eased = ease ? laidOver(isHanging ? ease : pointing(ease, own), own) : own
  const pose = bentOverLegs(reaching(propped(eased, own, support), support))
  const { sides, airborne_cm, face, spine, aside } = pose
  const isTurned = !aside || pose.body?.turn !== undefined
  // Turned for a lean to be seen, she still minds the viewer.
  const body = isTurned ? overShoulder(pose) : { ...pose.body, turn: pose.looksHere ? aside / 3 : aside }
  const head = isTurned ? pose.head : { turn: -aside / 2, ...pose.head }
  const contacts = [...onUpperLeg(pose.contacts ?? []), ...laidDown(pose, support)]
  // With her head thrown back her hands lie higher on it.
  const isBack = (head?.nod ?? 0) < HEAD_BACK
  return {
    mode: 'new',
    name,
    reply: pose.reply ?? 'Like this?',
    ...(support !== 'stand' && { support }),
    ...(airborne_cm && { airborne_cm }),
    ...(face && { face }),
    // What nobody tells of her stays straight: the solver would rather bend her neck than miss a touch.
    body: { tilt: 0, ...body },
    spine: { side: 0, twist: 0, ...spine },
    head: { tilt: 0, turn: 0, ...gazeOf({ ...pose, body, head }) },
    ...sides,
    contacts: contacts.map((touch) => (isBack ? { ...touch, on: HIGHER[touch.on] ?? touch.on } : touch)),
  }
}

/** With her back to the viewer she looks at him over her shoulder: the one that is named is the nearer one. */
function overShoulder({ body, head }: PosePart): PosePart['body'] {
  const { turn = 0 } = body ?? {}
  const { turn: aside = 0 } = head ?? {}
  return Math.abs(turn) > AWAY && Math.abs(aside) > BACK ? { ...body, turn: -Math.sign(aside) * AWAY } : body
}

/**
 * Low down she props the hand that nobody told of on her knee while the other one is on the floor, and on a chair she
 * bends her elbows as she leans over her knees.
 */
function propped(pose: PosePart, told: PosePart, support: string): PosePart {
  const { contacts = [], sides, body } = pose
  const touches = (place: RegExp, side = '') =>
    contacts.some(({ part, on }) => part.startsWith(side) && part.endsWith('hand') && place.test(on))
  if (support === 'sit_chair' && (body?.lean ?? 0) > FOLDED / 2) {
    const bent = (side: NamedSide) => touches(/knee/, side) && { elbow: LEANING }
    return { ...pose, sides: both((side) => ({ ...sides[side], ...bent(side) })) }
  }
  const free = NAMED_SIDES.find((side) => !told.sides[side].shoulder)
  if (!/^crouch|^kneel_one/.test(support) || !free || !touches(/floor/)) return pose
  const arm = { shoulder: { raise: 34, dir: 6 }, elbow: 22, forearm: 60 }
  return {
    ...pose,
    sides: { ...sides, [free]: { ...legIn(sides[free]), ...arm } },
    contacts: [...contacts, { part: `${free}_hand`, on: `${free}_knee` }],
  }
}

/** Over crossed legs her hips fold no farther: leaning, she bends her back. */
function bentOverLegs(pose: PosePart): PosePart {
  const { body, spine, contacts } = pose
  const lean = body?.lean ?? 0
  if (lean < FOLDED / 2 || !legsOver(contacts)) return pose
  return { ...pose, body: { ...body, lean: 0 }, spine: { ...spine, bend: (spine?.bend ?? 0) + lean } }
}

/** So far off it a hand on that knee has room for what she wears (cm). */
const ROOM = 1.5

/** With one leg over the other the lower thigh is covered: her hands lie on the upper knee. */
function onUpperLeg(contacts: readonly Touch[]): readonly Touch[] {
  const legs = legsOver(contacts)
  if (!legs) return contacts
  const covered = [legs.on, legs.on.replace('knee', 'thigh')]
  const isCovered = ({ part, on }: Touch) => part.endsWith('hand') && covered.includes(on)
  return contacts.map((touch) => (isCovered(touch) ? { ...touch, on: legs.part, gap_cm: ROOM } : touch))
}

/** Upright her hands don't get down to her knees or to the floor, nor to her thighs while she kneels. */
function reaching(pose: PosePart, support: string): PosePart {
  const { contacts = [], sides, body, head } = pose
  const isHand = ({ part }: Touch) => part.includes('hand')
  const isFolded = (side: NamedSide) => (sides[side].hip?.flexion ?? 0) > FOLDED || sides[side].foot === 'off'
  const folded = NAMED_SIDES.filter(isFolded)
  // Upright her arms hang beside her thighs.
  const isOnThigh = (touch: Touch) => isHand(touch) && touch.on.endsWith('thigh')
  if (
    support === 'stand' &&
    folded.length === 0 &&
    contacts.some(isOnThigh) &&
    (body?.lean ?? 0) < FOLDED / 2
  )
    return {
      ...pose,
      contacts: contacts.filter((touch) => !isOnThigh(touch)),
      sides: laidOver(pose, ARMS_HANGING).sides,
    }
  const low = support === 'kneel' ? /thigh|knee/ : /knee|shin|foot/
  const isTooFar = ({ on }: Touch) => low.test(on) && !folded.some((side) => on.startsWith(side))
  const place = contacts.some((touch) => isHand(touch) && touch.on === 'floor') ? 'floor' : 'knees'
  if (place === 'knees' && !contacts.some((touch) => isHand(touch) && isTooFar(touch))) return pose
  // In a lunge both go to the knee that is up.
  if (place === 'knees' && folded.length === 1) {
    const up = (on: string) => on.replace(/^(?:left|right)/, folded[0])
    return {
      ...pose,
      contacts: contacts.map((touch) => (isHand(touch) ? { ...touch, on: up(touch.on) } : touch)),
    }
  }
  const bent = AT_EASE[`${support}, hands on the ${place}`]
  const isBent = (body?.lean ?? 0) > (support === 'crouch' ? FOLDED / 2 : FOLDED)
  if (!bent || isBent) return pose
  // An arm that touches nothing points where it did before she bent.
  const { sides: arms } = pointing({ sides }, bent)
  const isFree = (side: NamedSide) => !contacts.some(({ part }) => part.startsWith(side) && OF_ARM.test(part))
  const upright = { ...pose, sides: both((side) => (isFree(side) ? arms[side] : sides[side])) }
  // Where she is told to look she looks as well when she bends.
  const isGazing = pose.looksHere ?? pose.looksAt ?? pose.looksAside
  // One leg stretched out to the side stays there.
  const isEven = JSON.stringify(sides.left.hip) === JSON.stringify(sides.right.hip)
  const legs = isEven || support === 'stand' ? bent.sides : NOTHING
  return laidOver(upright, { ...bent, sides: legs, head: isGazing ? undefined : { ...bent.head, ...head } })
}

/** Her limbs that lie on the floor with her, or with her seat: by their angles alone they would be held over it. */
function laidDown({ sides, contacts = [] }: PosePart, support: string): readonly Touch[] {
  const lies = support === 'lie_back'
  if (!lies && support !== 'sit_floor') return []
  return NAMED_SIDES.flatMap((side) => {
    const { shoulder: { raise = 0, dir = 90 } = {}, elbow = 0, hip = {}, knee = 0, foot } = sides[side]
    const isFree = (limb: RegExp) => !contacts.some(({ part }) => part.startsWith(side) && limb.test(part))
    const armLies = elbow < FOLDED && (raise < FOLDED || raise > 180 - FOLDED || Math.abs(dir - 90) < FOLDED)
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
