/*
 * Turns a sentence into one multiple-choice request for the decision service, and the service's
 * answers back into a decision. bodyRequest joins the user's words and what is on show with a
 * fixed set of questions, plus one about poses when there are some to offer. interpretBody needs
 * that same request again, because the poses on offer differ from call to call and are recorded
 * only there. The option tables serve both ways, so what is asked and what is accepted change
 * together. Nothing is kept between calls.
 */
import { text } from '../companion/clean-input'
import { type Answers, chanceOf, choiceAnswer, MODEL, type QuestionBody } from '../companion/question'
import type { DirectionId } from '../looks/directions'
import type { Feeling } from './acted-feelings'
import { choiceOf, chosenOption } from './chosen-option'
import { poseOptions } from './pose-options'
import { ACTS, COLOURS, DIRECTIONS, GARMENTS, STYLES, WANTS } from './styling-options'

export interface BodyQuestion {
  readonly text: string
  /** What the user sees her show: "show", "look", "pose" or nothing. */
  readonly showing?: string
  /** Pose id to description. */
  readonly poses?: Readonly<Record<string, string>>
}

/** What a sentence asks of her body. A slot nobody named is the empty text. */
export interface BodyDecision {
  readonly wants: keyof typeof WANTS
  /**
   * Handed on as it came: no least probability is applied to `wants` here, so whoever uses the
   * decision has to weigh it.
   */
  readonly probability: number
  readonly style: string
  readonly colour: string
  readonly garment: string
  readonly direction: DirectionId | ''
  readonly act: Feeling | ''
  /**
   * The id of a pose that was offered, or the empty text when none is likely enough; its
   * probability is then 0.
   */
  readonly pose: string
  readonly poseProbability: number
}

/** Characters of the user's words that a question carries. */
export const BODY_TEXT = 300

const SITUATION =
  'The user is talking to their desktop avatar, a 3D character who can change her clothes, hold poses, move and act. user_is_saying may be an unfinished sentence.'
/**
 * Each text begins with a space because it is put straight behind SITUATION. A value of `showing`
 * that isn't listed adds nothing.
 */
const SHOWING: ReadonlyMap<string, string> = new Map([
  ['show', ' She is showing the user a few outfits to choose from.'],
  ['look', ' She is trying on a new outfit.'],
  ['pose', ' She is holding a new pose.'],
])

/**
 * Built once and shared by the requests, hence frozen. Each question but the first is told to
 * answer "none" when it doesn't apply, which is read back as an empty slot.
 */
const QUESTIONS = Object.freeze({
  wants: choiceOf(
    WANTS,
    '1. Read user_is_saying. 2. Choose what the user wants the avatar to do now. 3. Choose look, restyle or show for her clothes; pose for a still position; act for a feeling or moment shown with her body and face; motion for an animation. 4. A question about whether she can, a compliment, or a "don\'t" is chat.',
  ),
  look_style: choiceOf(
    STYLES,
    'If the user talks about her clothes, which style or occasion do they mean, stated or hinted? Otherwise none.',
  ),
  look_colour: choiceOf(COLOURS, 'Which colour does the user want her clothes in? Otherwise none.'),
  look_garment: choiceOf(GARMENTS, 'Which one garment does the user name for her to wear? Otherwise none.'),
  restyle: choiceOf(
    DIRECTIONS,
    'If the user wants a change relative to what she wears now, which change? Otherwise none.',
  ),
  act: choiceOf(
    ACTS,
    'If the user wants her to act out or show a feeling or a moment, which feeling? Otherwise none.',
  ),
})
const POSE =
  'Which pose matches what the user asks her to do with her body, by meaning? Her own built-in poses (ids starting with her-) come first: choose one of them when it matches. Choose other when the user asks for details no listed pose has, or for no pose.'
const OTHER = 'None of these poses, or details none of them has'

/** Asks what a sentence wants of her body. Null without words. */
export function bodyRequest({ text: words, showing = '', poses }: BodyQuestion): QuestionBody | null {
  const said = text(words, BODY_TEXT)
  if (!said) return null
  const offered = poseOptions(poses)
  // `other` comes last in the spread, so it keeps its meaning even if a pose had that id.
  const pose = choiceOf({ ...offered, other: OTHER }, POSE)
  // Without poses the question is left out, since `other` would be its only option; spreading
  // `false` adds nothing.
  return {
    model: MODEL,
    state: { situation: SITUATION + (SHOWING.get(showing) ?? ''), user_is_saying: said },
    questions: { ...QUESTIONS, ...(Object.keys(offered).length > 0 && { pose }) },
  }
}

/** Least probabilities of what counts as said. */
const SURE = Object.freeze({ slot: 0.5, pose: 0.45, likelyPose: 0.3 })

/** Reads the answer. Null when it doesn't tell what is wanted. */
export function interpretBody(
  answers: Answers | null | undefined,
  body: QuestionBody | null | undefined,
): BodyDecision | null {
  // The body is required even though `wants` doesn't read it: the poses below are checked against
  // it.
  const wants = answers && body && chosenOption(answers, 'wants', WANTS)
  if (!wants) return null
  const slot = <Option extends string>(question: string, options: Readonly<Record<Option, string>>) => {
    const chosen = chosenOption(answers, question, options)
    // A colour of 0.6 is taken, one of 0.45 counts as not named, and so does "none" at whatever
    // probability.
    return chosen && chosen.option !== 'none' && chosen.probability >= SURE.slot ? chosen.option : ''
  }
  const pose = poseIn(answers, body)
  return {
    wants: wants.option,
    probability: wants.probability,
    style: slot('look_style', STYLES),
    colour: slot('look_colour', COLOURS),
    garment: slot('look_garment', GARMENTS),
    direction: slot('restyle', DIRECTIONS) as DirectionId | '',
    act: slot('act', ACTS) as Feeling | '',
    pose: pose.option,
    poseProbability: pose.probability,
  }
}

/** The chosen pose, or else the likeliest of those that were offered. */
function poseIn(answers: Answers, { questions }: QuestionBody) {
  // Empty when no pose was asked about; then no option passes the check below and the result is
  // the empty pose.
  const criteria = questions.pose?.criteria ?? {}
  const chosen = chosenOption(answers, 'pose', criteria)
  if (chosen && chosen.option !== 'other' && chosen.probability >= SURE.pose) return chosen
  // Several similar poses may share the probability. With chair at 0.4 and wave at 0.35 neither
  // reaches 0.45, but chair is still returned with its 0.4. The same happens when `other` was
  // chosen and a pose has at least 0.3.
  const answer = choiceAnswer(answers, 'pose')
  let likeliest = { option: '', probability: 0 }
  for (const option of Object.keys(answer.probabilities ?? {})) {
    // Only ids that were offered count, and hasOwn keeps out inherited names such as "toString".
    if (option === 'other' || !Object.hasOwn(criteria, option)) continue
    const probability = chanceOf(answer, option)
    // Strictly more is needed to take the lead, so of two equal poses the first one stays.
    if (probability >= SURE.likelyPose && probability > likeliest.probability)
      likeliest = { option, probability }
  }
  return likeliest
}
