import type { LookSelection } from '../options/look-selection'
import type { PoseStoreCall, PoseStoreReply } from '../poses/studio/my-poses-store'
import { Unanswered, withinAwake } from '../renderer/patience'
import type { MenuCatalogue } from '../stage/menus'
import type { MoodMessages } from '../stage/moods'
import type { ProposedLook } from './address'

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
  | PoseStoreCall

/** The app's reply. Which fields come with `ok` depends on the method; each is read where it is used. */
export interface StoreReply extends PoseStoreReply {
  readonly value?: unknown
}

/** The messages the page sends, and what comes with each. */
export interface Messages extends MoodMessages {
  ready: { readonly clips: readonly string[]; readonly catalogue: MenuCatalogue | null }
  error: { readonly message: string }
  /** The first frame has been drawn. */
  shown: Record<never, never>
  /** `user` when the text is meant for the user; a log line otherwise. */
  notice: { readonly message: string; readonly user?: true }
  /** A line for the voice model to say during a call. */
  commentary: { readonly text: string }
  look: {
    readonly catalogue: MenuCatalogue | null
    /** The look the app keeps and hands back at the next start. */
    readonly selection?: LookSelection | ProposedLook
    /** She is back in her usual look. */
    readonly reset?: true
  }
  opacity: { readonly value: number }
  view: { readonly changed: boolean }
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

const READS = /-(list|get)$/
/** How long an app may take to keep a photo, its largest thing. */
const PATIENCE = 15_000 // ms awake

/** Asks one of the app's stores. Never fails: what goes wrong comes back as `ok` false and an `error`. */
export async function store(call: StoreCall): Promise<StoreReply> {
  const stores = handler('store')
  if (!stores) return { ok: false, error: 'Not available here.' }
  const ask = async () => stores.postMessage(call) as Promise<StoreReply | null | undefined>
  const answer = () => withinAwake(PATIENCE, ask(), 'The app doesn’t answer.')
  try {
    const reply = await answer().catch((error: unknown) => {
      // What only reads can be asked again.
      if (error instanceof Unanswered && READS.test(call.method)) return answer()
      throw error
    })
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
