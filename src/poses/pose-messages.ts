import { Matrix4, Vector3 } from 'three'
import type { JointAngles } from './joint-angles'
import { PoseBody } from './pose-body'
import type { PoseSpec } from './pose-spec'
import type { SolveReport } from './solve-report'

type Point = readonly [x: number, y: number, z: number]

/** A body as plain numbers, to be built again on another thread. Matrices are 16 numbers, column by column. */
export interface BodyRecord {
  readonly joints: readonly {
    readonly name: string
    readonly parent: number
    readonly rest: readonly number[]
    readonly base?: readonly number[]
  }[]
  readonly floor: number
  readonly headTop: Point
  readonly capsules: readonly {
    readonly seg: string
    readonly a: Point
    readonly b: Point
    readonly r: number
  }[]
  readonly skin: readonly (readonly [spot: string, depth: number])[]
}

/** What the page tells the pose worker. */
export type WorkerRequest = SolveRequest | { readonly drop: number }

/** A pose to solve. */
export interface SolveRequest {
  readonly id: number
  /** Which body the pose is for. */
  readonly key: string
  readonly spec: PoseSpec
  /** Her body, when the worker may not have it. */
  readonly body?: BodyRecord
}

/** What the worker answers, once for each pose that isn't dropped and in their order. */
export type SolveAnswer =
  | { readonly id: number; readonly angles: JointAngles; readonly report: SolveReport }
  /** The worker has no body of that key: ask again with it. */
  | { readonly id: number; readonly missing: true }
  | { readonly id: number; readonly error: string }

export function recordBody({ joints, floor, headTop, capsules, skin }: PoseBody): BodyRecord {
  return {
    joints: joints.map(({ name, parent, rest, base }) => ({
      name,
      parent,
      rest: rest.toArray(),
      ...(base && { base: base.toArray() }),
    })),
    floor,
    headTop: headTop.toArray(),
    capsules: capsules.map(({ seg, a, b, r }) => ({ seg, a: a.toArray(), b: b.toArray(), r })),
    skin: [...skin],
  }
}

export function bodyFromRecord({ joints, floor, headTop, capsules, skin }: BodyRecord): PoseBody {
  const body = new PoseBody(
    joints.map(({ name, parent, rest, base }) => ({
      name,
      parent,
      rest: new Matrix4().fromArray(rest),
      ...(base && { base: new Matrix4().fromArray(base) }),
    })),
    {
      floor,
      headTop: new Vector3(...headTop),
      capsules: capsules.map(({ seg, a, b, r }) => ({ seg, a: new Vector3(...a), b: new Vector3(...b), r })),
    },
  )
  body.skin = new Map(skin)
  return body
}
