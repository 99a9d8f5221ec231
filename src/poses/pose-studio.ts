import type { Avatar3D } from '../renderer/avatar3d'
import type { MyPosesStore } from './my-poses-store'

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

/** Makes, previews and keeps poses. Every promise tells whether it was done. */
export interface PoseStudio {
  readonly state: PoseStudioState
  /** The pose on show before the user keeps or drops it. */
  readonly preview: object | null
  /** The My Pose still on her. */
  readonly held: object | null
  pose(
    spec: object,
    options: {
      readonly raw: object
      readonly prompt: string
      readonly via: 'menu' | 'said'
      readonly source: string
    },
  ): Promise<boolean>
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
