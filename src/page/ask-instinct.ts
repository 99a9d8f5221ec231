import type { StylingDecisions } from '../body/styling-decisions'
import type {
  AskInstinct,
  Decision,
  DecisionKind,
  DecisionRequest,
  DecisionResult,
} from '../companion/decisions'
import type { Answers, InstinctProtocol, QuestionBody } from '../companion/instinct-protocol'
import { isRecord } from '../options/record'
import type { TalkingMotion } from '../talk/talk-motions'

/** The rules that put questions into words and read their answers. A kind whose rules are missing asks nothing. */
export interface QuestionRules {
  readonly protocol: InstinctProtocol | null
  readonly styling: StylingDecisions | null
  readonly motions: {
    readonly TALK_MOTIONS: Readonly<Record<string, Pick<TalkingMotion, 'label' | 'about'>>>
  } | null
}

type Post = (question: { readonly kind: DecisionKind; readonly body: QuestionBody }) => Promise<unknown>

/** Characters of a text that are weighed, and the least weight worth a question. */
const LISTEN = { length: 1200, weight: 12 }
const BODY = { length: 300, weight: 3 }
const REPLY_LENGTH = 2000

/** Opens the service for a call. Only that it answers counts. */
const GREETING = Object.freeze<QuestionBody>({
  model: 'rulo-latest',
  state: 'hello',
  questions: { greeting: { type: 'noul', instructions: 'Is this a greeting?' } },
})

/**
 * Makes the road to the decision service. `handler` gives the app's end of it, if there is one.
 * Without a time limit: a caller that can't wait bounds its own wait. `now` is in ms.
 */
export function createAskInstinct(
  handler: () => Post | null,
  rules: QuestionRules,
  now: () => number = () => performance.now(),
): AskInstinct {
  return async (request) => {
    const send = handler()
    const body = send && isWorthAsking(request, rules) ? question(request, rules) : null
    if (!send || !body) return null
    const asked = now()
    const reply = await send({ kind: request.kind, body })
    const latencyMs = Math.round(now() - asked)
    const { state, answers } = readReply(reply)
    const decision = answers ? read(request, body, answers, rules, latencyMs) : null
    if (request.kind !== 'look') return { state, decision }
    return { state, decision, styling: stylingOf(state, decision, body, latencyMs) }
  }
}

function isWorthAsking(request: DecisionRequest, { protocol }: QuestionRules): boolean {
  const weighs = (text: unknown, { length, weight }: typeof BODY) =>
    typeof text === 'string' &&
    protocol !== null &&
    protocol.textWeight(protocol.text(text, length)) >= weight
  if (request.kind === 'listen') return weighs(request.partial, LISTEN)
  if (request.kind === 'body') return weighs(request.text, BODY)
  if (request.kind !== 'reply') return true
  return typeof request.reply === 'string' && !!protocol?.text(request.reply, REPLY_LENGTH)
}

function question(
  request: DecisionRequest,
  { protocol, styling, motions }: QuestionRules,
): QuestionBody | null {
  switch (request.kind) {
    case 'warm':
      return GREETING
    case 'listen':
      return protocol?.listenRequest(request) ?? null
    case 'reply':
      return protocol?.replyRequest(request) ?? null
    case 'look':
      return protocol?.lookRequest(request) ?? null
    case 'gestures':
      return protocol?.gestureRequest({ ...request, motions: offered(request.motions, motions) }) ?? null
    case 'body':
      return attempt(() => styling?.bodyRequest(request))
    case 'pick':
      return attempt(() => styling?.pickRequest(request))
    case 'photo-pose':
      return attempt(() => styling?.photoRequest(request))
    case 'suggest':
      return attempt(() => styling?.suggestRequest(request))
    default:
      return null
  }
}

/** The talking motions a question names, as the service needs them described. */
function offered(ids: readonly string[] | undefined, motions: QuestionRules['motions']) {
  const table = motions?.TALK_MOTIONS ?? {}
  return ids
    ?.filter((id) => Object.hasOwn(table, id))
    .map((id) => ({ id, label: table[id].label, about: table[id].about }))
}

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
  { protocol, styling }: QuestionRules,
  latencyMs: number,
): Decision | null {
  const fromService = { source: 'rulo', latencyMs } as const
  switch (request.kind) {
    case 'warm':
      return { kind: 'warm' }
    case 'listen':
      return protocol && { kind: 'listen', ...protocol.interpretListen(answers, request.faces) }
    case 'reply': {
      const options = { partial: request.partial === true, faces: request.faces }
      return protocol && { kind: 'reply', ...protocol.interpretReply(answers, request.clips, options) }
    }
    case 'gestures':
      return protocol && readGestures(body, answers, protocol)
    case 'look':
      return protocol?.interpretLook(answers, body) ?? null
    case 'body': {
      const decision = attempt(() => styling?.interpretBody(answers, body))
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
function readGestures({ questions }: QuestionBody, answers: Answers, protocol: InstinctProtocol): Decision {
  const clauses = Object.keys(questions).filter((name) => /^g\d+$/.test(name)).length
  const gestures = protocol.interpretGestures(answers, clauses)
  const { criteria } = questions.motion ?? {}
  const motions = criteria ? protocol.interpretMotions(answers, criteria) : null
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
