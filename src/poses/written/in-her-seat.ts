import type { Bearing } from '../../skeleton/bearing'
import type { WrittenPoseSpec, WrittenSide } from './written-pose'

/** Poses of the library that her arms and her face do: nobody gets up for them. */
const OF_HER_ARMS: ReadonlySet<string> = new Set([
  'arms-overhead',
  'hands-on-hips',
  'arms-crossed',
  'hand-to-chin',
  'wave',
  'hands-behind-head',
  'shrug',
  'hand-on-heart',
  'surprised',
  'victory',
  'shy',
  'scared',
])
export const isOfHerArms = (id: string): boolean => OF_HER_ARMS.has(id)

/** What a written pose says of a seat that bears her. */
export const SEATS: Readonly<Partial<Record<Bearing, string>>> = Object.freeze({
  chair: 'sit_chair',
  seat: 'sit_floor',
  knees: 'kneel',
  knee: 'kneel_one',
})

/** Bent by more, the leg is what the pose is about (degrees). */
const BENT = 75
/** Bent over or in a run, she would look odd with other arms (degrees). */
const LEANS = 10

/** Whether she stands in a pose that her legs make, as in a lunge or on one leg. */
export function standsByLegs({ support = 'stand', body, left, right }: WrittenPoseSpec): boolean {
  const bent = Math.max(left?.knee ?? 0, right?.knee ?? 0)
  return /^(?:stand|crouch)$/.test(support) && bent > BENT && Math.abs(body?.lean ?? 0) < LEANS
}

const OF_ARM = /hand|elbow/

/** Whether she kneels on a hand as well: without it she would hang over in the air. */
export const leansOnHand = ({ support = '', contacts = [] }: WrittenPoseSpec): boolean =>
  support.startsWith('kneel') && contacts.some(({ part, on }) => OF_ARM.test(part) && on === 'floor')

/** Such a pose taken where she sits, or in a lunge: her legs and her back stay as they are. */
export function inHerSeat(seat: WrittenPoseSpec, pose: WrittenPoseSpec): WrittenPoseSpec {
  const { name, reply, face, head, contacts = [] } = pose
  const isUp = standsByLegs(seat)
  const stays = ({ part }: { readonly part: string }) =>
    !OF_ARM.test(part) || !pose[part.startsWith('left') ? 'left' : 'right']?.shoulder
  return {
    ...seat,
    name,
    reply,
    face,
    // Turned with her seat, she still looks where she did.
    head: { ...seat.head, nod: head?.nod, tilt: head?.tilt },
    left: limbs(seat.left, pose.left),
    right: limbs(seat.right, pose.right),
    // Her hips are at the seat there: to reach them she would lift herself off it.
    contacts: [
      ...(seat.contacts ?? []).filter(stays),
      ...contacts.filter(({ on }) => isUp || !on.endsWith('_hip')),
    ],
  }
}

/** The leg of one and the arm of the other, where that tells of an arm. */
function limbs(seat: WrittenSide = {}, pose: WrittenSide = {}): WrittenSide {
  const { hip, knee, ankle, foot } = seat
  const { shoulder, elbow, forearm, hand } = pose.shoulder ? pose : seat
  return { hip, knee, ankle, foot, shoulder, elbow, forearm, hand }
}
