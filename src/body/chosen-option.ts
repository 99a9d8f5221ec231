import { type Answers, chanceOf, choiceAnswer, type Question } from '../companion/question'

/** An option that the decision service chose, and its probability. */
export interface Chosen<Option extends string = string> {
  readonly option: Option
  readonly probability: number
}

/** Reads an answer against the options that were offered. Null when it chose none of them. */
export function chosenOption<Option extends string>(
  answers: Answers,
  question: string,
  options: Readonly<Record<Option, string>> | undefined,
): Chosen<Option> | null {
  const answer = choiceAnswer(answers, question)
  const { choice, confidence, probabilities } = answer
  if (!options || !Object.hasOwn(options, choice)) return null
  const told = probabilities !== null && Object.hasOwn(probabilities, choice)
  return { option: choice as Option, probability: told ? chanceOf(answer, choice) : confidence }
}

/** A question that is a choice among options. */
export const choiceOf = (criteria: Readonly<Record<string, string>>, instructions: string): Question => ({
  type: 'choice',
  instructions,
  criteria,
})
