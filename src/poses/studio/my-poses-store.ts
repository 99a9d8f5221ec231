import type { JointAngles } from '../body/joint-angles'
import type { PoseSpec } from '../solve/pose-spec'
import type { PoseLibrary } from '../written/pose-library'
import type { WrittenPoseSpec } from '../written/written-pose'
import { dated } from './kept'

/** What is asked of the app's keeping of poses. */
export type PoseStoreCall =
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
export interface PoseStoreReply {
  readonly ok: boolean
  readonly error?: string
  readonly poses?: unknown
  readonly saved?: unknown
  readonly renamed?: unknown
  readonly pose?: unknown
}

/** A pose to keep, as it was made for the character on screen. */
export interface NewMyPose {
  readonly name: string
  readonly prompt: string
  readonly spec: WrittenPoseSpec
  readonly slug: string
  readonly angles: JointAngles
  /** The signature of the body that the angles fit. */
  readonly rig: string
}

/** My Poses in the app's keeping. Every reply tells by `ok` whether it worked. */
export interface MyPosesStore {
  list(): Promise<PoseStoreReply>
  get(id: string, slug: string): Promise<PoseStoreReply>
  save(pose: NewMyPose): Promise<PoseStoreReply>
  rename(id: string, name: string): Promise<PoseStoreReply>
  remove(id: string): Promise<PoseStoreReply>
  solved(id: string, slug: string, angles: object, rig: string): Promise<PoseStoreReply>
}

/** The solver's form of a written pose, which is kept with it; or why it can't be kept, in words for the user. */
export type SolverForm = (pose: WrittenPoseSpec) => PoseSpec | string

/** On a phone only poses of the library have one. */
export const ofLibrary =
  ({ POSE_LIBRARY }: Pick<PoseLibrary, 'POSE_LIBRARY'>): SolverForm =>
  (pose) => {
    const written = JSON.stringify(pose)
    const entry = POSE_LIBRARY.find(({ spec }) => JSON.stringify(spec) === written)
    return entry?.solve ?? 'On iPhone, poses from the Pose Library can be saved.'
  }

export function myPosesStore(
  ask: (call: PoseStoreCall) => Promise<PoseStoreReply>,
  solverForm: SolverForm,
): MyPosesStore {
  return {
    list: () => ask({ method: 'poses-list' }),
    get: (id, slug) => ask({ method: 'poses-get', id, slug }),
    async save(pose) {
      const solve = solverForm(pose.spec)
      if (typeof solve === 'string') return { ok: false, error: solve }
      return ask({ method: 'poses-save', pose: dated({ ...pose, solve }) })
    },
    rename: (id, name) => ask({ method: 'poses-rename', id, name }),
    remove: (id) => ask({ method: 'poses-delete', id }),
    solved: (id, slug, angles, rig) => ask({ method: 'poses-solved', id, slug, angles, rig }),
  }
}
