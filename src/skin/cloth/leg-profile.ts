import { DataTexture, FloatType, Matrix4, type Object3D, RedFormat, SkinnedMesh, Vector3 } from 'three'
import { clamp } from '../../skeleton/easing'
import { nameOf } from '../../skeleton/frames'
import { SIDES, type Side } from '../../skeleton/sides'
import { weightOn } from '../weight-on'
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
export class LegProfile {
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
  legRadius(leg: number, t: number, angle: number): number {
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
export function measureLegs(
  model: Object3D,
  bones: ReadonlyMap<string, Object3D>,
  spec: LegSpec,
): LegProfile | null {
  const body = bodyOf(model, spec.body)
  const toModel = model.matrixWorld.clone().invert()
  const thighs = SIDES.map((side) => thighOf(bones, spec, side, toModel))
  if (!body || !thighs[0] || !thighs[1]) return null
  const { rows, columns, range } = spec
  const data = new Float32Array(2 * rows * (columns + 1))
  const bodyToModel = toModel.multiply(body.matrixWorld)
  SIDES.forEach((side, leg) => {
    const { frame, length } = thighs[leg]!
    const toThigh = frame.clone().invert().multiply(bodyToModel)
    const heights = Array.from(
      { length: rows },
      (_, row) => (range[0] + ((range[1] - range[0]) * row) / (rows - 1)) * length,
    )
    cutSkin(body, legVertices(body, spec, side), toThigh, heights, (row, cut) => {
      // The first and the last row stay empty: the thigh tapers off at both ends.
      if (row === 0 || row === rows - 1) return
      const at = (leg * rows + row) * (columns + 1)
      widen(data.subarray(at, at + columns + 1), cut)
    })
  })
  return new LegProfile([thighs[0], thighs[1]], spec, data)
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

/** Which of the body's vertices its leg carries. */
function legVertices(body: SkinnedMesh, spec: LegSpec, side: Side): boolean[] {
  const names = new Set(spec.bones[side])
  const weight = weightOn(body, (name) => names.has(name))
  const least = spec.weight ?? LEG_WEIGHT
  return Array.from(
    { length: body.geometry.attributes.position.count },
    (_, vertex) => weight(vertex) >= least,
  )
}

/** A piece of an outline: x and y of one end, then of the other. */
type Piece = [x0: number, y0: number, x1: number, y1: number]

/** Visits what each height of the thigh cuts of its skin: metres, in the thigh's space, the heights evenly rising. */
function cutSkin(
  { geometry }: SkinnedMesh,
  isOnLeg: readonly boolean[],
  toThigh: Matrix4,
  heights: readonly number[],
  visit: (row: number, cut: Readonly<Piece>) => void,
): void {
  const { position } = geometry.attributes
  const { array } = geometry.index!
  const corners = [new Vector3(), new Vector3(), new Vector3()]
  const cut: Piece = [0, 0, 0, 0]
  const step = heights[1] - heights[0]
  for (let i = 0; i < array.length; i += 3) {
    if (!isOnLeg[array[i]] && !isOnLeg[array[i + 1]] && !isOnLeg[array[i + 2]]) continue
    for (let k = 0; k < 3; k++) corners[k].fromBufferAttribute(position, array[i + k]).applyMatrix4(toThigh)
    const lowest = Math.min(corners[0].z, corners[1].z, corners[2].z)
    const highest = Math.max(corners[0].z, corners[1].z, corners[2].z)
    const first = Math.max(0, Math.floor((lowest - heights[0]) / step))
    const last = Math.min(heights.length - 1, Math.ceil((highest - heights[0]) / step))
    for (let row = first; row <= last; row++) if (cutTriangle(corners, heights[row], cut)) visit(row, cut)
  }
}

/** Writes where a height passes through a triangle; false where it doesn't. */
function cutTriangle(corners: readonly Vector3[], z: number, cut: Piece): boolean {
  let ends = 0
  for (let k = 0; k < 3; k++) {
    const a = corners[k]
    const b = corners[(k + 1) % 3]
    if (a.z < z === b.z < z) continue
    const share = (z - a.z) / (b.z - a.z)
    cut[ends++] = a.x + (b.x - a.x) * share
    cut[ends++] = a.y + (b.y - a.y) * share
  }
  return ends === 4
}

/** Raises the radii of a row, and the widest in its last place, to a piece of its outline. */
function widen(radii: Float32Array, [x0, y0, x1, y1]: Readonly<Piece>): void {
  const columns = radii.length - 1
  const step = TURN / columns
  const [ex, ey] = [x1 - x0, y1 - y0]
  const from = Math.atan2(y0, x0)
  // The short way round: no piece of skin goes about the whole thigh.
  const to = from + Math.atan2(x0 * y1 - y0 * x1, x0 * x1 + y0 * y1)
  for (let column = Math.ceil(Math.min(from, to) / step); column * step <= Math.max(from, to); column++) {
    const cross = Math.cos(column * step) * ey - Math.sin(column * step) * ex
    if (Math.abs(cross) < 1e-12) continue
    const radius = (x0 * ey - y0 * ex) / cross
    const at = (column + columns) % columns
    radii[at] = Math.max(radii[at], radius)
    radii[columns] = Math.max(radii[columns], radius)
  }
}
