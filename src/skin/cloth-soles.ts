import { type Matrix4, type Object3D, Vector3 } from 'three'
import { clamp, smoothstep } from '../options/easing'
import { type ClearanceSole, MOST_SOLES } from './clearance-config'
import { RestCarrier } from './rest-carrier'

/** Cloth lies level this far from a sole's middle line, and reaches the floor at the second distance. Metres. */
export const SLOPE = [0.05, 0.11] as const

/** Cloth keeps this far above a sole: the shoe's edge would come through its coarse triangles. Metres. */
const OFF = 0.014
/** Between these heights a foot ceases to be one that rests on the floor. Metres. */
const RAISED = [0.18, 0.28] as const

const sole = new Vector3()

interface Sole {
  readonly carrier: RestCarrier
  /** In the model's space as she was loaded. */
  readonly rest: readonly [heel: Vector3, toe: Vector3]
}

/** Where she sits on her heels her soles face up, and the cloth that would lie on the floor there lies over them. */
export class ClothSoles {
  /** Heel and toe of each sole: x and z in the model's space, in y how high cloth lies on it over the floor. */
  readonly ends = Array.from({ length: 2 * MOST_SOLES }, () => new Vector3())
  private readonly soles: readonly Sole[]

  /**
   * @param fromModel From the model's space to the world, as she is loaded.
   * @param ground The floor's height in the model's space.
   */
  constructor(
    soles: readonly ClearanceSole[],
    bones: ReadonlyMap<string, Object3D>,
    fromModel: Matrix4,
    private readonly ground: number,
  ) {
    const toModel = fromModel.clone().invert()
    this.soles = soles.map(({ bone, heel, toe }) => ({
      carrier: new RestCarrier(bones.get(bone)!, fromModel),
      rest: [new Vector3(...heel).applyMatrix4(toModel), new Vector3(...toe).applyMatrix4(toModel)],
    }))
  }

  update(toModel: Matrix4): void {
    this.soles.forEach(({ carrier, rest }, i) => {
      carrier.update(toModel)
      const facesUp = smoothstep(-2 * carrier.matrix.elements[5])
      rest.forEach((end, k) => {
        const { x, y, z } = sole.copy(end).applyMatrix4(carrier.matrix)
        const height = y - this.ground
        const rests = 1 - smoothstep((height - RAISED[0]) / (RAISED[1] - RAISED[0]))
        this.ends[2 * i + k].set(x, Math.max(0, height + OFF) * facesUp * rests, z)
      })
    })
  }

  /** How high over the floor cloth lies at a place, metres. */
  heightAt(x: number, z: number): number {
    let highest = 0
    for (let i = 0; i < this.ends.length; i += 2) {
      const [heel, toe] = [this.ends[i], this.ends[i + 1]]
      const [ax, az] = [toe.x - heel.x, toe.z - heel.z]
      const [px, pz] = [x - heel.x, z - heel.z]
      const along = clamp((px * ax + pz * az) / Math.max(ax * ax + az * az, 1e-6), 0, 1)
      const off = Math.hypot(px - along * ax, pz - along * az)
      const slope = 1 - smoothstep((off - SLOPE[0]) / (SLOPE[1] - SLOPE[0]))
      highest = Math.max(highest, (heel.y + (toe.y - heel.y) * along) * slope)
    }
    return highest
  }
}
