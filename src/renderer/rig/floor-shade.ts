import {
  type Bone,
  Box3,
  type BufferAttribute,
  Matrix4,
  type Mesh,
  type Object3D,
  PlaneGeometry,
  SkinnedMesh,
  Uint8BufferAttribute,
  Vector3,
} from 'three'
import { heaviestBone } from '../../hands/heaviest-bone'
import { smoothstep } from '../../skeleton/easing'
import { nameOf } from '../../skeleton/frames'
import type { Avatar3D } from '../avatar3d'
import { measuredNodes } from '../kept-measures'
import type { AvatarClearance } from '../slots'
import { forEachVisibleMesh } from '../view/framing'
import { forEachVertex } from './posed-vertices'

/** The mesh of soft shade that a model may bring for the floor under her feet. */
const NAME = 'floor_shade'
/**
 * Below the first share of her height a joint rests on the floor, and from the second on it throws no shade. Both rise
 * with her when she jumps: without any shade she would hang in the air.
 */
const LOW = 0.057
const HIGH = 0.1
/**
 * A joint that is lower as she stands rests on the floor only up to so much above that: her toes, lifted as high as an ankle
 * stands, left a stray shade before her.
 */
const SOLE = 0.015
/** How much wider than on the floor the shade of a joint is that just doesn't throw any. */
const SOFTENS = 1.6
/** How much wider all of her shade is for each of her heights that she is off the floor. It pales as it spreads. */
const WIDENS = 2.5
/** Of joints nearer to each other than this share of her height one is enough: her fingers would make a hand black. */
const APART = 0.045
/** How much of a joint's shade a fold of her clothes throws: a skirt on the floor has dozens, side by side. */
const FOLD = 0.35
/** The shade is worked out for so many points either way. */
const POINTS = 33
/** It is evened out so many times: after one, the shade of kneeling legs is still striped. */
const ROUNDS = 2
/** Nobody sees a shade that is off by less, as a share of its spread. */
const STILL = 0.01

/** What a joint carries, as a ball: its middle in the joint's space and its radius. Metres. */
type Bulk = readonly [x: number, y: number, z: number, radius: number]

/** A joint, or a fold of what she wears, that throws shade. */
interface Spot {
  /** Null for a fold. */
  readonly joint: Bone | null
  /** Only about a joint that can't come near the floor for all that it carries, such as a head's. */
  readonly bulk: Bulk | undefined
  /** In the space that holds the shade, metres. */
  readonly at: Vector3
  /** How far what it carries is off the floor, as a share of her height, and how far it is when it rests there. */
  high: number
  rests: number
  /** How much of the darkest shade it throws, 0 to 1, and how far that spreads, metres. */
  dark: number
  spread: number
  /** Where it was when the shade was last worked out, and how dark. */
  readonly drawn: Vector3
  shown: number
}

const spotOf = (at: Vector3, joint: Bone | null = null, bulk?: Bulk): Spot => ({
  joint,
  bulk,
  at,
  high: 0,
  rests: LOW,
  dark: 0,
  spread: 0,
  drawn: new Vector3(),
  shown: 0,
})

/** What she wears that hangs free of her. */
type HangingCloth = Pick<AvatarClearance, 'forEachFold'>

/**
 * The soft shade on the floor, under all of her that touches or nears it. The model's own patch tells how dark it is
 * and how far it spreads beyond her feet.
 */
export class FloorShade {
  private readonly dark: number
  private readonly spread: number
  private readonly floor: number
  private readonly toFloor = new Matrix4()
  /** After those of her joints come those of her clothes. */
  private readonly spots: Spot[]
  private readonly least = new Vector3()
  private readonly most = new Vector3()
  private readonly shades = new Float32Array(POINTS * POINTS)
  private readonly colours = new Uint8BufferAttribute(new Uint8Array(POINTS * POINTS * 4), 4, true)

  private constructor(
    readonly mesh: Mesh,
    /** Those of her joints. */
    private readonly joints: readonly Spot[],
    private readonly height: number,
  ) {
    this.spots = [...joints]
    mesh.updateMatrix()
    const position = mesh.geometry.getAttribute('position') as BufferAttribute
    const colour = mesh.geometry.getAttribute('color')
    const patch = new Box3().setFromBufferAttribute(position).applyMatrix4(mesh.matrix)
    this.floor = patch.min.y
    this.dark = Math.max(...Array.from({ length: colour.count }, (_, i) => colour.getW(i)))
    this.spread = 0
    this.look(null)
    for (const spot of joints) spot.rests = Math.min(LOW, spot.high + SOLE)
    const { least, most } = this
    const [right, left] = [patch.max.x - most.x, least.x - patch.min.x]
    const [front, back] = [patch.max.z - most.z, least.z - patch.min.z]
    this.spread = Math.min((right + left) / 2, (front + back) / 2)

    mesh.geometry.dispose()
    mesh.geometry = new PlaneGeometry(1, 1, POINTS - 1, POINTS - 1).rotateX(-Math.PI / 2)
    mesh.geometry.setAttribute('color', this.colours)
    mesh.matrixAutoUpdate = false
  }

  /** For a character in the stance that her shade was made for; null when she has none. */
  static of({ model, bounds }: Pick<Avatar3D, 'model' | 'bounds'>): FloorShade | null {
    let mesh: Mesh | null = null
    const height = bounds.max.y - bounds.min.y
    const spots: Spot[] = []
    const bulks = model && measuredNodes(model, `bulks ${height}`, () => bulksOf(model, LOW * height))
    model?.traverse((node) => {
      if (nameOf(node) === NAME) mesh = node as Mesh
      if (!(node as Bone).isBone) return
      const at = new Vector3().setFromMatrixPosition(node.matrixWorld)
      if (spots.some((other) => other.at.distanceTo(at) < APART * height)) return
      const joint = node as Bone
      const bulk = bulks?.get(joint)
      spots.push(spotOf(at, joint, bulk))
    })
    return mesh && new FloorShade(mesh, spots, height)
  }

  /** Lays the shade under her as her joints stand and her clothes hang now. */
  follow(clothes: HangingCloth | null): void {
    this.look(clothes)
    const { mesh, spots, shades, colours, least, most, dark, spread } = this
    const isStill = ({ at, drawn, dark: now, shown }: Spot) =>
      Math.abs(now - shown) <= STILL && (now === 0 || at.distanceTo(drawn) <= STILL * spread)
    if (spots.every(isStill)) return
    const [wide, long] = [Math.max(0, most.x - least.x), Math.max(0, most.z - least.z)]
    shades.fill(0)
    for (const spot of spots) {
      spot.drawn.copy(spot.at)
      spot.shown = spot.dark
      if (spot.dark > 0) this.shadeUnder(spot, wide / (POINTS - 1), long / (POINTS - 1))
    }
    for (let round = 0; round < ROUNDS; round++) {
      soften(shades, 1, POINTS)
      soften(shades, POINTS, 1)
    }
    const alphas = colours.array
    for (let i = 0; i < shades.length; i++) alphas[4 * i + 3] = Math.round(255 * dark * shades[i])
    colours.needsUpdate = true
    mesh.visible = wide > 0
    if (!mesh.visible) return
    mesh.matrix.makeScale(wide, 1, long).setPosition(least.x + wide / 2, this.floor, least.z + long / 2)
    mesh.updateMatrixWorld(true)
  }

  /** `dx` and `dz` are the metres from one point of the shade to the next. */
  private shadeUnder({ at, dark, spread }: Spot, dx: number, dz: number): void {
    const { shades, least } = this
    const [x, z] = [at.x - least.x, at.z - least.z]
    const last = Math.min(POINTS - 1, Math.floor((z + spread) / dz))
    const right = Math.min(POINTS - 1, Math.floor((x + spread) / dx))
    for (let row = Math.max(0, Math.ceil((z - spread) / dz)); row <= last; row++) {
      for (let column = Math.max(0, Math.ceil((x - spread) / dx)); column <= right; column++) {
        const off = ((column * dx - x) ** 2 + (row * dz - z) ** 2) / spread ** 2
        const i = row * POINTS + column
        if (off < 1) shades[i] += (1 - shades[i]) * dark * (1 - off) ** 2
      }
    }
  }

  /** Reads what of her is near the floor, and how far all of its shade reaches. */
  private look(clothes: HangingCloth | null): void {
    const { joints, spots, height, toFloor, least, most } = this
    toFloor.copy(this.mesh.parent!.matrixWorld).invert()
    least.setScalar(Number.POSITIVE_INFINITY)
    most.setScalar(Number.NEGATIVE_INFINITY)
    let lowest = Number.POSITIVE_INFINITY
    for (const spot of joints) {
      const { at, bulk, joint } = spot
      if (bulk) at.fromArray(bulk).applyMatrix4(joint!.matrixWorld)
      else at.setFromMatrixPosition(joint!.matrixWorld)
      spot.high = (at.y - this.stoutness(spot)) / height
      lowest = Math.min(lowest, spot.high - spot.rests)
      at.applyMatrix4(toFloor)
    }
    const aloft = Math.max(0, lowest)
    const wider = 1 + WIDENS * aloft
    const shadeless = (HIGH + aloft - LOW) * height
    let count = joints.length
    clothes?.forEachFold((at) => {
      // As a rule all of them: a skirt has hundreds.
      if (at.y >= shadeless) return
      spots[count] ??= spotOf(new Vector3())
      const spot = spots[count++]
      spot.high = at.y / height + LOW
      spot.at.copy(at).applyMatrix4(toFloor)
    })
    for (; count < spots.length; count++) spots[count].high = Number.POSITIVE_INFINITY
    for (const spot of spots) {
      const { at, high, rests } = spot
      const up = smoothstep((high - aloft - rests) / (HIGH - LOW))
      spot.dark = ((1 - up) / wider) ** 2 * (spot.joint ? 1 : FOLD)
      spot.spread = this.reach(spot) * (1 + (SOFTENS - 1) * up) * wider
      if (spot.dark === 0) continue
      least.set(Math.min(least.x, at.x - spot.spread), 0, Math.min(least.z, at.z - spot.spread))
      most.set(Math.max(most.x, at.x + spot.spread), 0, Math.max(most.z, at.z + spot.spread))
    }
  }

  /** How far the shade of a spot on the floor spreads, metres. */
  private reach(spot: Spot): number {
    return this.spread + this.stoutness(spot)
  }

  /** How much more than a plain joint a spot carries all round, metres. */
  private stoutness({ bulk }: Spot): number {
    return bulk ? bulk[3] - LOW * this.height : 0
  }
}

/**
 * Evens out each point with those beside it, which are `step` numbers away: a leg that lies has a joint every few
 * centimetres, and its shade would have a scalloped edge. Rows and columns begin `apart` numbers from each other; none
 * has shade at its ends.
 */
function soften(shades: Float32Array, step: number, apart: number): void {
  for (let line = 0; line < POINTS; line++) {
    let before = 0
    for (let k = 1, i = line * apart + step; k < POINTS - 1; k++, i += step) {
      const own = shades[i]
      shades[i] = (before + 2 * own + shades[i + step]) / 4
      before = own
    }
  }
}

/** What each joint carries of her as she stands now, where that is stouter than `least` (metres). */
function bulksOf(model: Object3D, least: number): Map<Bone, Bulk> {
  const carried = new Map<Bone, { readonly sum: Vector3; squares: number; count: number }>()
  forEachVisibleMesh(model, (mesh) => {
    if (!(mesh instanceof SkinnedMesh)) return
    const carrierOf = heaviestBone(mesh)
    const shares = mesh.skeleton.bones.map((bone) => {
      const share = carried.get(bone) ?? { sum: new Vector3(), squares: 0, count: 0 }
      carried.set(bone, share)
      return share
    })
    forEachVertex(mesh, (at, vertex) => {
      const share = shares[carrierOf(vertex)]
      if (!share) return
      share.sum.add(at)
      share.squares += at.lengthSq()
      share.count++
    })
  })
  const bulks = new Map<Bone, Bulk>()
  for (const [bone, { sum, squares, count }] of carried) {
    if (count === 0) continue
    const middle = sum.divideScalar(count)
    const radius = Math.sqrt(Math.max(0, squares / count - middle.lengthSq()))
    if (radius > least) bulks.set(bone, [...bone.worldToLocal(middle).toArray(), radius])
  }
  return bulks
}
