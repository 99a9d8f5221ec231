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
const GROWTH = Object.freeze({ out: 1.2, least: 0.3 })

interface Limb {
  readonly joint: Bone
  /** In the space that holds the shade. */
  readonly at: Vector3
  /** 1 on the floor, 0 well above it. */
  near: number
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
  private readonly scale = new Vector3()
  /** How far she reaches either way from the mean of what is near the floor. */
  private readonly least = new Vector3()
  private readonly most = new Vector3()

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
      if ((node as Bone).isBone) limbs.push({ joint: node as Bone, at: new Vector3(), near: 0 })
    })
    return mesh && new FloorShade(mesh, limbs, bounds.max.y - bounds.min.y)
  }

  /** Lays the shade under her as her joints stand now. */
  follow(): void {
    const { mesh, rest, now, half, scale } = this
    if (!this.measure(now)) return
    scale.set(grown(half.x, now.reach.x - rest.reach.x), 1, grown(half.z, now.reach.z - rest.reach.z))
    mesh.matrix.makeScale(scale.x, scale.y, scale.z)
    mesh.matrix.setPosition(now.middle.x - scale.x * rest.middle.x, 0, now.middle.z - scale.z * rest.middle.z)
    mesh.matrix.multiply(this.authored)
    mesh.updateMatrixWorld(true)
  }

  /** False while nothing of her is near the floor. */
  private measure({ middle, reach }: Footprint): boolean {
    const { limbs, height, toFloor, least, most } = this
    toFloor.copy(this.mesh.parent!.matrixWorld).invert()
    let sum = 0
    middle.setScalar(0)
    for (const limb of limbs) {
      const at = limb.at.setFromMatrixPosition(limb.joint.matrixWorld)
      limb.near = 1 - smoothstep((at.y / height - LOW) / (HIGH - LOW))
      if (limb.near <= 0) continue
      middle.addScaledVector(at.applyMatrix4(toFloor), limb.near)
      sum += limb.near
    }
    if (sum <= 0) return false
    middle.divideScalar(sum)
    least.setScalar(0)
    most.setScalar(0)
    for (const { at, near } of limbs) {
      if (near <= 0) continue
      // What rises draws in to the middle, so that the shade never jumps as it leaves the floor.
      at.sub(middle).multiplyScalar(near)
      least.min(at)
      most.max(at)
    }
    middle.addScaledVector(least, 0.5).addScaledVector(most, 0.5)
    reach.subVectors(most, least).multiplyScalar(0.5)
    return true
  }
}

const grown = (half: number, farther: number): number =>
  Math.max(GROWTH.least, 1 + (GROWTH.out * farther) / half)
