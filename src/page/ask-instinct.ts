/*
 * Turns a decision request into a question, sends it and reads the reply as a decision. What is
 * too slight to ask is dropped first; then question() builds a body, and most kinds are later
 * interpreted against that same body, so a new kind needs a branch in both question() and read().
 * Null as the whole result means that nothing was sent, while a null decision inside a result
 * means that a reply came without a usable answer. Nothing is kept between requests.
 */
import type { StylingDecisions } from '../body/styling-decisions'
import type {
  AskInstinct,
  Decision,
  DecisionKind,
  DecisionRequest,
  DecisionResult,
} from '../companion/decisions'
import {
  type Answers,
  gestureRequest,
  interpretGestures,
  interpretListen,
  interpretLook,
  interpretMotions,
  interpretReply,
  listenRequest,
  lookRequest,
  MODEL,
  type QuestionBody,
  replyRequest,
  text,
  textWeight,
} from '../companion/instinct-protocol'
import { isRecord } from '../skeleton/record'
import { TALK_MOTIONS } from '../talk/talk-motions'

type Post = (question: { readonly kind: DecisionKind; readonly body: QuestionBody }) => Promise<unknown>

/** Characters of a text that are weighed, and the least weight worth a question. */
const LISTEN = { length: 1200, weight: 12 }
const BODY = { length: 300, weight: 3 }
const REPLY_LENGTH = 2000

/** Opens the service for a call. Only that it answers counts. */
const GREETING = Object.freeze<QuestionBody>({
  model: MODEL,
  state: 'hello',
  questions: { greeting: { type: 'noul', instructions: 'Is this a greeting?' } },
})

/**
 * Makes the road to the decision service. `handler` gives the app's end of it, if there is one. Questions about
 * her looks and poses need the rules for `styling`. Without a time limit: a caller that can't wait bounds its
 * own wait. `now` is in ms.
 */
export function createAskInstinct(
  handler: () => Post | null,
  styling: StylingDecisions | null,
  now: () => number = () => performance.now(),
): AskInstinct {
  return async (request) => {
    // Looked up for each request, so the app's end may appear or go away between two of them.
    const send = handler()
    const body = send && isWorthAsking(request) ? question(request, styling) : null
    if (!send || !body) return null
    const asked = now()
    // A rejection isn't caught here; it rejects the caller's promise.
    const reply = await send({ kind: request.kind, body })
    // Covers the wait for the reply alone, in whole ms: from 100.2 to 350.9 gives 251.
    const latencyMs = Math.round(now() - asked)
    const { state, answers } = readReply(reply)
    const decision = answers ? read(request, body, answers, styling, latencyMs) : null
    if (request.kind !== 'look') return { state, decision }
    // A look reports its styling even when the decision is null, so the caller learns why the
    // local rules had to choose.
    return { state, decision, styling: stylingOf(state, decision, body, latencyMs) }
  }
}

/**
 * Holds back only free text: "listen" must reach weight 12, "body" weight 3, and a reply must not
 * be empty after text(). A value that isn't a string fails. Other kinds pass, and question() may
 * still turn them down with null.
 */
function isWorthAsking(request: DecisionRequest): boolean {
  const weighs = (words: unknown, { length, weight }: typeof BODY) =>
    typeof words === 'string' && textWeight(text(words, length)) >= weight
  if (request.kind === 'listen') return weighs(request.partial, LISTEN)
  if (request.kind === 'body') return weighs(request.text, BODY)
  return (
    request.kind !== 'reply' ||
    (typeof request.reply === 'string' && text(request.reply, REPLY_LENGTH) !== '')
  )
}

function question(request: DecisionRequest, styling: StylingDecisions | null): QuestionBody | null {
  switch (request.kind) {
    case 'warm':
      return GREETING
    case 'listen':
      return listenRequest(request)
    case 'reply':
      return replyRequest(request)
    case 'look':
      return lookRequest(request)
    case 'gestures':
      return gestureRequest({ ...request, motions: offered(request.motions) })
    case 'body':
      // Without styling the optional call gives undefined, which attempt() makes null, so nothing
      // is sent. The next three kinds work the same way.
      return attempt(() => styling?.bodyRequest(request))
    case 'pick':
      return attempt(() => styling?.pickRequest(request))
    case 'photo-pose':
      return attempt(() => styling?.photoRequest(request))
    case 'suggest':
      return attempt(() => styling?.suggestRequest(request))
    // Reached by a kind outside the declared ones, such as "toString"; a lookup in a plain object
    // would have found an inherited function for it.
    default:
      return null
  }
}

/** The talking motions a question names, as the service needs them described. */
function offered(ids: readonly string[] | undefined) {
  // Own keys only: an inherited name like "constructor" would otherwise get through without a
  // label. No list stays undefined.
  return ids
    ?.filter((id) => Object.hasOwn(TALK_MOTIONS, id))
    .map((id) => ({ id, label: TALK_MOTIONS[id].label, about: TALK_MOTIONS[id].about }))
}

/**
 * The reply may be anything, so both fields are checked separately: "off" with unusable answers
 * keeps its state, and a bare string gives "unavailable" and null.
 */
function readReply(reply: unknown): { state: string; answers: Answers | null } {
  const { state, answers } = isRecord(reply) ? reply : {}
  return {
    state: typeof state === 'string' ? state : 'unavailable',
    answers: isRecord(answers) ? answers : null,
  }
}

function read(
  request: DecisionRequest,
  body: QuestionBody,
  answers: Answers,
  styling: StylingDecisions | null,
  latencyMs: number,
): Decision | null {
  const fromService = { source: 'rulo', latencyMs } as const
  switch (request.kind) {
    case 'warm':
      return { kind: 'warm' }
    case 'listen':
      return { kind: 'listen', ...interpretListen(answers, request.faces) }
    case 'reply': {
      const options = { partial: request.partial === true, faces: request.faces }
      return { kind: 'reply', ...interpretReply(answers, request.clips, options) }
    }
    case 'gestures':
      return readGestures(body, answers)
    case 'look':
      return interpretLook(answers, body)
    case 'body': {
      const decision = attempt(() => styling?.interpretBody(answers, body))
      // The decision is spread first, so the kind, source and latency set here win over fields of
      // the same name. Null stays null.
      return decision && { ...decision, kind: 'body', ...fromService }
    }
    case 'pick': {
      const decision = attempt(() => styling?.interpretPick(answers, body))
      return decision && { ...decision, kind: 'pick', ...fromService }
    }
    case 'photo-pose': {
      const decision = attempt(() => styling?.interpretPhoto(answers, body))
      return decision && { ...decision, kind: 'photo-pose', ...fromService }
    }
    case 'suggest': {
      const decision = attempt(() => styling?.interpretSuggest(answers, request.asked === true))
      return decision && { ...decision, kind: 'suggest', ...fromService }
    }
  }
}

/** One gesture a clause; the clause questions are named "g" and a number. */
function readGestures({ questions }: QuestionBody, answers: Answers): Decision {
  // Counted in the question, not in the answers: g0, g1 and motion make 2, however many of them
  // were answered.
  const clauses = Object.keys(questions).filter((name) => /^g\d+$/.test(name)).length
  const gestures = interpretGestures(answers, clauses)
  const { criteria } = questions.motion ?? {}
  const motions = criteria ? interpretMotions(answers, criteria) : null
  // Spreading the gestures copies the elements but not their items property, so that is added by
  // itself, and only if some clause has a number: [2, null] is kept, [null, null] left out.
  return {
    kind: 'gestures',
    gestures: [...gestures],
    ...(gestures.items.some((item) => item !== null) && { items: gestures.items }),
    ...(motions && { motions }),
  }
}

function stylingOf(
  state: string,
  decision: Decision | null,
  { questions }: QuestionBody,
  latencyMs: number,
): DecisionResult['styling'] {
  const candidates = Object.keys(questions.look?.criteria ?? {}).length
  // The reason is the reply's state, so a look whose answer can't be read gives "ready" here.
  if (decision?.kind !== 'look') return { source: 'local', reason: state, candidates, latencyMs }
  return { source: 'rulo', reason: '', candidates, latencyMs, ranking: decision.ranking }
}

/** What can't be put or read is no question and no decision. */
function attempt<Value>(make: () => Value | null | undefined): Value | null {
  try {
    return make() ?? null
  } catch {
    return null
  }
}
