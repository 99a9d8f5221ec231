import { type Matrix4, type Object3D, Vector3, Vector4 } from 'three'
import { clamp, smoothstep } from '../options/easing'
import type { ClearanceConfig } from './clearance-config'
import { RestCarrier } from './rest-carrier'

/** The shader's arrays have room for so many. */
const SLOTS = 3
/** Fitted cloth follows her skin: from this far above her hip joints none is corrected, this far below all is. Metres. */
const FADE = Object.freeze({ above: 0.015, below: 0.08 })
const PASSES = 2
const SHORT = 1e-6

interface Capsule {
  readonly carriers: readonly [RestCarrier, RestCarrier]
  /** Its ends in the scene as it was at rest. */
  readonly ends: readonly [Vector3, Vector3]
  readonly radii: readonly [number, number]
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
  /** The same as they were at rest. */
  private readonly rest: readonly (readonly [Vector4, Vector4])[]
  /** Height of the highest start, metres. */
  private readonly hips: number
  private readonly isWhole: boolean

  constructor({ capsules, blend }: ClearanceConfig, bones: ReadonlyMap<string, Object3D>, toModel: Matrix4) {
    this.capsules = capsules.map(({ boneA, boneB, a, b, radiusA, radiusB }) => ({
      carriers: [new RestCarrier(bones.get(boneA)!), new RestCarrier(bones.get(boneB)!)],
      ends: [new Vector3(...a), new Vector3(...b)],
      radii: [radiusA, radiusB],
      isOff: boneA === boneB,
    }))
    this.rest = this.capsules.map(({ ends, radii }) => [
      place(ends[0], toModel, radii[0], new Vector4()),
      place(ends[1], toModel, radii[1], new Vector4()),
    ])
    const active = this.rest.filter((_, i) => !this.capsules[i].isOff)
    this.hips = Math.max(...active.map(([start]) => start.y))
    this.isWhole = blend === 'all'
  }

  /** How deep a point of the resting model lies in each, and in w the share of its correction that is held back. */
  allowance(point: Vector3, allowance: Vector4): Vector4 {
    const depths = this.rest.map(([start, to]) => Math.max(0, radiusAt(point, start, to) - out.length()))
    const held = smoothstep((point.y - this.hips + FADE.below) / (FADE.above + FADE.below))
    return allowance.set(depths[0] ?? 0, depths[1] ?? 0, depths[2] ?? 0, this.isWhole ? 0 : held)
  }

  update(toModel: Matrix4): void {
    this.capsules.forEach(({ carriers, ends, radii, isOff }, i) => {
      if (isOff) return
      carriers[0].update(toModel)
      carriers[1].update(toModel)
      place(ends[0], carriers[0].matrix, radii[0], this.starts[i])
      place(ends[1], carriers[1].matrix, radii[1], this.ends[i])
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

function place(point: Vector3, matrix: Matrix4, radius: number, to: Vector4): Vector4 {
  end.copy(point).applyMatrix4(matrix)
  return to.set(end.x, end.y, end.z, radius)
}

/** A capsule's radius beside a point. Leaves the way from its axis to the point in `out`. */
function radiusAt(point: Vector3, a: Vector4, b: Vector4): number {
  axis.set(b.x - a.x, b.y - a.y, b.z - a.z)
  out.set(point.x - a.x, point.y - a.y, point.z - a.z)
  const along = clamp(out.dot(axis) / Math.max(axis.lengthSq(), SHORT), 0, 1)
  out.addScaledVector(axis, -along)
  return a.w + (b.w - a.w) * along
}
