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
