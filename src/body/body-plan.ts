import type { DirectionId } from '../looks/directions'
import type { Feeling } from './acted-feelings'
import type { Studio } from './body-intent'
import type { PoseChoice } from './pose-choice'
import type { Language } from './sentence'

/** What may be asked of her body. */
export type PlanKind =
  | 'look'
  | 'restyle'
  | 'show'
  | 'pick'
  | 'back'
  | 'pose'
  | 'act'
  | 'photo'
  | 'suggest'
  | 'consent'
  | 'save'
  | 'discard'
  | 'motion'

/** What a wish changes of her. */
export type Subject = 'clothes' | 'body'

/** Of two wishes about the same the later one holds. A photo, and what is only said, stands in no other's way. */
export const SUBJECT: Readonly<Partial<Record<PlanKind, Subject>>> = Object.freeze({
  look: 'clothes',
  restyle: 'clothes',
  show: 'clothes',
  pick: 'clothes',
  back: 'clothes',
  pose: 'body',
  act: 'body',
})

/** What two requests have in common that are about the same wish: what they change, or else their kind. */
export const wishOf = (kind: PlanKind): Subject | PlanKind => SUBJECT[kind] ?? kind

/** What the decision service heard of a look; a slot nobody named is empty. */
export interface LookSlots {
  readonly style?: string
  readonly colour?: string
  readonly garment?: string
}

/** What one sentence asks of her body. What doesn't apply is absent. */
export interface BodyPlan extends Partial<PoseChoice> {
  readonly kind: PlanKind
  /** The user's words. */
  readonly prompt?: string
  /** What she answers in; English when absent. */
  readonly lang?: Language
  readonly source?: 'rules' | 'rulo' | 'both' | 'agent' | 'menu'
  /** The kind is certain; otherwise the decision service may know better. */
  readonly explicit?: boolean
  /** How sure the decision service is, 0 to 1. */
  readonly confidence?: number
  readonly slots?: LookSlots
  /** What is saved or let go. */
  readonly target?: Studio
  /** The installed clip that was named, or that is to come again. */
  readonly clip?: string
  /** It is about what she did last: the words say nothing by themselves, and whoever hands them on may have guessed. */
  readonly follows?: true
  /** A change to the pose that she holds. */
  readonly edit?: true
  /** The pose that she holds, with her other leg or her other hand. */
  readonly mirrors?: true
  readonly answer?: 'yes' | 'no'
  /** The place of the picked look on show, or of the change to go back to; absent while nobody knows which is meant. */
  readonly index?: number
  readonly direction?: DirectionId
  /** What a change starts from: what she wears, or the look before it. */
  readonly from?: 'now' | 'before'
  readonly act?: Feeling
  /** The user asked what she should wear. */
  readonly asked?: true
}

/** Whether a plan may be carried out unseen while the user still speaks. Others act on what is on show. */
export const speculative = ({ kind }: BodyPlan): boolean =>
  kind === 'look' || kind === 'restyle' || kind === 'pose' || kind === 'act'

/** Whether it is known which pose answers. */
export const poseSettled = (plan: BodyPlan): boolean =>
  plan.kind !== 'pose' || isPoseChosen(plan) || plan.create === true || plan.made !== undefined

/** Whether a pose has to be made from the words, which takes long. */
export const fromWords = (plan: BodyPlan): boolean => plan.kind === 'pose' && !isPoseChosen(plan)

/** Whether one of the poses that exist has been chosen. */
export const isPoseChosen = ({ preset, library, mine, mineMissing, mirrors }: BodyPlan) =>
  preset !== undefined || Boolean(library ?? mirrors) || mine !== undefined || mineMissing === true
