import type { AheadJob } from '../body/ahead-job'
import type { Avatar3D } from '../renderer/avatar3d'
import type { MyPosesStore } from './my-poses-store'
import type { PoseSpec } from './pose-spec'
import type { SolveReport } from './solve-report'
import type { WrittenPoseSpec } from './written-pose'

export interface MyPoseEntry {
  readonly id: string
  readonly name: string
  readonly prompt?: string
}

export interface PoseStudioState {
  readonly busy: boolean
  /** The last message for the user. */
  readonly message: string
  readonly mine: readonly MyPoseEntry[]
  /** The My Pose she wears. */
  readonly current: string | null
}

/** How a pose was asked for. */
export type PoseVia = 'typed' | 'said' | 'menu'

/** The pose on show before the user keeps or drops it. */
export interface PosePreview {
  readonly name: string
  readonly report: SolveReport | null
}

/** A pose to make unseen: its solver's form, or words. */
export interface PoseAheadRequest {
  readonly spec?: PoseSpec
  readonly raw?: WrittenPoseSpec
  readonly prompt?: string
}

/** Makes, previews and keeps poses. Every promise tells whether it was done. */
export interface PoseStudio {
  readonly state: PoseStudioState
  readonly preview: PosePreview | null
  /** The My Pose still on her. */
  readonly held: { readonly id: string } | null
  pose(
    spec: PoseSpec,
    options: {
      readonly raw?: WrittenPoseSpec
      readonly prompt?: string
      readonly via?: PoseVia
      readonly source?: string
    },
  ): Promise<boolean>
  /** Makes a pose from words. */
  request(words: string, options: { readonly via: PoseVia }): Promise<boolean>
  /** Makes a pose unseen, to be shown when the user's last word confirms it. Null when she can't be posed now. */
  ahead(request: PoseAheadRequest): AheadJob | null
  save(name: string): Promise<boolean>
  apply(id: string): Promise<boolean>
  rename(id: string, name: string): Promise<boolean>
  remove(id: string): Promise<boolean>
  discard(): boolean
  /** Something else took her over. */
  release(): void
  /** Back to resting. */
  rest(): void
  /** Reads My Poses from the app. Never fails. */
  refresh(): Promise<void>
  supported(): boolean
}

export interface PoseStudioOptions {
  /** Null before she is here. */
  getAvatar(): Avatar3D | null
  slug(): string
  readonly store: MyPosesStore
  /** Writes a pose from words. */
  compose(): Promise<{ readonly ok: false; readonly error: string }>
  /** Runs before a pose goes on her. */
  prepare(avatar: Avatar3D): void
  changed(state: PoseStudioState): void
}
