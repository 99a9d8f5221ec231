import { DataTexture, FloatType, Matrix4, type Object3D, RedFormat, SkinnedMesh, Vector3 } from 'three'
import { clamp } from '../options/easing'
import { nameOf } from '../options/frames'
import { SIDES, type Side } from '../renderer/rig/sides'
import type { LegSpec } from './clearance-config'

/** Shorter thighs are none, metres. */
const SHORTEST = 0.01
/** A leg's triangle has a corner that its bones carry by this much. */
const LEG_WEIGHT = 0.5
const TURN = 2 * Math.PI

/** One thigh as it was at rest. Its own space runs along it: x ahead, y beside, z from the hip joint to the knee. */
export interface Thigh {
  readonly hip: Object3D
  readonly knee: Object3D
  /** From its space to the model's. */
  readonly frame: Matrix4
  /** Metres from hip to knee. */
  readonly length: number
}

/** How far her skin is from the line of each thigh, at every height and in every direction. */
export class ThighProfile {
  /**
   * The left thigh's rows, then the right one's; metres. A row is a height, a column a direction, and the last
   * column the widest of them all.
   */
  readonly texture: DataTexture
  /** The farthest that any of her skin is, metres. */
  readonly widest: number

  constructor(
    readonly thighs: readonly [Thigh, Thigh],
    private readonly spec: LegSpec,
    private readonly data: Float32Array<ArrayBuffer>,
  ) {
    this.texture = new DataTexture(data, spec.columns + 1, 2 * spec.rows, RedFormat, FloatType)
    this.texture.needsUpdate = true
    this.widest = data.reduce((widest, radius) => Math.max(widest, radius), 0)
  }

  /** @param t Height on the thigh: 0 at the hip joint, 1 at the knee. @param angle From its x to its y, radians. */
  radius(leg: number, t: number, angle: number): number {
    const { rows, columns, range } = this.spec
    const row = clamp((t - range[0]) / (range[1] - range[0]), 0, 1) * (rows - 1)
    const above = Math.min(Math.floor(row), rows - 2)
    const column = (angle / TURN - Math.floor(angle / TURN)) * columns
    const left = Math.min(Math.floor(column), columns - 1)
    const right = (left + 1) % columns
    const across = column - left
    const at = (leg * rows + above) * (columns + 1)
    const next = at + columns + 1
    const upper = this.data[at + left] * (1 - across) + this.data[at + right] * across
    const lower = this.data[next + left] * (1 - across) + this.data[next + right] * across
    return upper + (lower - upper) * (row - above)
  }

  /** At least as far as any of her skin is from the thigh's line at a height. */
  widestAt(leg: number, t: number): number {
    const { rows, columns, range } = this.spec
    const above = Math.min(
      Math.floor(clamp((t - range[0]) / (range[1] - range[0]), 0, 1) * (rows - 1)),
      rows - 2,
    )
    const at = (leg * rows + above) * (columns + 1) + columns
    return Math.max(this.data[at], this.data[at + columns + 1])
  }

  dispose(): void {
    this.texture.dispose()
  }
}

/** Measures her thighs from her own skin. Null for a body that has none, or not these bones. */
export function measureThighs(
  model: Object3D,
  bones: ReadonlyMap<string, Object3D>,
  spec: LegSpec,
): ThighProfile | null {
  const body = bodyOf(model, spec.body)
  const toModel = model.matrixWorld.clone().invert()
  const thighs = SIDES.map((side) => thighOf(bones, spec, side, toModel))
  if (!body || !thighs[0] || !thighs[1]) return null
  const { rows, columns, range } = spec
  const data = new Float32Array(2 * rows * (columns + 1))
  const bodyToModel = toModel.multiply(body.matrixWorld)
  SIDES.forEach((side, leg) => {
    const thigh = thighs[leg]!
    const skin = legSkin(body, spec, side, thigh.frame.clone().invert().multiply(bodyToModel))
    // The first and the last row stay empty: the thigh tapers off at both ends.
    for (let row = 1; row < rows - 1; row++) {
      const t = range[0] + ((range[1] - range[0]) * row) / (rows - 1)
      const outline = cut(skin, t * thigh.length)
      const at = (leg * rows + row) * (columns + 1)
      for (let column = 0; column < columns; column++) {
        const radius = reach(outline, (TURN * column) / columns)
        data[at + column] = radius
        data[at + columns] = Math.max(data[at + columns], radius)
      }
    }
  })
  return new ThighProfile([thighs[0], thighs[1]], spec, data)
}

/** Her skin: the largest surface of that name. */
function bodyOf(model: Object3D, name: string): SkinnedMesh | null {
  let body: SkinnedMesh | null = null
  let most = 0
  model.traverse((node) => {
    if (!(node instanceof SkinnedMesh) || nameOf(node) !== name) return
    const { index, attributes } = node.geometry
    const { position, skinIndex, skinWeight } = attributes
    if (!index || !skinIndex || !skinWeight || !(position?.count > most)) return
    body = node
    most = position.count
  })
  return body
}

function thighOf(
  bones: ReadonlyMap<string, Object3D>,
  spec: LegSpec,
  side: Side,
  toModel: Matrix4,
): Thigh | null {
  const [hip, knee] = [bones.get(spec.hip[side]), bones.get(spec.knee[side])]
  if (!hip || !knee) return null
  const from = new Vector3().setFromMatrixPosition(hip.matrixWorld).applyMatrix4(toModel)
  const along = new Vector3().setFromMatrixPosition(knee.matrixWorld).applyMatrix4(toModel).sub(from)
  const length = along.length()
  if (length <= SHORTEST) return null
  along.divideScalar(length)
  const ahead = new Vector3(0, 0, 1).addScaledVector(along, -along.z)
  // A thigh that points straight ahead at rest.
  if (ahead.lengthSq() < 1e-6) ahead.set(1, 0, 0).addScaledVector(along, -along.x)
  ahead.normalize()
  const beside = new Vector3().crossVectors(along, ahead)
  return { hip, knee, length, frame: new Matrix4().makeBasis(ahead, beside, along).setPosition(from) }
}

/** The corners of a leg's triangles in its thigh's space, three points each. */
function legSkin(
  { geometry, skeleton }: SkinnedMesh,
  spec: LegSpec,
  side: Side,
  toThigh: Matrix4,
): Vector3[] {
  const { position, skinIndex, skinWeight } = geometry.attributes
  const isLeg = skeleton.bones.map((bone) => spec.bones[side].includes(nameOf(bone)))
  const isOnLeg = (vertex: number): boolean => {
    let weight = 0
    for (let slot = 0; slot < 4; slot++) {
      if (isLeg[skinIndex.getComponent(vertex, slot)]) weight += skinWeight.getComponent(vertex, slot)
    }
    return weight >= (spec.weight ?? LEG_WEIGHT)
  }
  const skin: Vector3[] = []
  const { array } = geometry.index!
  for (let i = 0; i < array.length; i += 3) {
    const corners = [array[i], array[i + 1], array[i + 2]]
    if (!corners.some(isOnLeg)) continue
    for (const vertex of corners) {
      skin.push(new Vector3().fromBufferAttribute(position, vertex).applyMatrix4(toThigh))
    }
  }
  return skin
}

type Segment = readonly [x0: number, y0: number, x1: number, y1: number]

/** Where a height of the thigh cuts its skin. */
function cut(skin: readonly Vector3[], z: number): Segment[] {
  const outline: Segment[] = []
  for (let i = 0; i < skin.length; i += 3) {
    const crossings: number[] = []
    for (let k = 0; k < 3; k++) {
      const [a, b] = [skin[i + k], skin[i + ((k + 1) % 3)]]
      if (a.z < z === b.z < z) continue
      const share = (z - a.z) / (b.z - a.z)
      crossings.push(a.x + (b.x - a.x) * share, a.y + (b.y - a.y) * share)
    }
    if (crossings.length === 4) outline.push(crossings as unknown as Segment)
  }
  return outline
}

/** How far an outline reaches from the thigh's line in a direction. */
function reach(outline: readonly Segment[], angle: number): number {
  const [dx, dy] = [Math.cos(angle), Math.sin(angle)]
  let farthest = 0
  for (const [x0, y0, x1, y1] of outline) {
    const [ex, ey] = [x1 - x0, y1 - y0]
    const cross = dx * ey - dy * ex
    if (Math.abs(cross) < 1e-12) continue
    const along = (x0 * ey - y0 * ex) / cross
    const share = (x0 * dy - y0 * dx) / cross
    if (share >= 0 && share <= 1) farthest = Math.max(farthest, along)
  }
  return farthest
}
