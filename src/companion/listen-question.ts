import { text } from './clean-input'
import { earlierTurns, type HistoryRow, LIMITS } from './conversation'
import { calmFace, chosenFace, type FaceOption, faceQuestion } from './face-choice'
import { type Answers, choiceAnswer, MODEL, type QuestionBody } from './question'

export interface ListenQuestion {
  /** The user's words so far. */
  readonly partial: string
  readonly history: readonly HistoryRow[]
  /** Her name. */
  readonly character: string
  readonly faces: readonly FaceOption[]
}

/** Her face while the user speaks. */
export interface ListenDecision {
  readonly face: string | null
  /** Nothing that a listener would react to. */
  readonly calm: boolean
  /** The service's own choice, whether it counts or not. */
  readonly read: string
  readonly confidence: number
}

const EARLIER = 4 // turns

const INSTRUCTIONS =
  "Which facial expression would the listening friend naturally show at this moment, in response to user_is_saying? Choose the listener's reaction, which can differ from the speaker's own feeling: grief is met with sadness or concern, a joke with a laugh, an injustice done to the user with anger on their behalf."

/** Asks for her face while the user speaks. */
export function listenRequest({ history, partial, character, faces }: ListenQuestion): QuestionBody {
  const name = text(character, LIMITS.character) || 'the assistant'
  return {
    model: MODEL,
    state: {
      situation: `The user is speaking aloud to ${name}, a warm and attentive friend who is listening. user_is_saying may be an unfinished sentence.`,
      earlier: earlierTurns(history, EARLIER),
      user_is_saying: text(partial, LIMITS.user),
    },
    questions: { face: faceQuestion(INSTRUCTIONS, faces, 'listen') },
  }
}

export function interpretListen(answers: Answers, faces: readonly FaceOption[]): ListenDecision {
  const answer = choiceAnswer(answers, 'face')
  const { choice, confidence } = answer
  return { face: chosenFace(answer, faces), calm: calmFace(answer), read: choice, confidence }
}
