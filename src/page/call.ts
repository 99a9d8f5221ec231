import type { FaceMood } from '../renderer/felt-expressions'
import type { CommandResult } from '../stage/agent-command'
import type { VoiceSignal } from '../stage/frame-state'

/** One caption event of a call. The same row arrives again each time it grows. */
export interface CaptionRow {
  readonly id: string
  /** Rows of other roles than "user" and "assistant" change nothing. */
  readonly role: string
  /** The whole row so far. */
  readonly text: string
  /** The row's start and end on the call's clock. */
  readonly start_ms: number
  readonly end_ms: number
  /** The words this event added, and where they lie on the call's audio clock. */
  readonly delta?: string
  readonly delta_start_ms?: number
  readonly delta_end_ms?: number
}

/** What the voice model hears of a turn it handed off. */
export interface HandOffAnswer {
  readonly handled: true
  readonly cancelled: boolean
  readonly control: 'motion-control' | 'pose-control' | 'photo' | 'look-control'
  readonly text: string
}

/** A voice call, as the page follows it. */
export interface Call {
  readonly on: boolean
  /** A task that the call handed off is under way. */
  working: boolean
  start(): void
  end(): void
  transcript(row: CaptionRow): void
  /** Null when the turn is not hers. */
  handOff(turn: { readonly text: string; readonly rowId: string }): Promise<HandOffAnswer | null>
  /** The agent's body tool. Fails with a message for the agent. */
  bodyCommand(request: { readonly action: string; readonly prompt: string }): Promise<CommandResult>
  /** Runs once in every frame, after the felt faces. */
  talkFrame(now: number, voice: VoiceSignal, felt: FaceMood): void
}

/** Knows that a call is on, and leaves every word of it to the app. */
export class QuietCall implements Call {
  on = false
  working = false

  start(): void {
    this.on = true
    this.working = false
  }

  end(): void {
    this.on = false
    this.working = false
  }

  transcript(): void {}

  async handOff(): Promise<null> {
    return null
  }

  async bodyCommand(): Promise<never> {
    throw new Error('The Avatar is not ready.')
  }

  talkFrame(): void {}
}
