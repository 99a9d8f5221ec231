import type {
  BodyDecision,
  BodyQuestion,
  PhotoPoseDecision,
  PhotoPoseQuestion,
  PickDecision,
  PickQuestion,
  SuggestDecision,
  SuggestQuestion,
} from '../body/styling-decisions'
import type {
  Answers,
  GestureDecision,
  ListenDecision,
  ListenQuestion,
  LookDecision,
  LookQuestion,
  ReplyDecision,
  ReplyQuestion,
} from './instinct-protocol'

/** A typed question for the decision service, as its caller puts it. */
export type DecisionRequest =
  | { readonly kind: 'warm' }
  | ({ readonly kind: 'listen' } & ListenQuestion)
  | ({ readonly kind: 'reply' } & ReplyQuestion)
  | {
      readonly kind: 'gestures'
      readonly clauses: readonly string[]
      /** Ids of talking motions. */
      readonly motions?: readonly string[]
      readonly context?: string
    }
  | ({ readonly kind: 'look' } & LookQuestion)
  | ({ readonly kind: 'body' } & BodyQuestion)
  | ({ readonly kind: 'pick' } & PickQuestion)
  | ({ readonly kind: 'photo-pose' } & PhotoPoseQuestion)
  | ({ readonly kind: 'suggest' } & SuggestQuestion)

export type DecisionKind = DecisionRequest['kind']

/** The app's answer to a posted question. */
export interface DecisionReply {
  /** "ready", "off", "sign-in-required" or another state of the service. */
  readonly state: string
  readonly answers?: Answers
}

interface FromService {
  readonly source: 'rulo'
  /** Whole milliseconds from posting to the answer. */
  readonly latencyMs: number
}

export type Decision =
  | { readonly kind: 'warm' }
  | ({ readonly kind: 'listen' } & ListenDecision)
  | ({ readonly kind: 'reply' } & ReplyDecision)
  | GestureDecision
  | LookDecision
  | ({ readonly kind: 'body' } & BodyDecision & FromService)
  | ({ readonly kind: 'pick' } & PickDecision & FromService)
  | ({ readonly kind: 'photo-pose' } & PhotoPoseDecision & FromService)
  | ({ readonly kind: 'suggest' } & SuggestDecision & FromService)

/** Who ordered the looks of a "look" question. */
export interface Styling {
  readonly source: 'rulo' | 'local'
  /** Empty when the service decided, else the state it was in. */
  readonly reason: string
  readonly candidates: number
  readonly latencyMs: number
  readonly ranking?: readonly string[]
}

/** What a question came to. A null decision leaves the choice to the local rules. */
export interface DecisionResult {
  readonly state: string
  readonly decision: Decision | null
  /** Only for "look". */
  readonly styling?: Styling
}

/** Puts one question; null when nothing was asked. Fails when the app's call fails. */
export type AskInstinct = (request: DecisionRequest) => Promise<DecisionResult | null>
