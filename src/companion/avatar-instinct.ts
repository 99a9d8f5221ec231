import type { Avatar3D } from '../renderer/avatar3d'
import type { FaceDirector } from '../renderer/face/face-director'
import type { FaceFrame } from '../renderer/face/felt-expressions'
import type { CaptionRow } from './caption-row'
import type { AskInstinct } from './decisions'

/** What a reaction asks the page to do with her body: "motion:", "pose:" or "walk:" and an id, or "stay". */
export type RigAction = string

/** Reads a call for her face, her reactions and the moves her reply promises. */
export interface AvatarInstinct {
  readonly active: boolean
  /** The decision service can be asked in this call. */
  readonly available: boolean
  readonly warming: boolean
  readonly face: FaceDirector
  readonly companion: {
    readonly performedTurns: ReadonlySet<string>
    /** Her reply to that turn moves nothing more. */
    performed(turn: string): void
  }
  /** A fresh session for a call. */
  start(): Promise<void>
  reset(): void
  receive(row: CaptionRow): void
  /** With `blocked` its due reaction is held back. */
  frame(now: number, speaking: boolean, blocked: boolean): FaceFrame
  /** Somebody else moves her: pending reactions are dropped and new ones wait for a while. */
  pause(): void
  notePerformed(clip: string): void
  lastPerformed(): { readonly id: string; readonly at: number } | null
  actionFor(reaction: string, avatar: Avatar3D, last?: string | null): RigAction | null
}

export interface InstinctOptions {
  readonly decide: AskInstinct
  /** Null before she is here. */
  avatar(): Avatar3D | null
  perform(action: RigAction): void
  /** Somebody sees her, so she may act. */
  visible(): boolean
  /** A line for the log. */
  log(text: string): void
  /** A line for the user. */
  notify(text: string): void
}
