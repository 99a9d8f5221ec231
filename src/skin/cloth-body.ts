import { type Matrix4, type Object3D, Vector3 } from 'three'
import type { HangingSpec } from './clearance-config'
import { RestCarrier } from './rest-carrier'

/** Numbers a capsule: start and its radius, end and its radius. */
export const CAPSULE = 8

const end = new Vector3()

/** Her body as hanging cloth meets it: capsules that go evenly from where one frame had them to the next. */
export class ClothBody {
  /** Where they are now, `CAPSULE` numbers each in the model's space. */
  readonly now: Float32Array
  /** How far their ends went in the last step, in the same order. */
  readonly moved: Float32Array
  /** Where in both what cloth lies on begins: the capsules before press it flat. */
  readonly firm: number
  private readonly from: Float32Array
  /** Where they are at rest. */
  readonly rest: Float32Array
  /** How the bone at the start of each has turned since: nine numbers, column by column. */
  readonly turns: Float32Array
  private readonly to: Float32Array
  private readonly ends: readonly { readonly carrier: RestCarrier; readonly rest: Vector3 }[]

  /** @param fromModel From the model's space to the world, as she is loaded. */
  constructor({ hands, body }: HangingSpec, bones: ReadonlyMap<string, Object3D>, fromModel: Matrix4) {
    const capsules = [...hands, ...body]
    this.firm = CAPSULE * hands.length
    const toModel = fromModel.clone().invert()
    this.ends = capsules.flatMap(({ boneA, boneB, a, b }) =>
      [[boneA, a] as const, [boneB, b] as const].map(([bone, point]) => ({
        carrier: new RestCarrier(bones.get(bone)!, fromModel),
        rest: new Vector3(...point).applyMatrix4(toModel),
      })),
    )
    const radii = capsules.flatMap(({ radiusA, radiusB }) => [radiusA, radiusB])
    this.to = Float32Array.from({ length: radii.length * 4 }, (_, i) => radii[i >> 2])
    this.ends.forEach(({ rest }, i) => {
      rest.toArray(this.to, 4 * i)
    })
    this.from = this.to.slice()
    this.rest = this.to.slice()
    this.now = this.to.slice()
    this.turns = new Float32Array((this.to.length / CAPSULE) * 9)
    this.moved = new Float32Array(this.to.length)
  }

  /** Has it come from where she was loaded, for clothes that have only now been put on. */
  startOver(): void {
    this.now.set(this.rest)
  }

  /** Notes where her bones have taken it; answers how far its farthest end has to go, metres. */
  follow(toModel: Matrix4): number {
    this.from.set(this.now)
    let farthest = 0
    for (let i = 0; i < this.ends.length; i++) {
      const { carrier, rest } = this.ends[i]
      carrier.update(toModel)
      if (i % 2 === 0) {
        const { elements } = carrier.matrix
        for (let k = 0; k < 9; k++) this.turns[(i / 2) * 9 + k] = elements[4 * Math.floor(k / 3) + (k % 3)]
      }
      const { x, y, z } = end.copy(rest).applyMatrix4(carrier.matrix)
      const at = 4 * i
      this.to[at] = x
      this.to[at + 1] = y
      this.to[at + 2] = z
      farthest = Math.max(
        farthest,
        Math.hypot(x - this.from[at], y - this.from[at + 1], z - this.from[at + 2]),
      )
    }
    return farthest
  }

  /** Takes it so much of that way, 0 to 1. */
  go(share: number): void {
    const { from, to, now, moved } = this
    for (let i = 0; i < now.length; i++) {
      const next = from[i] + (to[i] - from[i]) * share
      moved[i] = next - now[i]
      now[i] = next
    }
  }
}
