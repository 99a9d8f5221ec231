import type { Matrix4, Object3D, SkinnedMesh } from 'three'
import { unit } from '../../skeleton/easing'
import { SIDES, type Sides } from '../../skeleton/sides'
import { RestCarrier } from '../rest-carrier'

/** How she holds herself, as far as it tells which way close clothes fall. She stands at 0, 0, 0. */
export interface ClothTilt {
  /** How far her thighs are folded up, in quarter turns. */
  readonly hips: number
  /** Where down is for her trunk: 1 ahead of her as she lies on her belly, -1 on her back. */
  readonly ahead: number
  /** 1 as she lies on her left side, -1 on her right. */
  readonly aside: number
}

/** A garment with shapes in which it has settled in some poses. Bones and meshes go by their authored names. */
export interface SettledSpec {
  readonly garment: string
  /** What has the same shapes, and settles along with it. */
  readonly alongside?: readonly string[]
  readonly pelvis: string
  readonly chest: string
  readonly thighs: Readonly<Sides<string>>
  readonly shapes: readonly (ClothTilt & { readonly shape: string })[]
  /** The shape that lays each sleeve over its shoulder as she holds that arm out ahead. */
  readonly sleeves: Readonly<Sides<{ readonly arm: string; readonly shape: string }>>
}

/**
 * Lets a close garment hang by its weight without working out its cloth: it wears the shapes in which it settled as it was
 * made, each by how near she is to the pose of it.
 */
export class SettledCloth {
  private readonly pelvis: RestCarrier
  private readonly chest: RestCarrier
  private readonly left: RestCarrier
  private readonly right: RestCarrier
  private readonly sleeves: readonly { readonly arm: RestCarrier; readonly shape: string }[]

  /** @param fromModel From the model's space to the world, as she is loaded. */
  constructor(
    private readonly spec: SettledSpec,
    private readonly meshes: readonly SkinnedMesh[],
    bones: ReadonlyMap<string, Object3D>,
    fromModel: Matrix4,
  ) {
    const carrier = (name: string) => new RestCarrier(bones.get(name)!, fromModel)
    this.pelvis = carrier(spec.pelvis)
    this.chest = carrier(spec.chest)
    this.left = carrier(spec.thighs.l)
    this.right = carrier(spec.thighs.r)
    this.sleeves = SIDES.map((side) => ({ ...spec.sleeves[side], arm: carrier(spec.sleeves[side].arm) }))
  }

  /** @param toModel From the world to the model's space. World matrices are up to date. */
  update(toModel: Matrix4): void {
    if (!this.meshes.some(({ visible }) => visible)) return
    const { pelvis, chest, left, right } = this
    for (const carrier of [pelvis, chest, left, right]) carrier.update(toModel)
    const shares = sharesOf(
      clothTiltOf(pelvis.matrix, chest.matrix, left.matrix, right.matrix),
      this.spec.shapes,
    )
    this.spec.shapes.forEach(({ shape }, i) => {
      this.wear(shape, shares[i])
    })
    for (const { arm, shape } of this.sleeves) {
      arm.update(toModel)
      this.wear(shape, unit(aheadOf(arm.matrix, chest.matrix) / HELD_OUT))
    }
  }

  private wear(shape: string, share: number): void {
    const seen = share > UNSEEN ? share : 0
    for (const { morphTargetDictionary: places = {}, morphTargetInfluences: weights } of this.meshes)
      if (weights && shape in places) weights[places[shape]] = seen
  }
}

/** Less of a shape moves nothing by as much as a pixel, and would have it packed while she only stands. */
const UNSEEN = 0.005

/** How far ahead the whole of a sleeve's shape shows, as the sine of the arm's turn. */
const HELD_OUT = 0.95

/** @param pelvis Takes what lies about her pelvis from where she stands at rest to where it is, like the others. */
export function clothTiltOf(pelvis: Matrix4, chest: Matrix4, left: Matrix4, right: Matrix4): ClothTilt {
  const [hips, upper] = [pelvis.elements, chest.elements]
  return {
    hips: (foldOf(left, pelvis) + foldOf(right, pelvis)) / Math.PI,
    ahead: -(hips[9] + upper[9]) / 2,
    aside: -(hips[1] + upper[1]) / 2,
  }
}

/** How far a thigh is folded up from her pelvis, radians. */
function foldOf({ elements: thigh }: Matrix4, { elements: hips }: Matrix4): number {
  const along = (column: number) =>
    hips[column] * thigh[4] + hips[column + 1] * thigh[5] + hips[column + 2] * thigh[6]
  return Math.atan2(-along(8), along(4))
}

/** How far ahead of her chest what hung from a bone at rest has turned: -1 behind her to 1. */
const aheadOf = ({ elements: limb }: Matrix4, { elements: trunk }: Matrix4): number =>
  -(trunk[8] * limb[4] + trunk[9] * limb[5] + trunk[10] * limb[6])

/** How much of each shape shows: all of it in its own pose, and none as she stands. */
export function sharesOf(bearing: ClothTilt, shapes: readonly ClothTilt[]): number[] {
  const near = shapes.map((pose) => nearness(bearing, pose))
  const sum = near.reduce((all, one) => all + one, nearness(bearing, STANDING))
  return near.map((one) => one / sum)
}

const STANDING: ClothTilt = { hips: 0, ahead: 0, aside: 0 }

const nearness = (a: ClothTilt, b: ClothTilt): number =>
  ((a.hips - b.hips) ** 2 + (a.ahead - b.ahead) ** 2 + (a.aside - b.aside) ** 2 + 1e-4) ** -2
