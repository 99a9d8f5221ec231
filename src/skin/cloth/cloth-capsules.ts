import { type Matrix4, type Object3D, Vector3, Vector4 } from 'three'
import { clamp, smoothstep } from '../../skeleton/easing'
import { RestCarrier } from '../rest-carrier'
import type { ClearanceConfig } from './clearance-config'

/** The shader's arrays have room for so many. */
const SLOTS = 3
/** Fitted cloth follows her skin: from this far above her hip joints none is corrected, this far below all is. Metres. */
const FADE = Object.freeze({ above: 0.015, below: 0.08 })
const PASSES = 2
const SHORT = 1e-6

interface Capsule {
  readonly carriers: readonly [RestCarrier, RestCarrier]
  /** Its ends in the model's space at rest, the radius in w. */
  readonly rest: readonly [Vector4, Vector4]
  /** Between two points of one bone it never pushes. */
  readonly isOff: boolean
}

const axis = new Vector3()
const out = new Vector3()
const end = new Vector3()
const before = new Vector3()

/** Her body as up to three capsules, against which cloth keeps the depth that it had in them at rest. */
export class ClothCapsules {
  /** Both ends of each in the model's space now, the radius in w: the shader reads these very objects. */
  readonly starts = Array.from({ length: SLOTS }, () => new Vector4(0, 0, 0, 0))
  readonly ends = Array.from({ length: SLOTS }, () => new Vector4(0, 0, 0, 0))
  private readonly capsules: readonly Capsule[]
  /** Height of the highest start, metres. */
  private readonly hips: number
  private readonly isWhole: boolean

  /** @param fromModel From the model's space to the world, as she is loaded. */
  constructor(
    { capsules, blend }: ClearanceConfig,
    bones: ReadonlyMap<string, Object3D>,
    fromModel: Matrix4,
  ) {
    const toModel = fromModel.clone().invert()
    this.capsules = capsules.map(({ boneA, boneB, a, b, radiusA, radiusB }) => ({
      carriers: [
        new RestCarrier(bones.get(boneA)!, fromModel),
        new RestCarrier(bones.get(boneB)!, fromModel),
      ],
      rest: [
        place(new Vector4(...a, radiusA), toModel, new Vector4()),
        place(new Vector4(...b, radiusB), toModel, new Vector4()),
      ],
      isOff: boneA === boneB,
    }))
    const active = this.capsules.filter(({ isOff }) => !isOff)
    this.hips = Math.max(...active.map(({ rest }) => rest[0].y))
    this.isWhole = blend === 'all'
  }

  /** How deep a point of the resting model lies in each, and in w the share of its correction that is held back. */
  measure(point: Vector3, _normal: Vector3, allowance: Vector4): void {
    const depths = this.capsules.map(({ rest }) => Math.max(0, radiusAt(point, ...rest) - out.length()))
    const held = smoothstep((point.y - this.hips + FADE.below) / (FADE.above + FADE.below))
    allowance.set(depths[0] ?? 0, depths[1] ?? 0, depths[2] ?? 0, this.isWhole ? 0 : held)
  }

  update(toModel: Matrix4): void {
    this.capsules.forEach(({ carriers, rest, isOff }, i) => {
      if (isOff) return
      carriers[0].update(toModel)
      carriers[1].update(toModel)
      place(rest[0], carriers[0].matrix, this.starts[i])
      place(rest[1], carriers[1].matrix, this.ends[i])
    })
  }

  /** Moves a point of the model's space out of them, as far as it sank in beyond its allowance. */
  touch(point: Vector3, allowance: Vector4): Vector3 {
    if (allowance.w >= 1) return point
    before.copy(point)
    for (let pass = 0; pass < PASSES; pass++) {
      for (let i = 0; i < SLOTS; i++) {
        const radius = radiusAt(point, this.starts[i], this.ends[i]) - allowance.getComponent(i)
        const distance = out.length()
        if (distance > SHORT && distance < radius) point.addScaledVector(out, radius / distance - 1)
      }
    }
    return point.lerp(before, allowance.w)
  }
}

/** Carries an end of a capsule; its radius stays. */
function place({ x, y, z, w }: Vector4, matrix: Matrix4, to: Vector4): Vector4 {
  end.set(x, y, z).applyMatrix4(matrix)
  return to.set(end.x, end.y, end.z, w)
}

/** A capsule's radius beside a point. Leaves the way from its axis to the point in `out`. */
function radiusAt(point: Vector3, a: Vector4, b: Vector4): number {
  axis.set(b.x - a.x, b.y - a.y, b.z - a.z)
  out.set(point.x - a.x, point.y - a.y, point.z - a.z)
  const along = clamp(out.dot(axis) / Math.max(axis.lengthSq(), SHORT), 0, 1)
  out.addScaledVector(axis, -along)
  return a.w + (b.w - a.w) * along
}
