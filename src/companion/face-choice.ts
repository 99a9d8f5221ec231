import { list, text } from './clean-input'
import { type ChoiceAnswer, chanceOf, type Question } from './question'

/** A face that the decision service may choose. */
export interface FaceOption {
  readonly id: string
  /** When it fits. */
  readonly when: string
  /** Faces of one family are near synonyms. */
  readonly family: string
}

const NEUTRAL = 'neutral'

/** The way out of a face question, by whose face it is. */
const NEUTRAL_FACE = Object.freeze({
  listen: 'A plain question, request, instruction or factual statement; nothing a listener would react to',
  reply: 'A plain informative, practical or task-focused reply with no particular feeling',
})

const MOST_FACES = 40
const WHEN_LENGTH = 160
const FACE_ID = /^[a-z][a-z-]{1,23}$/
const FAMILY = /^[a-z]{1,16}$/

/** How sure an answer about her face must be. */
const SURE = Object.freeze({
  confidence: 0.6,
  calm: 0.7,
  /** An unsure answer still counts when its whole family is likely and "neutral" is not. */
  choice: 0.35,
  family: 0.7,
  neutral: 0.15,
})

/** The faces worth offering: descriptions by id, in offer order, and the family of each. */
export function cleanFaces(faces: readonly FaceOption[] | undefined): {
  criteria: Record<string, string>
  family: ReadonlyMap<string, string>
} {
  const criteria: Record<string, string> = {}
  const families = new Map<string, string>()
  for (const { id, when, family } of list(faces).slice(0, MOST_FACES)) {
    const description = text(when, WHEN_LENGTH)
    if (typeof id !== 'string' || !FACE_ID.test(id) || id === NEUTRAL || !description) continue
    criteria[id] = description
    families.set(id, typeof family === 'string' && FAMILY.test(family) ? family : id)
  }
  return { criteria, family: families }
}

export function faceQuestion(
  instructions: string,
  faces: readonly FaceOption[],
  whose: keyof typeof NEUTRAL_FACE,
): Question {
  const { criteria } = cleanFaces(faces)
  return { type: 'choice', instructions, criteria: { ...criteria, [NEUTRAL]: NEUTRAL_FACE[whose] } }
}

/**
 * The face that an answer settles on, or null. The service spreads its probability over near
 * synonyms such as sad and concern; then the family decides whether the choice counts.
 */
export function chosenFace(answer: ChoiceAnswer, faces: readonly FaceOption[]): string | null {
  const { family } = cleanFaces(faces)
  const { choice, confidence } = answer
  if (!family.has(choice)) return null
  if (confidence >= SURE.confidence) return choice
  const kin = [...family.keys()].filter((id) => family.get(id) === family.get(choice))
  const together = kin.reduce((sum, id) => sum + chanceOf(answer, id), 0)
  const sure =
    chanceOf(answer, choice) >= SURE.choice &&
    together >= SURE.family &&
    chanceOf(answer, NEUTRAL) <= SURE.neutral
  return sure ? choice : null
}

/** The service is sure that she feels nothing in particular. */
export const calmFace = ({ choice, confidence }: ChoiceAnswer): boolean =>
  choice === NEUTRAL && confidence >= SURE.calm
