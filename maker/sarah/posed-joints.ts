import { personSkeleton } from '../person/skeleton'
import { LANDMARKS } from './landmarks'

/** The joints that poses control: all but the eyes, their lids, and what her hair and her earrings hang from. */
export const POSED_JOINTS = personSkeleton(LANDMARKS).filter(({ name }) => !name.startsWith('c_eye'))
export const POSED_BONES = POSED_JOINTS.map(({ name }) => name)
