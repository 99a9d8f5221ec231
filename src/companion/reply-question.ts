/*
 * Asks the decision service what a reply commits an avatar's body and face to, and turns the
 * answers into values that can be acted on. replyRequest builds the question body and
 * interpretReply reads what comes back; no state is kept between the two, so clips and faces are
 * handed in both times. Options travel as prefixed ids, "clip:" or "action:", and an answer counts
 * only if its id was on offer and its probability reaches a threshold. A reply still being spoken
 * gets a stricter reading and can yield neither a veto, a reaction nor a ranking.
 */
import { text } from './clean-input'
import { type ClipRow, cleanClips } from './clip-menu'
import { earlierTurns, type HistoryRow, LIMITS } from './conversation'
import { calmFace, chosenFace, cleanFaces, type FaceOption, faceQuestion } from './face-choice'
import {
  type Answers,
  type ChoiceAnswer,
  chanceOf,
  choiceAnswer,
  MODEL,
  noul,
  probability,
  type Question,
  type QuestionBody,
} from './question'

export interface ReplyQuestion {
  readonly user: string
  /** Her reply so far. */
  readonly reply: string
  readonly clips: readonly ClipRow[]
  readonly character: string
  readonly faces: readonly FaceOption[]
  readonly history: readonly HistoryRow[]
  /** True while the reply is still being spoken. Only the reading differs. */
  readonly partial?: boolean
}

/** What her own reply commits her body and her face to. */
export interface ReplyDecision {
  /** The probability that she promises to do something now. */
  readonly performs: number
  /** "clip:" or "action:" and an id, or empty. */
  readonly choice: string
  /**
   * The probability of the service's own pick, even when that pick was refused. A pick of "none"
   * at 0.9 leaves `choice` empty and this at 0.9, so the two must be read together.
   */
  readonly weight: number
  /** The choice when she acts; "veto" when she clearly doesn't. */
  readonly suggestion: string | null
  /**
   * A key of REACTIONS. "none" means the service is sure that no mood fits; null means that it was
   * unsure or that the reply is unfinished.
   */
  readonly reaction: string | null
  /** How well each installed clip fits, by clip id. Only of a finished reply. */
  readonly ranking: Readonly<Record<string, number>> | null
  readonly face: string | null
  readonly calm: boolean
}

/** The body actions that a reply may commit her to. */
export const ACTIONS: Readonly<Record<string, string>> = Object.freeze({
  wave: 'Wave hello or goodbye with one hand',
  heart: 'Make a heart shape with her hands',
  sit: 'Sit down and stay seated',
  stand: 'Stand back up from sitting',
  dance: 'Dance, when no particular dance style is named',
  'random-dance': 'Pick any dance at random, when asked to surprise or choose for herself',
  'random-motion': 'Pick any motion at random, when asked to surprise with any move',
  smile: 'Give a big visible smile on request',
  laugh: 'Laugh visibly on request',
  closer: 'Step closer to the viewer or camera',
  back: 'Step back, further away from the viewer',
  'walk-around': 'Wander or stroll around the screen',
  'run-around': 'Run or jog around the screen',
  stay: 'Stop the current animation, stop moving, stay where she is',
  'go-upper-left': 'Walk to the upper left corner of the screen',
  'go-upper-right': 'Walk to the upper right corner of the screen',
  'go-lower-left': 'Walk to the lower left corner of the screen',
  'go-lower-right': 'Walk to the lower right corner of the screen',
  'go-top': 'Walk to the top edge of the screen',
  'go-bottom': 'Walk to the bottom edge of the screen',
  'go-left': 'Walk to the left side of the screen',
  'go-right': 'Walk to the right side of the screen',
  'go-center': 'Walk to the center of the screen',
})

/**
 * Serves both as the options offered and as the list that reactionOf accepts, so an entry added
 * here is asked for and let through at once.
 */
export const REACTIONS: Readonly<Record<string, string>> = Object.freeze({
  affection: 'The assistant expresses love or fondness for the user, or sends the user a hug',
  celebration: 'The assistant congratulates or celebrates good news or an achievement',
  amusement: 'The assistant is laughing or finds something funny',
  greeting: 'The assistant is saying hello or welcoming the user back',
  gratitude: 'The assistant is sincerely thanking the user',
  agreement:
    'The assistant tells the user that their opinion or statement is correct. Saying yes to a request is not agreement',
  curiosity: 'The assistant is intrigued and wondering about something',
  empathy: 'The assistant is comforting the user about something hard, sad or frightening',
  none: 'An ordinary informative reply, accepting or acknowledging a request, or anything sad, grave, medical or about loss where body language would be inappropriate',
})

const NO_ACTION =
  'She performs nothing physical in this reply, or what she promises matches none of the other options'

/**
 * The texts refer to user_said and assistant_replied by name, so those keys of the state in
 * replyRequest can't be renamed without changing these too.
 */
const ASK = Object.freeze({
  performs:
    'In assistant_replied, does the assistant herself commit to doing something with her body right now: a movement, gesture, dance, pose, walking somewhere, following, coming closer, sitting, or stopping and staying in place? Answer no when she declines or says she cannot, when the action is hypothetical, conditional, quoted, in the past or planned for later, when she only explains, describes or asks about it, and when the only action is talking, singing, thinking or working on a task.',
  what: 'Which one option is the physical action the assistant says she is performing right now in assistant_replied? When she agrees to perform without naming it, such as "watch this" or "here goes", choose the option that best matches what user_said asked for.',
  reaction: 'Which body-language reaction fits the feeling the assistant expresses in assistant_replied?',
  face: "Which facial expression is on the assistant's own face while she says assistant_replied? Choose from how she feels in her words, not from how the user feels.",
})
/**
 * Starts with a blank because it is appended straight to another instruction.
 */
const REFERS =
  ' When user_said or assistant_replied refers back to an earlier turn, such as "another one", "a different one" or "again", read earlier to tell what kind of action is meant.'

const EARLIER = 6 // turns

/** How sure the service must be. A reply under way may still turn around. */
const SURE = Object.freeze({
  /** Less than this it gives to advice, too: she lay down for a nap when asked how one sleeps better. */
  performs: 0.7,
  partial: 0.85,
  finished: 0.6,
  reaction: 0.75,
  /** She does nothing when a promise is this unlikely and "none" this likely. */
  idle: 0.2,
  none: 0.7,
})

/**
 * The prefixes keep clips and actions apart in one record of options: a clip "wave" is
 * "clip:wave", the action is "action:wave", and neither can overwrite "none".
 */
const CLIP = 'clip:'
const ACTION = 'action:'

/** Asks what her reply commits her body to, which reaction fits and what is on her face. */
export function replyRequest({ user, reply, clips, character, faces, history }: ReplyQuestion): QuestionBody {
  const name = text(character, LIMITS.character) || 'The assistant'
  // Turns without words are dropped first, because what is left decides three things together: the
  // hint in the situation, the `earlier` field and the REFERS sentence. None of them may appear
  // without the others, or the service would be told to read turns that it wasn't given.
  const earlier = earlierTurns(history, EARLIER).filter(({ said }) => said)
  const [before, refers] = earlier.length
    ? ['; earlier holds the turns before it, oldest first', REFERS]
    : ['', '']
  // With no usable face the question is left out. Its answer is then missing, and choiceAnswer
  // reads that as an empty choice with confidence 0.
  const hasFaces = Object.keys(cleanFaces(faces).criteria).length > 0
  return {
    model: MODEL,
    state: {
      situation: `${name} is a 3D avatar on the user's screen with a real animated body. This is the latest exchange of a voice conversation${before}.`,
      ...(earlier.length > 0 && { earlier }),
      user_said: text(user, LIMITS.user),
      assistant_replied: text(reply, LIMITS.reply),
    },
    questions: {
      performs: { type: 'noul', instructions: ASK.performs + refers },
      what: { type: 'choice', instructions: ASK.what + refers, criteria: moves(clips) },
      reaction: { type: 'choice', instructions: ASK.reaction, criteria: REACTIONS },
      ...(hasFaces && { face: faceQuestion(ASK.face, faces, 'reply') }),
    } satisfies Record<string, Question>,
  }
}

/** Everything she could be doing. */
function moves(clips: readonly ClipRow[]): Record<string, string> {
  const criteria: Record<string, string> = {}
  for (const { id, label, category, aliases } of cleanClips(clips)) {
    // An empty category adds nothing. Label "Wave", category "greeting" and alias "hi" give:
    // Installed animation "Wave" (greeting). Also called: hi
    const kind = category && ` (${category})`
    const names = aliases.length > 0 ? `. Also called: ${aliases.join(', ')}` : ''
    criteria[CLIP + id] = `Installed animation "${label}"${kind}${names}`
  }
  for (const [id, description] of Object.entries(ACTIONS)) criteria[ACTION + id] = description
  return { ...criteria, none: NO_ACTION }
}

/** Reads the answers. `clips` and `faces` must be the ones that were offered. */
export function interpretReply(
  answers: Answers,
  clips: readonly ClipRow[],
  { partial = false, faces }: { readonly partial?: boolean; readonly faces: readonly FaceOption[] },
): ReplyDecision {
  // Cleaned the same way as in moves, so that these ids equal the ones that were offered.
  const installed = new Set(cleanClips(clips).map(({ id }) => CLIP + id))
  // Null is kept here although `read` turns it into 0: a question left unanswered must not pass
  // for a clear no in isIdle.
  const performs = noul(answers.performs)
  const what = choiceAnswer(answers, 'what')
  // "none", an unknown id and a missing answer all become empty here, and an empty choice can
  // never act.
  const choice = installed.has(what.choice) || isAction(what.choice) ? what.choice : ''
  const face = choiceAnswer(answers, 'face')
  const read = {
    performs: performs ?? 0,
    choice,
    weight: chanceOf(what, what.choice),
    face: chosenFace(face, faces),
    calm: calmFace(face),
  }
  // With performs 0.8 and weight 0.7 a finished reply acts, since 0.7 reaches 0.6, but a partial
  // one doesn't, since it needs 0.85.
  const acts =
    choice && read.performs >= SURE.performs && read.weight >= (partial ? SURE.partial : SURE.finished)
  // No veto yet, as the promise may still come in the words that follow.
  if (partial) return { ...read, suggestion: acts ? choice : null, reaction: null, ranking: null }
  // Performs 0.1 with "none" at 0.8 gives "veto", which makes replyAvatarAction return null.
  // Performs 0.4 gives null, which leaves it to judge by the words alone.
  return {
    ...read,
    suggestion: acts ? choice : isIdle(performs, what) ? 'veto' : null,
    reaction: reactionOf(choiceAnswer(answers, 'reaction')),
    ranking: rankingOf(what, installed),
  }
}

/**
 * Own keys only, so that an inherited name such as "action:constructor" is refused.
 */
const isAction = (choice: string): boolean =>
  choice.startsWith(ACTION) && Object.hasOwn(ACTIONS, choice.slice(ACTION.length))

/**
 * Reads the probability of "none" and not the choice, so an answer without probabilities counts 0
 * and vetoes nothing.
 */
const isIdle = (performs: number | null, what: ChoiceAnswer): boolean =>
  performs !== null && performs <= SURE.idle && chanceOf(what, 'none') >= SURE.none

const reactionOf = ({ choice, confidence }: ChoiceAnswer): string | null =>
  Object.hasOwn(REACTIONS, choice) && confidence >= SURE.reaction ? choice : null

/**
 * Keys lose their prefix because pickClip looks clips up by bare id. Without probabilities the
 * record is empty, and pickClip falls back to chance.
 */
function rankingOf({ probabilities }: ChoiceAnswer, installed: ReadonlySet<string>): Record<string, number> {
  const ranking: Record<string, number> = {}
  for (const [option, chance] of Object.entries(probabilities ?? {})) {
    // Actions and "none" are skipped, and so is a number sent as a string, such as "0.4".
    if (installed.has(option) && Number.isFinite(chance)) {
      ranking[option.slice(CLIP.length)] = probability(chance)
    }
  }
  return ranking
}
