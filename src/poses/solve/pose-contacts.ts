import { SIDES, type Side } from '../../skeleton/sides'
import type { BodySegment } from '../body/body-segment'
import { type BodySpot, findSpot, findTouching, splitSide } from '../body/body-spots'
import type { BodyVolumes } from '../body/pose-collide'
import type { PoseContact, PoseSpec } from './pose-spec'

/** A part that bears her on the floor or on a chair. */
export interface GroundTouch {
  readonly kind: 'ground'
  readonly contact: PoseContact
  readonly part: 'foot' | 'seat' | 'trunk' | 'knee' | 'shin' | 'hand' | 'elbow'
  /** Left also for seat and trunk, which have no side. */
  readonly side: Side
  /** The place of a hand's palm, or of an elbow's point. */
  readonly spot: BodySpot | null
  /** The height of what it touches (metres along her up axis). */
  readonly height: number
}

/** A part that touches a spot of her own body. */
export interface BodyTouch {
  readonly kind: 'body'
  readonly contact: PoseContact
  /** Where she touches with, and where. */
  readonly part: BodySpot
  readonly spot: BodySpot
  /** How far the spot is moved to her left, when two parts share it (metres). */
  readonly beside: number
  /** How far off her skin the part is held (metres). */
  readonly gap: number
  /** The part lies flat there, as a palm on a thigh does. */
  readonly flat: boolean
  /** The segment that both hang from: moving anything above it moves part and spot alike. */
  readonly root: BodySegment
}

/** A wall, which has no place, or something that can't be found: nothing to solve for. */
export interface FreeTouch {
  readonly kind: 'free'
  readonly contact: PoseContact
}

export type Touch = GroundTouch | BodyTouch | FreeTouch

/** The palm is this far inside the surface that the hand's rod has (metres of a 1.7 m body). */
const PALM_GAP = 0.006

/** How far apart two of a kind lie on one spot, in radii of the hand or foot. */
const BESIDE = 1.3
/** The same for two elbows, which have no rod of their own (metres of a 1.7 m body). */
const BESIDE_ELBOW = 0.02

/** What bears her when her feet are down without saying so. */
const ON_FEET: readonly string[] = ['stand', 'crouch', 'lean_wall', 'sit_chair']

/** Here a palm lies flat: one that leans digs its fingers in. A chin, cheeks and arms leave it no room to. */
const LEVEL: readonly string[] = ['thigh', 'shin', 'hand']

const HANDS: readonly string[] = ['hand', 'backOfHand']
const ARM: readonly string[] = ['upperArm', 'forearm']

const GROUND_PARTS: readonly string[] = ['foot', 'knee', 'shin', 'hand', 'elbow']

/** What the solver needs to know of the body and of the floor for its contacts. */
export interface Ground {
  readonly volumes: BodyVolumes
  /** Her height over 1.7 m. */
  readonly scale: number
  /** Heights along her up axis (metres). */
  readonly floor: number
  readonly seat: number
}

/** The contacts of a pose, with those that come with what bears her. */
export function allContacts(spec: PoseSpec): PoseContact[] {
  const contacts = [...(spec.contacts ?? [])]
  const add = (part: string, on: string) => {
    if (!contacts.some((contact) => contact.part === part && contact.on === on)) contacts.push({ part, on })
  }
  const has = (part: string) => contacts.some((contact) => contact.part === part)
  const support = spec.support ?? 'stand'
  if (ON_FEET.includes(support)) {
    for (const side of SIDES) {
      const foot = spec.feet?.[side]
      if (foot !== 'off' && foot !== 'free' && !has(`foot.${side}`)) add(`foot.${side}`, 'floor')
    }
  }
  if (support === 'sit_chair') add('seat', 'seat')
  if (support === 'sit_floor') add('seat', 'floor')
  if (support.startsWith('lie_')) add('trunk', 'floor')
  for (const side of SIDES) {
    if (support === 'kneel') {
      add(`knee.${side}`, 'floor')
      if (!has(`foot.${side}`) && !has(`shin.${side}`)) add(`shin.${side}`, 'floor')
    }
    if (support === 'hands_knees') {
      add(`knee.${side}`, 'floor')
      add(`hand.${side}`, 'floor')
    }
  }
  return contacts.map((contact) => styled(contact, spec))
}

/** How a foot stands, and whether a hand on the floor is a fist, when the contact doesn't say. */
function styled(contact: PoseContact, { feet, fingers }: PoseSpec): PoseContact {
  const { word, side } = splitSide(contact.part)
  if (contact.style || !side) return contact
  if (word === 'foot') return { ...contact, style: feet?.[side] === 'toes' ? 'toes' : 'flat' }
  if (word === 'hand' && contact.on === 'floor' && fingers?.[side] === 'fist')
    return { ...contact, style: 'fist' }
  return contact
}

/** The contacts as places on one body. Throws for a part that needs a side and has none. */
export function findTouches(contacts: readonly PoseContact[], ground: Ground): Touch[] {
  return contacts.map((contact) => {
    const { part, on } = contact
    if (on === 'wall') return { kind: 'free', contact }
    if (on === 'floor' || on === 'seat') return groundTouch(contact, ground)
    const touching = findTouching(ground.volumes, part)
    const spot = findSpot(ground.volumes, on)
    if (!touching || !spot) return { kind: 'free', contact }
    const { word } = splitSide(part)
    const { kind } = spot.segment
    return {
      kind: 'body',
      contact,
      part: ARM.includes(kind) ? roundly(touching, ground.volumes) : touching,
      spot,
      beside: besideOf(contact, contacts, ground),
      flat: HANDS.includes(word) && LEVEL.includes(kind),
      gap: ground.scale * ((contact.gap ?? 0) + (word === 'hand' ? PALM_GAP : 0)),
      root: commonRoot(touching.segment, spot.segment, ground.volumes),
    }
  })
}

/** As thick as its rod: arms folded over each other leave a palm no room to lie flat. */
const roundly = (part: BodySpot, { capsules }: BodyVolumes): BodySpot => ({
  ...part,
  depth: capsules[part.capsule].r,
})

function groundTouch(contact: PoseContact, { volumes, floor, seat }: Ground): GroundTouch | FreeTouch {
  const { word, side } = splitSide(contact.part)
  const height = contact.on === 'seat' ? seat : floor
  if (word === 'seat' || word === 'trunk')
    return { kind: 'ground', contact, part: word, side: 'l', spot: null, height }
  if (!GROUND_PARTS.includes(word)) return { kind: 'free', contact }
  if (!side) throw new Error(`A pose has a ${word} on the ${contact.on} without saying which.`)
  const part = word as GroundTouch['part']
  return { kind: 'ground', contact, part, side, spot: findTouching(volumes, contact.part), height }
}

/** Two hands on one spot lie side by side: the left one to her left. */
function besideOf(contact: PoseContact, contacts: readonly PoseContact[], ground: Ground): number {
  const { word, side } = splitSide(contact.part)
  if (!side || !['hand', 'elbow', 'foot'].includes(word)) return 0
  const shared = contacts.some(
    (other) => other !== contact && other.on === contact.on && splitSide(other.part).word === word,
  )
  if (!shared) return 0
  const own = ground.volumes.capsules.find(({ seg }) => seg === contact.part)
  const radius = own?.r ?? BESIDE_ELBOW * ground.scale
  return (side === 'l' ? 1 : -1) * BESIDE * radius
}

/** The nearest segment that carries both. A hand on her knee hangs from the pelvis, one on her chin from the chest. */
function commonRoot(part: BodySegment, spot: BodySegment, { body }: BodyVolumes): BodySegment {
  const under = new Set(wayUp(spot))
  const shared = wayUp(part).find((segment) => segment !== part && under.has(segment))
  return shared ?? spot.place ?? body.byName.get('pelvis')!
}

function wayUp(segment: BodySegment): BodySegment[] {
  return segment.place ? [segment, ...wayUp(segment.place)] : [segment]
}
