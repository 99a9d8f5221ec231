import { type Matrix4, Vector3 } from 'three'
import { lerp } from '../skeleton/easing'
import { type BoneRecord, type Frames, OwnFrame } from '../skeleton/frames'
import type { JointTurns, PoseSkeleton } from '../skeleton/pose-skeleton'
import { AllFours, type WayOnFloor } from './all-fours'
import { modelMatrices } from './authored-pose'

/** A bone that hangs from no other, and the way into the space of its frames. */
interface Root {
  readonly i: number
  readonly inverseSpace: Matrix4
}

/** Within this distance of her lowest part (metres), others share in bearing her. */
const BEARING = 0.004

/** A trunk that rises by so much more than it reaches forward is upright. */
const STEEP = 2

const UP = Object.freeze(new Vector3(0, 1, 0))

/**
 * Keeps a body on the floor while its joints turn from one pose to another. Hips that went straight from
 * standing to kneeling would push the feet through the floor, because folding legs don't shorten evenly.
 */
export class FloorKeeper {
  /** The skeleton, when it knows where a body touches the floor; else her joints have to do. */
  private readonly body: PoseSkeleton | null
  /** How her joints are turned in the pose that is measured. */
  private readonly turns: JointTurns | undefined
  /** Leads a body that isn't a person's from pose to pose. */
  readonly allFours: AllFours | null

  constructor(
    private readonly bones: readonly BoneRecord[],
    private readonly roots: readonly Root[],
    skeleton: PoseSkeleton | null,
  ) {
    this.body = skeleton?.complete && !skeleton.nestedBody ? skeleton : null
    this.turns = this.body?.noTurns()
    const isAnimal = !skeleton?.complete && roots.length === 1 && !standsUpright(bones, roots[0].i)
    this.allFours = isAnimal ? new AllFours(bones, roots[0].i) : null
  }

  /** The way between two poses on which what bears her neither sinks nor floats. The two are measured only here. */
  between(from: Frames, to: Frames): WayOnFloor {
    if (this.allFours) return this.allFours.between(from, to)
    const [before, after] = [this.lowest(from), this.lowest(to)]
    return (t, at) => this.keep(at(t), lerp(before, after, t))
  }

  /** The frames moved up or down until their lowest point is at this height. */
  private keep(frames: Frames, height: number): Frames {
    const lift = height - this.lowest(frames)
    const kept = [...frames]
    for (const { i, inverseSpace } of this.roots) {
      const shift = this.body ? this.body.up.clone() : direction(UP, inverseSpace)
      kept[i] = new OwnFrame().setMoved(frames[i], shift.multiplyScalar(lift))
    }
    return kept
  }

  /** The height of her lowest point. A smooth minimum, so that it doesn't jump when her weight goes from a foot to a knee. */
  private lowest(frames: Frames): number {
    const heights = this.body
      ? this.body.turnedHeights(this.body.readTurns(frames, this.turns))
      : modelMatrices(this.bones, frames).map(({ elements }) => elements[13])
    const least = Math.min(...heights)
    return least - BEARING * Math.log(heights.reduce((sum, h) => sum + Math.exp((least - h) / BEARING), 0))
  }
}

/** Whether a body at rest has its head over its hips, as people have it, and not before them. */
function standsUpright(bones: readonly BoneRecord[], hips: number): boolean {
  const head = bones.find(({ name }) => /head/i.test(name))
  if (!head) return false
  const [from, to] = [bones[hips], head].map(({ world }) => new Vector3().setFromMatrixPosition(world))
  const { x, y, z } = to.sub(from)
  return y > STEEP * Math.hypot(x, z)
}

/** A direction carried by a matrix, with its scale. */
function direction(vector: Vector3, matrix: Matrix4): Vector3 {
  return vector.clone().applyMatrix4(matrix).sub(new Vector3().setFromMatrixPosition(matrix))
}
