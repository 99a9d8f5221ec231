import { Matrix4, Vector3 } from 'three'
import type { Sides } from '../skeleton/sides'
import type { BodyCapsule } from './body/body-capsules'
import type { JointAngles } from './body/joint-angles'
import { PoseBody } from './body/pose-body'
import type { PoseSpec } from './solve/pose-spec'
import type { SolveReport } from './solve/solve-report'
import type { Bends } from './ways/bent-way'
import type { Station } from './ways/route'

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
  readonly capsules: readonly (Omit<BodyCapsule, 'a' | 'b'> & { readonly a: Point; readonly b: Point })[]
  readonly skin: readonly (readonly [spot: string, depth: number])[]
  readonly seat: readonly { readonly at: Point; readonly thighs: Readonly<Sides<number>> }[]
}

/** What the page asks of the pose worker: a pose to solve, or a way to clear. */
export type WorkerTask = { readonly spec: PoseSpec } | { readonly stations: readonly Station[] }

export type PoseRequest = WorkerTask & {
  readonly id: number
  /** Which body it is for. */
  readonly key: string
  /** Her body, when the worker may not have it. */
  readonly body?: BodyRecord
}

/** What the page tells the pose worker. A dropped request gets no answer. */
export type WorkerMessage = PoseRequest | { readonly drop: number }

/** Nothing yet: the worker is at it. */
export interface PoseProgress {
  readonly busy: true
}

export type PoseAnswer =
  | { readonly id: number; readonly angles: JointAngles; readonly report: SolveReport }
  | { readonly id: number; readonly bends: readonly Bends[] }
  /** The worker has no body of that key: ask again with it. */
  | { readonly id: number; readonly missing: true }
  | { readonly id: number; readonly error: string }

export function recordBody({ joints, floor, headTop, capsules, skin, seat }: PoseBody): BodyRecord {
  return {
    joints: joints.map(({ name, parent, rest, base }) => ({
      name,
      parent,
      rest: rest.toArray(),
      ...(base && { base: base.toArray() }),
    })),
    floor,
    headTop: headTop.toArray(),
    capsules: capsules.map((capsule) => ({ ...capsule, a: capsule.a.toArray(), b: capsule.b.toArray() })),
    skin: [...skin],
    seat: seat.map(({ at, thighs }) => ({ at: at.toArray(), thighs })),
  }
}

export function bodyFromRecord({ joints, floor, headTop, capsules, skin, seat }: BodyRecord): PoseBody {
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
      capsules: capsules.map((capsule) => ({
        ...capsule,
        a: new Vector3(...capsule.a),
        b: new Vector3(...capsule.b),
      })),
    },
  )
  body.skin = new Map(skin)
  body.seat = seat.map(({ at, thighs }) => ({ at: new Vector3(...at), thighs }))
  return body
}
