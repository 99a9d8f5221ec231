import { Matrix4, Vector3 } from 'three'
import type { ClothSheet } from './cloth-sheet'
import { unpacked } from './draped-poses'
import type { KnownPoses } from './known-poses'
import { CARRIERS } from './leg-carriers'

/** Something that lies nearer to her than this counts as lying on her, metres. */
const CLOSE = 0.03
/** Her skin carries the first rows, and so many below them follow it little by little. */
const FOLLOWS = 4

interface Laid {
  readonly joints: Float32Array
  /** How much of each joint each of her carriers takes along. */
  readonly shares: Float32Array
}

const point = new Vector3()
const blend = new Matrix4()

/** One garment as it was laid on her in each of her poses. */
export class DrapedSheet {
  /** By their places among the known poses, once she has been near them. */
  private readonly laid: Laid[] = []
  private readonly joints: Float32Array

  constructor(
    private readonly sheet: ClothSheet,
    private readonly places: readonly string[],
    private readonly poses: KnownPoses,
  ) {
    this.joints = new Float32Array(sheet.rest.length)
  }

  /**
   * Where its joints lie as she holds herself now. The list is the same one each time.
   * @param goal Where her skin has the first so many of its numbers.
   */
  lay(goal: Float32Array, held: number): Float32Array {
    const out = this.joints.fill(0)
    this.poses.known.forEach(({ share, toNow }, i) => {
      if (!share) return
      this.laid[i] ??= this.take(i)
      const { joints, shares } = this.laid[i]
      for (let at = 0, s = 0; at < joints.length; at += 4, s += CARRIERS) {
        const e = blend.elements.fill(0)
        for (let part = 0; part < CARRIERS; part++) {
          const of = share * shares[s + part]
          if (!of) continue
          const { elements } = toNow[part]
          for (let k = 0; k < 16; k++) e[k] += of * elements[k]
        }
        const [x, y, z] = [joints[at], joints[at + 1], joints[at + 2]]
        out[at] += e[0] * x + e[4] * y + e[8] * z + e[12]
        out[at + 1] += e[1] * x + e[5] * y + e[9] * z + e[13]
        out[at + 2] += e[2] * x + e[6] * y + e[10] * z + e[14]
      }
    })
    this.follow(out, goal, held)
    return out
  }

  private follow(out: Float32Array, goal: Float32Array, held: number): void {
    const row = 4 * this.sheet.columns
    const last = held - row
    for (let at = held; at < held + FOLLOWS * row && at < out.length; at++) {
      const from = last + (at % row)
      const way = goal[from] - out[from]
      // Folded thighs lift her waist: with it, what lies on them already would stand up in her lap.
      const goes = at % 4 === 1 ? Math.min(0, way) : way
      out[at] += (1 - (Math.floor((at - held) / row) + 1) / (FOLLOWS + 1)) * goes
    }
    out.set(goal.subarray(0, held))
  }

  private take(i: number): Laid {
    const { sheet } = this
    const { known } = this.poses
    const { pose, isMirrored, limbs } = known[i]
    // Its mirror image comes after a pose itself.
    const own = unpacked(this.places[pose], sheet, known[isMirrored ? i - 1 : i].pelvis)
    const joints = isMirrored ? mirrored(own, sheet) : own
    const shares = new Float32Array((joints.length / 4) * CARRIERS)
    for (let at = 0, s = 0; at < joints.length; at += 4, s += CARRIERS) {
      point.fromArray(joints, at)
      let sum = 0
      limbs.forEach((limb, part) => {
        const off = limb.closestPointToPoint(point, true, near).distanceToSquared(point)
        shares[s + part] = (off + CLOSE ** 2) ** -2
        sum += shares[s + part]
      })
      for (let part = 0; part < CARRIERS; part++) shares[s + part] /= sum
    }
    return { joints, shares }
  }
}

const near = new Vector3()

/** To her other side. */
function mirrored(joints: Float32Array, { columns, isClosed }: ClothSheet): Float32Array {
  const out = joints.slice()
  for (let i = 0; i < joints.length / 4; i++) {
    const column = i % columns
    const other = i - column + (isClosed ? (columns - column) % columns : columns - 1 - column)
    out.set([-joints[4 * other], joints[4 * other + 1], joints[4 * other + 2]], 4 * i)
  }
  return out
}
