import type {
  BodyDecision,
  BodyQuestion,
  PhotoPoseDecision,
  PhotoPoseQuestion,
  PickDecision,
  PickQuestion,
  SuggestDecision,
  SuggestQuestion,
} from '../body/styling-decisions'
import type {
  Answers,
  GestureDecision,
  ListenDecision,
  ListenQuestion,
  LookDecision,
  LookQuestion,
  ReplyDecision,
  ReplyQuestion,
} from '../companion/instinct-protocol'
import type { LookSelection } from '../options/look-selection'
import type { MenuCatalogue } from './menus'

/** A request to the app's stores: the method and its parameters, side by side. */
export type StoreCall =
  | { readonly method: 'looks-list'; readonly slug: string }
  | { readonly method: 'looks-save'; readonly slug: string; readonly look: unknown }
  | { readonly method: 'looks-remove'; readonly slug: string; readonly id: string }
  | { readonly method: 'photos-save'; readonly slug: string; readonly png: string }
  | { readonly method: 'taste-get'; readonly slug: string }
  | {
      readonly method: 'taste-add'
      readonly slug: string
      readonly kind: 'liked' | 'passed'
      readonly entry: unknown
    }
  | { readonly method: 'poses-list' }
  | { readonly method: 'poses-get'; readonly id: string; readonly slug: string }
  | { readonly method: 'poses-save'; readonly pose: unknown }
  | { readonly method: 'poses-rename'; readonly id: string; readonly name: string }
  | { readonly method: 'poses-delete'; readonly id: string }
  | {
      readonly method: 'poses-solved'
      readonly id: string
      readonly slug: string
      readonly angles: unknown
      readonly rig: string
    }

/** The app's reply. Which fields come with `ok` depends on the method; each is read where it is used. */
export interface StoreReply {
  readonly ok: boolean
  readonly error?: string
  readonly value?: unknown
  readonly poses?: unknown
  readonly saved?: unknown
  readonly renamed?: unknown
  readonly pose?: unknown
}

/** A typed question for the decision service, as its caller puts it. */
export type DecisionRequest =
  | { readonly kind: 'warm' }
  | ({ readonly kind: 'listen' } & ListenQuestion)
  | ({ readonly kind: 'reply' } & ReplyQuestion)
  | {
      readonly kind: 'gestures'
      readonly clauses: readonly string[]
      /** Ids of talking motions. */
      readonly motions?: readonly string[]
      readonly context?: string
    }
  | ({ readonly kind: 'look' } & LookQuestion)
  | ({ readonly kind: 'body' } & BodyQuestion)
  | ({ readonly kind: 'pick' } & PickQuestion)
  | ({ readonly kind: 'photo-pose' } & PhotoPoseQuestion)
  | ({ readonly kind: 'suggest' } & SuggestQuestion)

export type DecisionKind = DecisionRequest['kind']

/** The app's answer to a posted question. */
export interface DecisionReply {
  /** "ready", "off", "sign-in-required" or another state of the service. */
  readonly state: string
  readonly answers?: Answers
}

interface FromService {
  readonly source: 'rulo'
  /** Whole milliseconds from posting to the answer. */
  readonly latencyMs: number
}

export type Decision =
  | { readonly kind: 'warm' }
  | ({ readonly kind: 'listen' } & ListenDecision)
  | ({ readonly kind: 'reply' } & ReplyDecision)
  | GestureDecision
  | LookDecision
  | ({ readonly kind: 'body' } & BodyDecision & FromService)
  | ({ readonly kind: 'pick' } & PickDecision & FromService)
  | ({ readonly kind: 'photo-pose' } & PhotoPoseDecision & FromService)
  | ({ readonly kind: 'suggest' } & SuggestDecision & FromService)

/** Who ordered the looks of a "look" question. */
export interface Styling {
  readonly source: 'rulo' | 'local'
  /** Empty when the service decided, else the state it was in. */
  readonly reason: string
  readonly candidates: number
  readonly latencyMs: number
  readonly ranking?: readonly string[]
}

/** What a question came to. A null decision leaves the choice to the local rules. */
export interface DecisionResult {
  readonly state: string
  readonly decision: Decision | null
  /** Only for "look". */
  readonly styling?: Styling
}

/** Puts one question; null when nothing was asked. Fails when the app's call fails. */
export type AskInstinct = (request: DecisionRequest) => Promise<DecisionResult | null>

/** The messages the page sends, and what comes with each. */
export interface Messages {
  ready: { readonly clips: readonly string[]; readonly catalogue: MenuCatalogue | null }
  error: { readonly message: string }
  /** The first frame has been drawn. */
  shown: Record<never, never>
  warning: { readonly message: string }
  /** `user` when the text is meant for the user; a log line otherwise. */
  notice: { readonly message: string; readonly user?: true }
  /** A line for the voice model to say during a call. */
  commentary: { readonly text: string }
  look: {
    readonly catalogue: MenuCatalogue | null
    /** The look the app keeps and hands back at the next start. */
    readonly selection?: LookSelection
    /** She is back in her usual look. */
    readonly reset?: true
  }
  opacity: { readonly value: number }
  view: { readonly changed: boolean }
  /** A trick played to its end. */
  finished: { readonly id: string }
  napping: Record<never, never>
  awake: Record<never, never>
  lipsync: { readonly status: string }
  health: { readonly line: string }
  frames: {
    readonly count: number
    readonly fps: number
    readonly busy: boolean
    readonly visemes: Readonly<Record<string, number>>
    readonly sources: Readonly<Record<string, number>>
  }
}

interface Handler {
  postMessage(message: unknown): unknown
}

/** The app's end of the bridge, as its web view puts it in place before the page's script runs. */
function handler(name: 'puppy' | 'store' | 'instinct'): Handler | undefined {
  const { webkit } = globalThis as { webkit?: { messageHandlers?: Record<string, Handler | undefined> } }
  return webkit?.messageHandlers?.[name]
}

/** Tells the app something. Nobody answers, and what can't be delivered is dropped. */
export function post<Type extends keyof Messages>(type: Type, fields: Messages[Type]): void {
  try {
    const sent = handler('puppy')?.postMessage({ type, ...fields })
    // Some hosts answer even here; a refusal is nobody's concern.
    if (sent instanceof Promise) sent.catch(() => {})
  } catch {
    // The app has gone away.
  }
}

/** Shows the user a line. */
export function tellUser(message: string): void {
  if (message) post('notice', { message, user: true })
}

/** Asks one of the app's stores. Never fails: what goes wrong comes back as `ok` false and an `error`. */
export async function store(call: StoreCall): Promise<StoreReply> {
  const stores = handler('store')
  if (!stores) return { ok: false, error: 'Not available here.' }
  try {
    const reply = (await stores.postMessage(call)) as StoreReply | null | undefined
    return reply ?? { ok: false, error: 'No answer.' }
  } catch (error) {
    return { ok: false, error: messageOf(error) }
  }
}

/** The app's way to the decision service; null where there is none. */
export function decisionService(): ((question: unknown) => Promise<unknown>) | null {
  const service = handler('instinct')
  return service ? async (question) => service.postMessage(question) : null
}

export const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error))
