import { Matrix4 } from 'three'
import { type BoneRecord, type Frame, type Frames, parentSpace, parts } from '../skeleton/frames'

/**
 * Where poses have her bones, for one pose after another: the matrices are used again.
 * Indexed like the bone list.
 */
export class PosedBones {
  readonly matrices: readonly Matrix4[]
  /** The nearest controlled bone above each, or -1. */
  readonly above: readonly number[]
  /** From that bone, or from the model, to the space that the bone's frame is relative to. */
  private readonly links: readonly Matrix4[]
  private readonly base = new Matrix4()

  constructor(readonly bones: readonly BoneRecord[]) {
    const places = new Map(bones.map(({ node }, i) => [node as object, i]))
    this.matrices = bones.map(() => new Matrix4())
    this.above = bones.map(({ node }) => {
      let place = -1
      node.traverseAncestors((above) => {
        if (place < 0) place = places.get(above) ?? -1
      })
      return place
    })
    this.links = bones.map((bone, i) => {
      const above = bones[this.above[i]]
      const space = parentSpace(bone)
      return above ? space.premultiply(new Matrix4().copy(above.world).invert()) : space
    })
  }

  /** Reads a pose in the model's space; given a carrier, with that bone put back where it rests. */
  read(frames: Frames, carrier = -1): this {
    const { matrices, base, bones } = this
    this.place(frames, base.identity())
    if (carrier < 0) return this
    base.copy(matrices[carrier]).invert().premultiply(bones[carrier].world)
    this.place(frames, base)
    return this
  }

  /** The frame that puts a bone at a matrix, with everything above it as it was read. */
  frameAt(i: number, matrix: Matrix4): Frame {
    return parts(local.copy(this.parent(i)).multiply(this.links[i]).invert().multiply(matrix))
  }

  private place(frames: Frames, base: Matrix4): void {
    this.matrices.forEach((matrix, i) => {
      const parent = this.above[i] < 0 ? base : this.matrices[this.above[i]]
      matrix.multiplyMatrices(parent, this.links[i]).multiply(frames[i].m)
    })
  }

  private parent(i: number): Matrix4 {
    return this.above[i] < 0 ? this.base : this.matrices[this.above[i]]
  }
}

const local = new Matrix4()
