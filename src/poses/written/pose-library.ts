import { deepFreeze } from '../../options/artist-gate'
import type { PoseSpec } from '../solve/pose-spec'
import { LIBRARY_POSES } from './library-poses'
import { solverForm, type WrittenPoseSpec } from './written-pose'

/** A whole pose that anybody's body can take. */
export interface PoseLibraryEntry {
  readonly id: string
  /** What the pose looks like, in a sentence. */
  readonly description: string
  /** As it is written and kept in My Poses. */
  readonly spec: WrittenPoseSpec
  /** As the solver takes it. */
  readonly solve: PoseSpec
}

export interface PoseLibrary {
  readonly POSE_LIBRARY: readonly PoseLibraryEntry[]
  poseById(id: string): PoseLibraryEntry | null
}

export const POSE_LIBRARY: readonly PoseLibraryEntry[] = deepFreeze(
  LIBRARY_POSES.map(([id, description, pose]) => {
    const spec: WrittenPoseSpec = { mode: 'new', ...pose }
    return { id, description, spec, solve: solverForm(spec) }
  }),
)

/** The pose with exactly this id. */
export function poseById(id: string): PoseLibraryEntry | null {
  return POSE_LIBRARY.find((entry) => entry.id === id) ?? null
}
