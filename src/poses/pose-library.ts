/** A whole pose that anybody's body can take. */
export interface PoseLibraryEntry {
  readonly id: string
  readonly description: string
  /** As it is written and kept in My Poses. */
  readonly spec: { readonly name: string }
  /** As the solver takes it. */
  readonly solve: object
}

export interface PoseLibrary {
  readonly POSE_LIBRARY: readonly PoseLibraryEntry[]
  poseById(id: string): PoseLibraryEntry | null
}
