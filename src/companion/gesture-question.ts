import { GESTURES } from '../talk/gestures/meaning-gestures'
import { list, text } from './clean-input'
import {
  type Answers,
  type ChoiceAnswer,
  chanceOf,
  choiceAnswer,
  MODEL,
  type Question,
  type QuestionBody,
  ranked,
} from './question'

/** A talking motion as the decision service hears of it. */
export interface TalkingMotionOffer {
  readonly id: string
  readonly label: string
  /** How it looks. */
  readonly about: string
}

export interface GestureQuestion {
  /** What she is about to say, clause by clause. */
  readonly clauses: readonly string[]
  readonly motions?: readonly TalkingMotionOffer[]
  /** Her words before that in the same reply. */
  readonly context?: string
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

/** A count, by the item's place in the list. */
export const COUNT_ITEMS: Readonly<Record<string, string>> = Object.freeze({
  count1:
    'Counting on her fingers: this clause itself says the FIRST item\'s word ("first", "number one", "one," 首先) or the number one as she counts',
  count2:
    'Counting on her fingers: this clause itself says the SECOND item\'s word ("second", "then" or "next" after one item, 其次) or the number two as she counts',
  count3:
    'Counting on her fingers: this clause itself says the THIRD item\'s word ("third", "then" after two items) or the number three as she counts',
  count4:
    "Counting on her fingers: this clause itself says the FOURTH item's word or the number four as she counts",
  count5:
    "Counting on her fingers: this clause itself says the FIFTH (or a later) item's word or the number five as she counts",
})

const MAX_CLAUSES = 8
const MOST_MOTIONS = 24
const LENGTHS = Object.freeze({ clause: 300, context: 4000, saidBefore: 400, label: 80, about: 200 })
const MOTION_ID = /^[a-z0-9][a-z0-9_-]{0,63}$/

/** What a clause may be said with. Counts are offered by their place. */
const clauseCriteria: Readonly<Record<string, string>> = Object.freeze(
  Object.fromEntries(
    Object.entries(GESTURES).flatMap((entry) =>
      entry[0] === 'count' ? Object.entries(COUNT_ITEMS) : [entry],
    ),
  ),
)

const SITUATION = [
  'A 3D avatar is about to say these clauses aloud, one after another, in any language. Each needs the hand gesture a thoughtful speaker would make while saying it.',
  'When she goes through a list, or counts, she shows each item\'s number on her fingers, in every language: "First… Then… Finally…", "One, two, three", "首先，…其次，…最后，…", "第一点…第二点…", "一是…二是…", "其一…其二…", "1. … 2. …", "①…②…", "Primero… luego… por último…", "Erstens… zweitens…", "まず…次に…最後に…", "첫째… 둘째…", "Во-первых… во-вторых…"; "three things", "我有三个建议", "tres cosas" say how many.',
  'Only the clause that says an item\'s word is counted. The clauses after it that explain or describe the item ("go to bed at the same time, wake up at the same time") are not counts, nor is a number inside a sentence ("eight glasses a day", "the first time", "one of the best", "count to five").',
].join(' ')

const ASK_MOTION =
  'She talks with her whole body, playing one of these talking motions while she says the clauses. Which one fits best what she says and how she feels saying it (its meaning and its mood)?'

/** Asks for a gesture for each clause and, with motions to choose from, for one of them. Null without a clause. */
export function gestureRequest({ clauses, motions, context }: GestureQuestion): QuestionBody | null {
  const kept = list(clauses)
    .map((clause) => text(clause, LENGTHS.clause))
    .filter(Boolean)
    .slice(0, MAX_CLAUSES)
  if (kept.length === 0) return null
  const before = saidBefore(context)
  const criteria = motionCriteria(motions)
  const questions: Record<string, Question> = Object.fromEntries(
    kept.map((_, i) => [
      `g${i}`,
      { type: 'choice', instructions: askClause(i, before !== ''), criteria: clauseCriteria },
    ]),
  )
  if (Object.keys(criteria).length > 1) {
    questions.motion = { type: 'choice', instructions: ASK_MOTION, criteria }
  }
  return {
    model: MODEL,
    state: {
      situation: SITUATION,
      ...(before && { said_before: before }),
      ...Object.fromEntries(kept.map((clause, i) => [`clause_${i}`, clause])),
    },
    questions,
  }
}

function saidBefore(context: string | undefined): string {
  const before = text(context, LENGTHS.context)
  return before.length > LENGTHS.saidBefore ? `…${before.slice(-LENGTHS.saidBefore)}` : before
}

const askClause = (i: number, hasBefore: boolean): string =>
  `Which gesture fits clause_${i} best while she says it? A count (its place: ${hasBefore ? 'said_before and ' : ''}the clauses before tell it) only if clause_${i} itself says an item's word (first, then, next, finally, number two, 其次…) or a number she counts aloud; never for a clause explaining an item. Otherwise none unless its words call for one.`

function motionCriteria(motions: readonly TalkingMotionOffer[] | undefined): Record<string, string> {
  const criteria: Record<string, string> = {}
  for (const { id, label, about } of list(motions).slice(0, MOST_MOTIONS)) {
    const name = text(label, LENGTHS.label)
    if (typeof id !== 'string' || !MOTION_ID.test(id) || !name || Object.hasOwn(criteria, id)) continue
    const looks = text(about, LENGTHS.about)
    criteria[id] = looks ? `${name} (${looks})` : name
  }
  return criteria
}

/** An unsure answer leaves its clause to the local rules. */
const SURE = 0.45

/** Reads one gesture a clause; beside them, in `items`, the place of each counted clause. */
export function interpretGestures(
  answers: Answers,
  clauses: number,
): readonly (string | null)[] & { readonly items: readonly (number | null)[] } {
  const read = Array.from({ length: clauses }, (_, i) => readClause(choiceAnswer(answers, `g${i}`)))
  return Object.assign(
    read.map(({ gesture }) => gesture),
    { items: read.map(({ item }) => item) },
  )
}

function readClause(answer: ChoiceAnswer): { gesture: string | null; item: number | null } {
  const { choice } = answer
  const counted = Object.hasOwn(COUNT_ITEMS, choice)
  const gesture = counted ? 'count' : choice
  if (!Object.hasOwn(GESTURES, gesture) || sureness(answer, gesture) < SURE)
    return { gesture: null, item: null }
  return { gesture, item: counted ? Number(choice.slice('count'.length)) : null }
}

/** All places speak for a count: which of them it is often stays open. */
function sureness(answer: ChoiceAnswer, gesture: string): number {
  const { choice, probabilities, confidence } = answer
  if (gesture === 'count' && probabilities) {
    return ['count', ...Object.keys(COUNT_ITEMS)].reduce((sum, option) => sum + chanceOf(answer, option), 0)
  }
  return probabilities && Object.hasOwn(probabilities, choice) ? chanceOf(answer, choice) : confidence
}

/** The offered talking motions, best first; null when the answer tells nothing about them. */
export function interpretMotions(
  answers: Answers,
  criteria: Readonly<Record<string, string>>,
): readonly string[] | null {
  const options = Object.keys(criteria)
  const answer = choiceAnswer(answers, 'motion')
  const tells = options.includes(answer.choice) || options.some((id) => chanceOf(answer, id) > 0)
  return tells ? ranked(answer, options) : null
}
