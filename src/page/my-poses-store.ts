import type { PoseLibrary } from '../poses/pose-library'
import type { StoreCall, StoreReply } from './bridge'

/** My Poses in the app's keeping. Every reply tells by `ok` whether it worked. */
export interface MyPosesStore {
  list(): Promise<StoreReply>
  get(id: string, slug: string): Promise<StoreReply>
  /** Takes only poses of the library: the app keeps their solved form with them. */
  save(pose: { readonly spec: object }): Promise<StoreReply>
  rename(id: string, name: string): Promise<StoreReply>
  remove(id: string): Promise<StoreReply>
  solved(id: string, slug: string, angles: object, rig: string): Promise<StoreReply>
}

export function createMyPosesStore(
  ask: (call: StoreCall) => Promise<StoreReply>,
  { POSE_LIBRARY }: Pick<PoseLibrary, 'POSE_LIBRARY'>,
): MyPosesStore {
  return {
    list: () => ask({ method: 'poses-list' }),
    get: (id, slug) => ask({ method: 'poses-get', id, slug }),
    async save(pose) {
      const written = JSON.stringify(pose.spec)
      const entry = POSE_LIBRARY.find(({ spec }) => JSON.stringify(spec) === written)
      if (!entry) return { ok: false, error: 'On iPhone, poses from the Pose Library can be saved.' }
      return ask({ method: 'poses-save', pose: { ...pose, solve: entry.solve } })
    },
    rename: (id, name) => ask({ method: 'poses-rename', id, name }),
    remove: (id) => ask({ method: 'poses-delete', id }),
    solved: (id, slug, angles, rig) => ask({ method: 'poses-solved', id, slug, angles, rig }),
  }
}
