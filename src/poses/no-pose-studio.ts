import type { PoseStudio } from './pose-studio'

const no = async () => false

/** Where no poses can be made: she still takes her own, and wears what she is asked to. */
export const NO_POSES: PoseStudio = Object.freeze<PoseStudio>({
  state: { busy: false, message: '', mine: [], current: null },
  preview: null,
  held: null,
  supported: () => false,
  pose: no,
  request: no,
  ahead: () => null,
  save: no,
  apply: no,
  rename: no,
  remove: no,
  discard: () => false,
  release() {},
  rest() {},
  refresh: async () => {},
})
