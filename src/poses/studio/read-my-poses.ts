import { isRecord } from '../../skeleton/record'
import { SIDES } from '../../skeleton/sides'
import { ANGLES, type JointAngles, zeroAngles } from '../body/joint-angles'
import type { PoseSpec } from '../solve/pose-spec'
import type { WrittenPoseSpec } from '../written/written-pose'
import { newestFirst } from './kept'

export interface MyPoseEntry {
  readonly id: string
  readonly name: string
  readonly prompt?: string
}

/** One of My Poses as the app gives it back. */
export interface MyPose {
  readonly id: string
  readonly name: string
  readonly spec: PoseSpec
  readonly raw: WrittenPoseSpec
  /** Angles that were solved for this character before, and the signature of her body then. */
  readonly solved: { readonly rig: string; readonly angles: JointAngles } | null
}

/** The list of My Poses, the newest first, without what can't be read. */
export function readMine(value: unknown): MyPoseEntry[] {
  if (!Array.isArray(value)) return []
  return newestFirst(value.filter(isRecord)).flatMap(({ id, name, prompt }) => {
    if (!id) return []
    return { id: String(id), name: text(name), ...(typeof prompt === 'string' && { prompt }) }
  })
}

/** Null when it is no pose. */
export function readMyPose(value: unknown): MyPose | null {
  if (!isRecord(value) || !value.id || !isRecord(value.spec)) return null
  const spec = value.spec as PoseSpec
  const raw = (isRecord(value.raw) ? value.raw : spec) as WrittenPoseSpec
  return { id: String(value.id), name: text(value.name), spec, raw, solved: readSolved(value.solved) }
}

const text = (value: unknown): string => (typeof value === 'string' ? value : '')

function readSolved(value: unknown): MyPose['solved'] {
  if (!isRecord(value) || typeof value.rig !== 'string') return null
  const angles = wholeAngles(value.angles)
  return angles && { rig: value.rig, angles }
}

/** Null when an angle is missing or no number: she would fall apart. */
function wholeAngles(value: unknown): JointAngles | null {
  if (!isRecord(value) || !Array.isArray(value.root) || value.root.length !== 3) return null
  const groups = [
    [value.body, ANGLES.body],
    [value.spine, ANGLES.spine],
    [value.neck, ANGLES.neck],
    ...SIDES.flatMap((side) => {
      const own = value[side]
      return Object.entries(ANGLES.side).map(([joint, axes]) => [isRecord(own) && own[joint], axes])
    }),
  ] as [unknown, readonly string[]][]
  const whole = groups.every(
    ([joint, axes]) => isRecord(joint) && axes.every((axis) => Number.isFinite(joint[axis])),
  )
  return whole && value.root.every(Number.isFinite)
    ? { ...zeroAngles(), ...(value as unknown as JointAngles) }
    : null
}
