import type { Answers, QuestionBody } from '../companion/instinct-protocol'

export interface BodyQuestion {
  readonly text: string
  readonly showing?: string
  /** Pose id to description. */
  readonly poses?: Readonly<Record<string, string>>
}

export interface PickQuestion {
  readonly text: string
  readonly shown: readonly { readonly description: string }[]
}

export interface PhotoPoseQuestion {
  readonly look?: string
  readonly character?: string
  readonly taste?: string
  readonly poses: Readonly<Record<string, string>>
}

export interface SuggestQuestion {
  readonly time?: string
  readonly conversation?: readonly string[]
  readonly music?: string
  readonly wearing?: string
  readonly character?: string
  readonly taste?: string
  /** True when the user asked what she should wear. */
  readonly asked?: boolean
}

/** What a sentence asks of her body. A slot nobody named is the empty text. */
export interface BodyDecision {
  readonly wants: string
  readonly probability: number
  readonly style: string
  readonly colour: string
  readonly garment: string
  readonly direction: string
  readonly act: string
  readonly pose: string
  readonly poseProbability: number
}

export interface PickDecision {
  /** The look on show, from 0. */
  readonly index: number
  readonly probability: number
}

export interface PhotoPoseDecision {
  readonly pose: string
  readonly probability: number
}

export interface SuggestDecision {
  readonly style: string
  readonly probability: number
}

/** The questions about looks, poses and photos: how they are put and how their answers are read. */
export interface StylingDecisions {
  bodyRequest(request: BodyQuestion): QuestionBody | null
  pickRequest(request: PickQuestion): QuestionBody | null
  photoRequest(request: PhotoPoseQuestion): QuestionBody | null
  suggestRequest(request: SuggestQuestion): QuestionBody | null
  interpretBody(answers: Answers, body: QuestionBody): BodyDecision | null
  interpretPick(answers: Answers, body: QuestionBody): PickDecision | null
  interpretPhoto(answers: Answers, body: QuestionBody): PhotoPoseDecision | null
  interpretSuggest(answers: Answers, asked: boolean): SuggestDecision | null
}
