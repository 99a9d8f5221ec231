import { SIDES, type Side } from '../../skeleton/sides'
import { findSpot } from '../body/body-spots'
import type { BodyVolumes } from '../body/pose-collide'
import { allContacts } from './pose-contacts'
import type { PoseSpec } from './pose-spec'

/** How a pose bears her: on both feet or on one, on what she sits or kneels on, or with her back against something. */
export type Steadiness = 'standing' | 'balancing' | 'seated' | 'lying'

/** What stays where it is while she holds a pose. */
export interface Holds {
  readonly steadiness: Steadiness
  /** What a hand or a foot rests on: the index of the joint that carries it, or null for what never moves. */
  readonly hands: Readonly<Partial<Record<Side, number | null>>>
  readonly feet: Readonly<Partial<Record<Side, number | null>>>
}

const ON_FEET: readonly string[] = ['stand', 'crouch']
const ON_HER_BACK = /^lie_|^lean_wall$/

/** Told from what the pose was made from: which of her parts touch something, and what. */
export function holdsOf(spec: PoseSpec, volumes: BodyVolumes): Holds {
  const contacts = allContacts(spec)
  const restOf = (...words: readonly string[]) =>
    Object.fromEntries(
      SIDES.flatMap((side) => {
        const contact = contacts.find(({ part }) => words.some((word) => part === `${word}.${side}`))
        return contact ? [[side, findSpot(volumes, contact.on)?.segment.primary ?? null]] : []
      }),
    )
  const feet: Holds['feet'] = restOf('foot')
  return { steadiness: steadinessOf(spec, feet), hands: restOf('hand', 'finger'), feet }
}

function steadinessOf({ support = 'stand' }: PoseSpec, feet: Holds['feet']): Steadiness {
  if (ON_HER_BACK.test(support)) return 'lying'
  if (!ON_FEET.includes(support)) return 'seated'
  return SIDES.every((side) => feet[side] === null) ? 'standing' : 'balancing'
}
