import { type Bone, Box3, type BufferAttribute, Matrix4, type Mesh, Vector3 } from 'three'
import { smoothstep } from '../../options/easing'
import { nameOf } from '../../options/frames'
import type { Avatar3D } from '../avatar3d'

/** The mesh of soft shade that a model may bring for the floor under her feet. */
const NAME = 'floor_shade'
/** Between these shares of her height a joint stops counting as on the floor. */
const LOW = 0.07
const HIGH = 0.2
/**
 * How far the shade's edge moves out as what lies on the floor reaches farther, and the least share of its size. It
 * keeps its margin: grown in proportion it was a dark streak across the picture under a step.
 */
const GROWTH = Object.freeze({ out: 1.4, least: 0.3 })

interface Limb {
  readonly joint: Bone
  /** Metres from the joint before it: a finger's joints weigh less than a shin's. */
  readonly length: number
}

/** Where she lies on the floor, in the space that holds the shade: the middle, and how far she reaches from it sideways and lengthways. */
interface Footprint {
  readonly middle: Vector3
  readonly reach: Vector3
}

/** Keeps the shade on the floor under what of her is near it: her feet, or all of her when she lies down. */
export class FloorShade {
  private readonly rest: Footprint
  private readonly now: Footprint = { middle: new Vector3(), reach: new Vector3() }
  private readonly authored: Matrix4
  /** From the shade's middle to its edges, metres. */
  private readonly half = new Vector3()
  private readonly toFloor = new Matrix4()
  private readonly at = new Vector3()

  private constructor(
    readonly mesh: Mesh,
    private readonly limbs: readonly Limb[],
    private readonly height: number,
  ) {
    mesh.updateMatrix()
    this.authored = mesh.matrix.clone()
    mesh.matrixAutoUpdate = false
    const { position } = mesh.geometry.attributes
    new Box3()
      .setFromBufferAttribute(position as BufferAttribute)
      .applyMatrix4(mesh.matrix)
      .getSize(this.half)
    this.half.multiplyScalar(0.5)
    this.measure(this.now)
    this.rest = { middle: this.now.middle.clone(), reach: this.now.reach.clone() }
  }

  /** For a character in the stance that her shade was made for; null when she has none. */
  static of({ model, bounds }: Pick<Avatar3D, 'model' | 'bounds'>): FloorShade | null {
    let mesh: Mesh | null = null
    const limbs: Limb[] = []
    model?.traverse((node) => {
      if (nameOf(node) === NAME) mesh = node as Mesh
      if ((node as Bone).isBone) limbs.push({ joint: node as Bone, length: node.position.length() })
    })
    return mesh && new FloorShade(mesh, limbs, bounds.max.y - bounds.min.y)
  }

  /** Lays the shade under her as her joints stand now. */
  follow(): void {
    const { mesh, rest, now, half, at } = this
    if (!this.measure(now)) return
    at.set(grown(half.x, now.reach.x - rest.reach.x), 1, grown(half.z, now.reach.z - rest.reach.z))
    mesh.matrix.makeScale(at.x, at.y, at.z)
    mesh.matrix.setPosition(now.middle.x - at.x * rest.middle.x, 0, now.middle.z - at.z * rest.middle.z)
    mesh.matrix.multiply(this.authored)
    mesh.updateMatrixWorld(true)
  }

  /** False while nothing of her is near the floor. */
  private measure({ middle, reach }: Footprint): boolean {
    const { limbs, at, height, toFloor } = this
    toFloor.copy(this.mesh.parent!.matrixWorld).invert()
    let sum = 0
    middle.setScalar(0)
    reach.setScalar(0)
    for (const { joint, length } of limbs) {
      at.setFromMatrixPosition(joint.matrixWorld)
      const weight = length * (1 - smoothstep((at.y / height - LOW) / (HIGH - LOW)))
      if (weight <= 0) continue
      at.applyMatrix4(toFloor)
      sum += weight
      middle.addScaledVector(at, weight)
      reach.addScaledVector(at.multiply(at), weight)
    }
    if (sum <= 0) return false
    middle.divideScalar(sum)
    reach.divideScalar(sum)
    reach.x = Math.sqrt(Math.max(0, reach.x - middle.x ** 2))
    reach.z = Math.sqrt(Math.max(0, reach.z - middle.z ** 2))
    return true
  }
}

const grown = (half: number, farther: number): number =>
  Math.max(GROWTH.least, 1 + (GROWTH.out * farther) / half)
