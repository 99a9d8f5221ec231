import { isRecord } from '../skeleton/record'

/** The model that every question names. */
export const MODEL = 'rulo-latest'

/** Where the decision service lives. The app reaches it; the page never does. */
export const ENDPOINT = 'https://api.orvanta.example/v1/decisions'

export interface Question {
  /** "noul" asks for the probability of a yes; "choice" for one of the criteria. */
  readonly type: 'noul' | 'choice'
  readonly instructions: string
  /** Option id to description, in offer order. */
  readonly criteria?: Readonly<Record<string, string>>
}

/** A question body as it is posted to the decision service. */
export interface QuestionBody {
  readonly model: string
  /** The situation: named texts the questions refer to. */
  readonly state: string | Readonly<Record<string, unknown>>
  readonly questions: Readonly<Record<string, Question>>
}

/** The service's answers by question name, unread. */
export type Answers = Readonly<Record<string, unknown>>

/** The answer to a "choice". Whatever the service left out or garbled is empty. */
export interface ChoiceAnswer {
  readonly choice: string
  /** 0..1 */
  readonly confidence: number
  /** Option id to probability, unread; null when the service gave none. */
  readonly probabilities: Readonly<Record<string, unknown>> | null
}

export function choiceAnswer(answers: Answers, question: string): ChoiceAnswer {
  const answer = recordOf(answers[question])
  const choice = answer?.choice
  return {
    choice: typeof choice === 'string' ? choice : '',
    confidence: probability(answer?.confidence),
    probabilities: recordOf(answer?.probabilities),
  }
}

/** The probability that an answer gives one option, 0..1. */
export const chanceOf = ({ probabilities }: ChoiceAnswer, option: string): number =>
  probabilities && Object.hasOwn(probabilities, option) ? probability(probabilities[option]) : 0

/** Options by the probability that an answer gives them, its own choice first. Ties keep the offer order. */
export function ranked(answer: ChoiceAnswer, options: readonly string[]): readonly string[] {
  const others = options.filter((option) => option !== answer.choice)
  others.sort((a, b) => chanceOf(answer, b) - chanceOf(answer, a))
  return options.includes(answer.choice) ? [answer.choice, ...others] : others
}

/** The probability of a yes, 0..1; null when the question was not answered. */
export function noul(answer: unknown): number | null {
  const yes = recordOf(answer)?.noul ?? answer
  return Number.isFinite(yes) ? probability(yes) : null
}

/** A number from the service as 0..1; anything that isn't one counts 0. */
export const probability = (value: unknown): number =>
  typeof value === 'number' && Number.isFinite(value) ? Math.min(1, Math.max(0, value)) : 0

const recordOf = (value: unknown): Readonly<Record<string, unknown>> | null =>
  isRecord(value) ? value : null
