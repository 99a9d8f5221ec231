/** A question body as it is posted to the decision service. */
export interface QuestionBody {
  readonly model: string
  /** The situation: named texts the questions refer to. */
  readonly state: string | Readonly<Record<string, unknown>>
  readonly questions: Readonly<Record<string, Question>>
}

export interface Question {
  /** "noul" asks for the probability of a yes; "choice" for one of the criteria. */
  readonly type: 'noul' | 'choice'
  readonly instructions: string
  /** Option id to description, in offer order. */
  readonly criteria?: Readonly<Record<string, string>>
}

/** The service's answers by question name, unread. */
export type Answers = Readonly<Record<string, unknown>>

export interface FaceOption {
  readonly id: string
  readonly when: string
  readonly family: string
}

export interface ClipRow {
  readonly id: string
  readonly label: string
  readonly category: string
  readonly aliases: readonly string[]
}

export interface HistoryRow {
  readonly role: string
  readonly text: string
}

export interface TalkingMotionOffer {
  readonly id: string
  readonly label: string
  readonly about: string
}

export interface LookCandidate {
  readonly id: string
  readonly description: string
}

export interface ListenDecision {
  readonly face: string | null
  readonly calm: boolean
  readonly read: string
  readonly confidence: number
}

export interface ReplyDecision {
  readonly performs: number
  readonly choice: string
  readonly weight: number
  readonly suggestion: string | null
  readonly reaction: string | null
  readonly ranking: Readonly<Record<string, number>> | null
  readonly face: string | null
  readonly calm: boolean
}

export interface GestureDecision {
  readonly kind: 'gestures'
  /** One gesture a clause, in clause order; null where none was read. */
  readonly gestures: readonly (string | null)[]
  /** The place 1..5 of each counted clause; present only when there is one. */
  readonly items?: readonly (number | null)[]
  /** Talking motions, best first. */
  readonly motions?: readonly string[]
}

export interface LookDecision {
  readonly kind: 'look'
  readonly choice: string
  readonly ranking: readonly string[]
  readonly confidence: number
}

export interface ListenQuestion {
  /** The user's words so far. */
  readonly partial: string
  readonly history: readonly HistoryRow[]
  readonly character: string
  readonly faces: readonly FaceOption[]
}

export interface ReplyQuestion {
  readonly user: string
  readonly reply: string
  readonly clips: readonly ClipRow[]
  readonly character: string
  readonly faces: readonly FaceOption[]
  readonly history: readonly HistoryRow[]
  /** True while the reply is still being spoken. */
  readonly partial?: boolean
}

export interface LookQuestion {
  readonly looks: readonly LookCandidate[]
  readonly prompt?: string
  readonly character?: string
  readonly taste?: string
  readonly current?: string
  readonly liked?: readonly string[]
  readonly passed?: readonly string[]
}

/** The questions about the conversation: how they are put and how their answers are read. */
export interface InstinctProtocol {
  /** A value as one clean line of at most `limit` characters. */
  text(value: unknown, limit: number): string
  /** How much there is to judge in a text: an East Asian character counts three. */
  textWeight(value: unknown): number
  listenRequest(request: ListenQuestion): QuestionBody | null
  replyRequest(request: ReplyQuestion): QuestionBody | null
  gestureRequest(request: {
    readonly clauses: readonly string[]
    readonly motions?: readonly TalkingMotionOffer[]
    readonly context?: string
  }): QuestionBody | null
  lookRequest(request: LookQuestion): QuestionBody | null
  interpretListen(answers: Answers, faces: readonly FaceOption[]): ListenDecision
  interpretReply(
    answers: Answers,
    clips: readonly ClipRow[],
    options: { readonly partial: boolean; readonly faces: readonly FaceOption[] },
  ): ReplyDecision
  interpretGestures(
    answers: Answers,
    count: number,
  ): readonly (string | null)[] & { readonly items: readonly (number | null)[] }
  interpretMotions(answers: Answers, criteria: Readonly<Record<string, string>>): readonly string[] | null
  interpretLook(answers: Answers, body: QuestionBody): LookDecision | null
}
