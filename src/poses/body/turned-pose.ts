import { Quaternion, type Vector3 } from 'three'
import type {
  JointedPose,
  PoseSkeleton,
  Rotation,
  Segment,
  SolvedSegment,
} from '../../skeleton/pose-skeleton'
import type { Side } from '../../skeleton/sides'
import type { HandCurls } from './pose-edit'

/** What one of her hands rests on: a place on her trunk, or one of the named places elsewhere. */
export type HandContact =
  | {
      readonly on: 'trunk'
      readonly u: number
      readonly v: number
      readonly fingers: readonly [left: number, up: number]
    }
  /** The whole hand, or only the tip of its index finger. */
  | { readonly on: string; readonly by?: 'finger' }

/** A pose of joint turns, with what its hands and feet are there for. */
export interface EditablePose extends JointedPose {
  readonly contacts?: Readonly<Partial<Record<Side, HandContact>>>
  /** A foot on its toes, or one that is meant to be off the floor. */
  readonly feet?: Readonly<Partial<Record<Side, 'toes' | 'lifted'>>>
  readonly fingers?: HandCurls
}

/**
 * A pose while some of its segments are turned anew. Turns are whole ones from rest, in the skeleton's space;
 * a segment that isn't written keeps its turn against its parent.
 */
export class TurnedPose<P extends JointedPose = EditablePose> {
  readonly solved: ReadonlyMap<string, SolvedSegment>
  private readonly turns = new Map<string, Quaternion>()

  constructor(
    readonly skeleton: PoseSkeleton,
    readonly pose: P,
  ) {
    this.solved = skeleton.solve(pose)
  }

  segment(name: string): Segment {
    return this.skeleton.byName.get(name)!
  }

  /** Where a joint was before anything was turned. */
  joint(name: string): Vector3 {
    return this.solved.get(name)!.pivot
  }

  turn(name: string): Quaternion {
    return this.turns.get(name) ?? this.solved.get(name)!.q
  }

  set(name: string, turn: Quaternion): void {
    this.turns.set(name, turn.clone().normalize())
  }

  /** Turns segments further, as one piece. */
  rotate(names: readonly string[], by: Quaternion): void {
    for (const name of names) this.set(name, by.clone().multiply(this.turn(name)))
  }

  /** A direction of the resting body, as a segment has it now. */
  direction(name: string, rest: Vector3): Vector3 {
    return rest.clone().applyQuaternion(this.turn(name))
  }

  /** The way that a limb's bone points now. */
  along(name: string): Vector3 {
    return this.direction(name, this.segment(name).axis!)
  }

  /** The pose with the new turns; everything else of it stays. */
  done(): P {
    const rotations: Record<string, Rotation> = { ...this.pose.rotations }
    for (const { name, parent } of this.skeleton.segments) {
      const turn = this.turns.get(name)
      if (!turn) continue
      const base = parent ? this.turn(parent.name).clone().invert() : new Quaternion()
      rotations[name] = base.multiply(turn).normalize().toArray()
    }
    return { ...this.pose, rotations }
  }
}

/** The part of a vector that is square to a unit direction. */
export function squarePart(vector: Vector3, direction: Vector3): Vector3 {
  return vector.clone().addScaledVector(direction, -vector.dot(direction))
}

export const about = (axis: Vector3, angle: number): Quaternion =>
  new Quaternion().setFromAxisAngle(axis.clone().normalize(), angle)
